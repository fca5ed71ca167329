#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "Base/Files/Files.h"
#include "PlimBrowserEngine/ChromeHost.h"
#include "PlimBrowserEngine/Pipe/Connection.h"
#include "System/Processes/Child.h"

namespace PlimBrowserEngine {

/// The browser's process. It is started when it is first needed, and again after its end; it ends with its pipe, so it
/// never outlives this program. Any thread.
class Chrome {
 public:
  struct Services {
    ChromeHost& host;
    const PlimCore::Policy& policy;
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

  Base::Path profile() const { return services_.folder / "browser"; }

 private:
  void start();
  void end();

  const Services services_;
  const Hooks hooks_;
  std::mutex starting_;                        // before lock_
  std::optional<Base::FileLock> profileLock_;  // guarded by starting_, as is child_
  std::unique_ptr<System::Child> child_;
  mutable std::mutex lock_;
  std::shared_ptr<Connection> connection_;  // guarded by lock_
};

}  // namespace PlimBrowserEngine
