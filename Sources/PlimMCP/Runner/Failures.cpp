#include "PlimMCP/Runner/Failures.h"

#include "PlimCore/Admission/Lane.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Secrets/SecretErrors.h"
#include "PlimCore/Session/CallTakenBack.h"
#include "PlimCore/Session/Interfaces.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimCore/Shared/StillOpen.h"
#include "PlimMCP/Tools/ToolArguments.h"

namespace PlimMCP {
namespace {

using PlimCore::BrowserBlocked;
using PlimCore::BrowserTabLost;
using PlimCore::TargetError;

template <class Error>
bool is(const std::exception& error) {
  return dynamic_cast<const Error*>(&error) != nullptr;
}

struct Code {
  bool (*is)(const std::exception&);
  std::string_view code;
};

/// The errors whose own words are the whole message.
constexpr Code failureCodes[] = {{is<PlimCore::CannotAsk>, "denied"},
                                 {is<PlimCore::AgentStopped>, "denied"},
                                 {is<PlimCore::CallTakenBack>, "cancelled"},
                                 {is<PlimCore::HandsOff>, "person_only"},
                                 {is<PlimCore::PermissionMissing>, "permission_missing"},
                                 {is<PlimCore::FocusChanged>, "focus_changed"},
                                 {is<PlimCore::NotInFront>, "focus_changed"},
                                 {is<PlimCore::OpensBehind>, "focus_changed"},
                                 {is<PlimCore::PersonActive>, "paused_for_human"},
                                 {is<PlimCore::StillOpen>, "still_open"},
                                 {is<PlimCore::LaneBusy>, "busy"},
                                 {is<ArgumentError>, "bad_arguments"},
                                 {is<PlimCore::BrowserUnavailable>, "browser_unavailable"},
                                 {is<PlimCore::BrowserCovered>, "covered"},
                                 {is<PlimCore::BrowserRefused>, "page_refused"},
                                 {is<PlimCore::BrowserTabUnnamed>, "bad_arguments"},
                                 {is<PlimCore::SecretUnknown>, "not_found"},
                                 {is<PlimCore::VaultLocked>, "vault_locked"}};

std::string_view codeOf(TargetError::Kind kind) {
  switch (kind) {
    case TargetError::Kind::stale:
      return "stale_snapshot";
    case TargetError::Kind::notFound:
      return "not_found";
    case TargetError::Kind::covered:
    case TargetError::Kind::waiting:
      return "covered";
    case TargetError::Kind::uncertain:
      return "uncertain";
  }
  return "failed";
}

ToolResult lost(const BrowserTabLost& error) {
  JSON::Object answer = {
      {"code", "stale_snapshot"}, {"app", PlimCore::PlimBrowser::app(error.tab)}, {"message", error.what()}};
  if (error.why == BrowserTabLost::Why::restarted) answer["browser"] = "restarted";
  if (error.page) answer["page"] = *error.page;
  return {.structured = std::move(answer), .isError = true};
}

ToolResult blocked(const BrowserBlocked& error) {
  std::string_view end = error.end.word();
  return {.structured = {{"code", end == "declined" ? "not_approved" : "blocked"},
                         {"kind", Base::textOf(error.block.kind)},
                         {"url", PlimCore::toldAddress(error.block.url)},
                         {"asked", end != "refused" && end != "file_wanted"},
                         {"end", end},
                         {"next", error.end.next()},
                         {"message", error.what()}},
          .isError = true};
}

}  // namespace

ToolResult failure(const std::exception& error) {
  if (auto* known = dynamic_cast<const ToolFailure*>(&error)) return ToolResult::failure(known->code, error.what());
  if (auto* target = dynamic_cast<const TargetError*>(&error)) {
    return ToolResult::failure(codeOf(target->kind), error.what());
  }
  if (auto* tab = dynamic_cast<const BrowserTabLost*>(&error)) return lost(*tab);
  if (auto* block = dynamic_cast<const BrowserBlocked*>(&error)) return blocked(*block);
  for (const Code& each : failureCodes) {
    if (each.is(error)) return ToolResult::failure(each.code, error.what());
  }
  return ToolResult::failure("failed", error.what());
}

ToolResult failure(PlimCore::PlimBrowser::Refusal refusal) {
  using enum PlimCore::PlimBrowser::Refusal;
  std::string_view code = refusal == remoteDoor  ? "browser_unavailable"
                          : refusal == uploadOff ? "denied"
                                                 : "bad_arguments";
  return ToolResult::failure(code, PlimCore::PlimBrowser::reason(refusal));
}

}  // namespace PlimMCP
