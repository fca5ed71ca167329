#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "PlimCore/Actions/Action.h"
#include "PlimWords/Phrase.h"

namespace Base {
class Clock;
}
namespace PlimCore {
class SessionCore;
struct Policy;
}  // namespace PlimCore

namespace plim_host {

/// A short demonstration for somebody who just tried their phone as a trackpad: the host writes a note by itself, as an
/// agent would. The welcome page starts it with a token that it got from here and that counts once.
class WelcomeShow {
 public:
  /// References outlive it; the functions may wait.
  struct Services {
    const PlimCore::Policy& policy;
    PlimCore::SessionCore& core;
    const Base::Clock& clock;
    std::function<std::optional<std::string>()> editor;  ///< the application for plain text
    std::function<void(const std::string&)> browse;      ///< opens an address
    std::function<std::optional<std::string>()> door;    ///< where agents elsewhere reach this host
    std::function<void(const std::string&)> log;
    PlimWords::Lang lang;
  };
  struct Step {
    PlimCore::Action action;
    std::string summary;
    double wait;  ///< seconds before it
    bool operator==(const Step&) const = default;
  };

  explicit WelcomeShow(Services services) : services_(std::move(services)) {}

  /// Opens the welcome page with a new token; the last one counts no more. Returns at once.
  void begin();
  /// An address of plim's own kind was opened. Those that start no show are left alone. Returns at once.
  void opened(const std::string& address);

  std::vector<Step> steps(const std::string& editor) const;

 private:
  struct Token {
    std::string value;
    double until;
  };
  bool takes(const std::string& token);
  void run();
  bool write(const std::string& editor);
  bool perform(const Step& step, const std::string& editor);
  void bringForward(const std::string& editor);
  void browse(const std::string& query);

  const Services services_;
  Base::Monitor monitor_;
  std::optional<Token> token_ GUARDED_BY(monitor_);
  Base::Tasks work_{"plim.welcome"};
};

}  // namespace plim_host
