#include "PlimMCP/VaultInputService/VaultInputService.h"

#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Runner/CoreRunner.h"
#include "PlimMCP/VaultInputService/VaultInputOwners.h"

namespace PlimMCP {
namespace {

using Code = VaultInputError::Code;
using Context = VaultInputRequest::Context;
using Request = VaultInputRequest;

ToolResult failureOf(Code code) {
  return {.structured = {{"v", 1}, {"code", Base::textOf(code)}, {"message", "Secure input request was not accepted."}},
          .isError = true};
}

}  // namespace

VaultInputService::VaultInputService(const Services& services, VaultInputJournal journal)
    : keys_(services.keys),
      journal_(std::move(journal)),
      context_(journal_.identity()),
      storage_(services.vault, context_),
      cards_(services.confirmer, services.policy.agentConfirmTimeout),
      effects_({services.keys, services.filter, services.policy}, storage_, cards_),
      operations_(journal_, effects_, services.clock) {}

ToolResult VaultInputService::call(const JSON& arguments, const Caller& caller, PlimCore::AgentDoor door) {
  try {
    const Request request = Request::parse(arguments);
    storage_.validateSelection();
    return {.structured = run(request, VaultInputOwners::of(keys_, caller, context_.storeID, door))};
  } catch (const VaultInputError& error) {
    return failureOf(error.code);
  } catch (const std::exception&) {
    return failureOf(Code::storageUnavailable);
  }
}

JSON VaultInputService::run(const Request& request, const std::string& owner) {
  struct Run {
    VaultInputService& service;
    const Request& request;
    const std::string& owner;

    void check(const Context& context) const {
      if (context != service.context_) throw VaultInputError(Code::contextChanged);
    }
    JSON operator()(const Request::Describe&) const {
      check(service.journal_.identity());
      return {{"v", 1},
              {"store_id", service.context_.storeID},
              {"journal_id", service.context_.journalID},
              {"capabilities", JSON{{"create", JSON::Array{"value"}}, {"replace", JSON::Array()}}}};
    }
    JSON operator()(const Request::Inspect& it) const {
      check(it.context);
      throw VaultInputError(Code::unsupported);
    }
    JSON operator()(const Request::Ask&) const { return service.operations_.accept(request, owner); }
    JSON operator()(const Request::Status& it) const { return service.operations_.status(it.context, it.id, owner); }
    JSON operator()(const Request::Cancel& it) const { return service.operations_.cancel(it.context, it.id, owner); }
  };
  return std::visit(Run{*this, request, owner}, request.operation.value);
}

ToolResult vaultInput(CoreRunner& runner, const Call& call) {
  if (runner.vaultInput) return runner.vaultInput->call(call.arguments, call.caller, runner.door);
  return ToolResult::failure("unsupported",
                             "this host has no secure input location set up; do not fall back to hand_over input");
}

}  // namespace PlimMCP
