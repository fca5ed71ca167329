#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Base/Files/Files.h"
#include "Base/Threads/Monitor.h"
#include "PlimBrowserEngine/ChromeHost.h"
#include "PlimBrowserEngine/Pipe/Connection.h"
#include "System/Processes/Child.h"

namespace PlimBrowserEngine {

/// Where the agents' browser has its profile, in plim's own folder.
inline Base::Path profileIn(const Base::Path& folder) { return folder / "browser"; }
/// What any browser on the profile of the agents' is started with.
std::vector<std::string> plainArguments(const Base::Path& profile, ChromeHost& host);
/// The process that has the profile; 0 when none has.
pid_t ownerOf(const Base::Path& profile);
/// Whether the process is a browser that shows the person that profile in a window, also one that an earlier host has
/// opened.
bool showsProfile(pid_t process, const Base::Path& profile);

/// The browser's process. It is started when it is first needed, and again after its end; it ends with its pipe, so it
/// never outlives this program. Any thread.
class Chrome {
 public:
  struct Services {
    ChromeHost& host;
    const PlimCore::BrowserPolicy& policy;
    Base::Path folder;  ///< plim's own; the profile is in it
    std::function<void(const std::string&)> log;
  };
  struct Hooks {
    Connection::Listener events;
    std::function<void(Connection&)> started;  ///< before anybody else gets the connection
  };

  Chrome(Services services, Hooks hooks) : services_(std::move(services)), hooks_(std::move(hooks)) {}
  ~Chrome() { quit(); }

  /// Starts it when it does not run. Throws BrowserUnavailable.
  std::shared_ptr<Connection> connection();
  /// Missing when it does not run.
  std::shared_ptr<Connection> running() const;
  /// Lets it put everything away, then ends it.
  void quit();

  /// Ends it, and starts none until `comeBack`: its profile is free for the program that is given.
  ChromeHost::Program stepAside();
  void comeBack();
  const Services& services() const { return services_; }

  Base::Path profile() const { return profileIn(services_.folder); }

 private:
  void start() HOLDING(starting_);
  void end() HOLDING(starting_);
  /// Has the profile for whatever is started next.
  ChromeHost::Program prepare() HOLDING(starting_);

  const Services services_;
  const Hooks hooks_;
  Base::Monitor starting_;  // before monitor_
  std::optional<Base::FileLock> profileLock_ GUARDED_BY(starting_);
  std::unique_ptr<System::Child> child_ GUARDED_BY(starting_);
  bool aside_ GUARDED_BY(starting_) = false;
  mutable Base::Monitor monitor_;
  std::shared_ptr<Connection> connection_ GUARDED_BY(monitor_);
};

}  // namespace PlimBrowserEngine
