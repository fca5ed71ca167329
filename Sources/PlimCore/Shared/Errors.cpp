#include "PlimCore/Shared/Errors.h"

#include <fmt/format.h>

namespace PlimCore {
namespace {

std::string sent(int typed, std::string_view how) {
  return typed == 0 ? "nothing was sent" : fmt::format("only the first {} characters {}", typed, how);
}

std::string_view goOn(int typed) { return typed == 0 ? "retry" : "type the rest"; }

std::string_view ending(TargetError::Kind kind) {
  switch (kind) {
    case TargetError::Kind::stale:
      return "; call observe again";
    case TargetError::Kind::notFound:
      return "";
    case TargetError::Kind::covered:
      return "; nothing was clicked. Move or close that window, or focus_app the target's app";
    case TargetError::Kind::waiting:
      return "; nothing was done. Answer or close the dialog, then go on";
    case TargetError::Kind::uncertain:
      return ". It may have happened (a panel it opened is still open, or the app is busy), so plim did not do it "
             "again; observe before you try it again";
  }
  return {};
}

}  // namespace

HandsOff::HandsOff(std::string app)
    : AgentError(
          app +
          " is showing a prompt only the person answers (a permission or a password); nothing was sent. Tell them "
          "what it asks, then carry on without it or wait"),
      app(std::move(app)) {}

ScreenLocked::ScreenLocked()
    : HandsOff("the screen",
               "the screen is locked, and only the person opens it; nothing was sent. Name the app to work behind the "
               "lock: observe, type, key, menu, set_value, and click on an element that can be pressed") {}

FocusChanged::FocusChanged(std::string expected, std::optional<std::string> actual, int typed)
    : AgentError(
          actual == expected
              ? fmt::format("another window of {} has the keyboard now than the one you mean, so {}; focus yours "
                            "(window, with its id from list_apps) or click into it, then {}",
                            expected, sent(typed, "were typed"), goOn(typed))
              : fmt::format("{} is frontmost, not {}, so {}; focus_app {} or observe, then {}",
                            actual.value_or("no app"), expected, sent(typed, "were typed"), expected, goOn(typed))),
      expected(std::move(expected)),
      actual(std::move(actual)),
      typed(typed) {}

NotInFront::NotInFront(std::string app, std::string why, int typed)
    : AgentError(fmt::format("{} is not in front and {}, so {}; focus_app {}, then {}", app, why,
                             sent(typed, "went in"), app, goOn(typed))),
      app(std::move(app)),
      why(std::move(why)),
      typed(typed) {}

OpensBehind::OpensBehind(const std::string& id)
    : AgentError(fmt::format(
          "{} opens a menu or a list in a window that is not in front, and the person's next keys would choose there, "
          "so "
          "nothing stays open. menu and set_value choose without opening; for anything else bring that window to the "
          "front first (focus_app, or window with its id from list_apps)",
          id)) {}

PersonActive::PersonActive(std::string why, int typed)
    : AgentError(fmt::format("a person is using the computer and {}; {}. {} in a moment, or act on an app that is "
                             "not in front",
                             why, sent(typed, "were typed"), typed == 0 ? "Retry" : "Type the rest")),
      why(std::move(why)),
      typed(typed) {}

AgentStopped::AgentStopped()
    : AgentError("the person stopped agents while this was under way; a part of it may have been done. Do not go on") {}

bool nothingWasSent(const std::exception& error) {
  if (auto* changed = dynamic_cast<const FocusChanged*>(&error)) return changed->typed == 0;
  if (auto* behind = dynamic_cast<const NotInFront*>(&error)) return behind->typed == 0;
  if (auto* active = dynamic_cast<const PersonActive*>(&error)) return active->typed == 0;
  return dynamic_cast<const HandsOff*>(&error) || dynamic_cast<const OpensBehind*>(&error);
}

TargetError::TargetError(Kind kind, std::string text)
    : AgentError(text + std::string(ending(kind))), kind(kind), text(std::move(text)) {}

PermissionMissing::PermissionMissing(std::string permission)
    : AgentError(permission + " is not there; status shows what this desktop lacks"),
      permission(std::move(permission)) {}

}  // namespace PlimCore
