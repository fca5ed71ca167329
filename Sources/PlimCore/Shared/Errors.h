#pragma once

#include <optional>
#include <stdexcept>
#include <string>

/// What an agent reads when an action could not be carried out; `what()` is the whole message.
namespace PlimCore {

struct AgentError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

/// A prompt that only the person answers stands in the way.
struct HandsOff : AgentError {
  explicit HandsOff(std::string app);
  std::string app;

 protected:
  HandsOff(std::string app, const std::string& message) : AgentError(message), app(std::move(app)) {}
};

/// What is sent to the application in front would go to the lock.
struct ScreenLocked : HandsOff {
  ScreenLocked();
};

/// Another application came to the front before or while the text was typed.
struct FocusChanged : AgentError {
  FocusChanged(std::string expected, std::optional<std::string> actual, int typed);
  std::string expected;
  std::optional<std::string> actual;
  int typed;
};

struct NotInFront : AgentError {
  NotInFront(std::string app, std::string why, int typed);
  std::string app;
  std::string why;
  int typed;
};

/// A menu or list of choices would open in a window behind, and take the person's keys.
struct OpensBehind : AgentError {
  explicit OpensBehind(const std::string& id);
};

struct PersonActive : AgentError {
  explicit PersonActive(std::string why, int typed = 0);
  std::string why;
  int typed;
};

/// The person stopped all agents, or cut this one off, while its action was under way.
struct AgentStopped : AgentError {
  AgentStopped();
};

/// The element that an action aims at is not what it was.
struct TargetError : AgentError {
  enum class Kind { stale, notFound, covered, waiting, uncertain };
  TargetError(Kind kind, std::string text);
  Kind kind;
  std::string text;
};

struct PermissionMissing : AgentError {
  explicit PermissionMissing(std::string permission);
  std::string permission;
};

/// Whether the error says that the action has not begun, so that the person's yes to it is still unused.
bool nothingWasSent(const std::exception& error);

}  // namespace PlimCore
