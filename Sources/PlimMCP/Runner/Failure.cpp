#include "PlimMCP/Runner/Failure.h"

#include "PlimCore/Admission/Lane.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Secrets/SecretErrors.h"
#include "PlimMCP/Tools/ToolArguments.h"

namespace PlimMCP {

using PlimCore::BrowserBlocked;
using PlimCore::BrowserTabLost;
using PlimCore::TargetError;

namespace {

struct Code {
  bool (*is)(const std::exception&);
  std::string_view code;
};

template <class Error>
constexpr Code code(std::string_view code) {
  return {[](const std::exception& error) { return dynamic_cast<const Error*>(&error) != nullptr; }, code};
}

constexpr Code codes[] = {code<PlimCore::HandsOff>("person_only"),
                          code<PlimCore::PermissionMissing>("permission_missing"),
                          code<PlimCore::FocusChanged>("focus_changed"),
                          code<PlimCore::NotInFront>("focus_changed"),
                          code<PlimCore::PersonActive>("paused_for_human"),
                          code<PlimCore::LaneBusy>("busy"),
                          code<ArgumentError>("bad_arguments"),
                          code<PlimCore::BrowserUnavailable>("browser_unavailable"),
                          code<PlimCore::BrowserTabUnnamed>("bad_arguments"),
                          code<PlimCore::SecretUnknown>("not_found"),
                          code<PlimCore::VaultLocked>("vault_locked")};

std::string_view codeOf(TargetError::Kind kind) {
  switch (kind) {
    case TargetError::Kind::stale:
      return "stale_snapshot";
    case TargetError::Kind::notFound:
      return "not_found";
    case TargetError::Kind::covered:
      return "covered";
    case TargetError::Kind::uncertain:
      return "uncertain";
  }
  return "failed";
}

ToolResult lost(const BrowserTabLost& error) {
  ToolResult result = ToolResult::failure("stale_snapshot", error.what());
  JSON::Object answer = *result.structured.object();
  answer["app"] = PlimCore::PlimBrowser::app(error.tab);
  if (error.why == BrowserTabLost::Why::restarted) answer["browser"] = "restarted";
  if (error.page) answer["page"] = *error.page;
  result.structured = std::move(answer);
  return result;
}

ToolResult blocked(const BrowserBlocked& error) {
  using End = BrowserBlocked::End;
  const End& end = error.end;
  const End::Plain* plain = std::get_if<End::Plain>(&end.value);
  bool declined = plain && *plain == End::Plain::declined;
  bool asked = !std::holds_alternative<End::Refused>(end.value) && !std::holds_alternative<End::FileWanted>(end.value);
  return {.structured = {{"code", declined ? "not_approved" : "blocked"},
                         {"kind", Base::textOf(error.block.kind)},
                         {"url", error.block.url},
                         {"asked", asked},
                         {"end", end.word()},
                         {"next", end.next()},
                         {"message", error.what()}},
          .isError = true};
}

}  // namespace

ToolResult failure(const std::exception& error) {
  if (auto* target = dynamic_cast<const TargetError*>(&error)) {
    return ToolResult::failure(codeOf(target->kind), error.what());
  }
  if (auto* tab = dynamic_cast<const BrowserTabLost*>(&error)) return lost(*tab);
  if (auto* block = dynamic_cast<const BrowserBlocked*>(&error)) return blocked(*block);
  if (dynamic_cast<const PlimCore::BrowserRefused*>(&error)) {
    return ToolResult::failure("page_refused", error.what() + std::string("; the element is probably gone, hidden or "
                                                                          "not ready: observe again, or find it, then "
                                                                          "retry"));
  }
  for (const Code& each : codes) {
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
