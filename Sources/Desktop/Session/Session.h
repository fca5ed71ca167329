#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Base/Files/Files.h"

namespace Desktop {

/// The name that a person gave the machine, else its host name.
std::optional<std::string> computerName();
/// The languages that the person prefers, best first, such as "ko-KR".
std::vector<std::string> languages();
/// Whether a font that shows Korean is installed.
bool showsKorean();

/// Whether programs show themselves through Wayland. Then nothing outside of them sees or works their windows.
bool isWaylandSession();

/// The person's login session and the machine it runs on. Any thread. Without the system's services the session counts
/// as unlocked, and no call-back comes.
class Session {
 public:
  /// The machine waits with its sleep, for some seconds at most, until the last copy of this is gone.
  using SleepDelay = std::shared_ptr<const void>;

  virtual ~Session() = default;

  virtual bool locked() = 0;
  /// Calls `locked` each time the screen is locked, and `sleeps` each time the machine is about to sleep, on a thread
  /// of this object: they must be short. Those given last count. Waits for the system's services.
  virtual void watch(std::function<void()> locked, std::function<void(SleepDelay)> sleeps) = 0;
  /// Turns the display on, as a touch of the mouse would.
  virtual void wakeDisplay() = 0;
  /// Whether a program has taken the keyboard for itself, as every locker does.
  virtual bool isKeyboardTaken() = 0;
  /// The processes that use the screen, with a window or without.
  virtual std::vector<pid_t> programs() = 0;
  /// Whether another session has the screen, such as that of a greeter: it asks for the password of the person's lock,
  /// and keys do not reach it.
  virtual bool isAway() = 0;
  /// Opens such a lock and brings the session back to the screen. Whoever asks for this has seen the password.
  virtual void comeBack() = 0;

  /// A choice of the person that outlives the host; missing when never made.
  virtual std::optional<bool> flag(const std::string& name) = 0;
  virtual void setFlag(const std::string& name, bool on) = 0;
};

/// `flags` is the file that keeps the choices; `log` is told when that fails.
std::unique_ptr<Session> makeSession(Base::Path flags, std::function<void(const std::string&)> log);

}  // namespace Desktop
