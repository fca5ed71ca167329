#include "PlimMCP/VaultInputService/VaultInputOperation.h"

namespace PlimMCP {
namespace {

using Code = VaultInputError::Code;

struct Apply {
  using Event = VaultInputEvent;
  VaultInputOperation& to;

  void operator()(const Event::Accepted& it) { to.accepted = it; }
  void operator()(const Event::Approved&) { to.approved = true; }
  void operator()(const Event::Declined&) { to.declined = true; }
  void operator()(const Event::Expired&) { to.expired = true; }
  void operator()(const Event::Fenced&) { to.fenced = true; }
  void operator()(const Event::Attempted&) { to.attempted = true; }
  void operator()(const Event::Confirmed& it) { to.confirmed = it.commit; }
  void operator()(const Event::Rejected& it) { to.rejection = it.code; }
};

}  // namespace

std::optional<VaultInputOperation> VaultInputOperation::replay(const std::vector<VaultInputEvent>& events,
                                                               const std::string& owner, const std::string& requestID) {
  std::optional<VaultInputOperation> operation;
  for (const VaultInputEvent& event : events) {
    if (event.owner != owner || event.requestID != requestID) continue;
    if (!operation) operation = VaultInputOperation{owner, requestID};
    std::visit(Apply{*operation}, event.fact.value);
  }
  return operation;
}

Base::JSON VaultInputOperation::receipt(const VaultInputRequest::Context& context, bool active) const {
  Base::JSON::Object receipt = {
      {"v", 1},
      {"expected", Base::JSON{{"store_id", context.storeID}, {"journal_id", context.journalID}}},
      {"request_id", requestID}};
  const auto stands = [&](std::string_view status) { receipt["status"] = status; };
  const auto ended = [&](std::string_view status, Code code) {
    stands(status);
    receipt["code"] = Base::textOf(code);
  };
  if (confirmed) {
    stands("stored");
    receipt["item"] = {{"ref", "{{vault:" + confirmed->name + "}}"}, {"revision", confirmed->revision}};
  } else if (rejection) {
    ended("failed", *rejection);
  } else if (attempted) {
    ended("unknown", Code::storageUnknown);
  } else if (declined) {
    stands("declined");
  } else if (expired) {
    stands("expired");
  } else if (fenced) {
    stands("cancelled");
  } else if (active) {
    stands("pending");
  } else {
    ended("failed", Code::interrupted);
  }
  return receipt;
}

}  // namespace PlimMCP
