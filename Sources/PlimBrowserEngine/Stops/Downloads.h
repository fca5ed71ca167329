#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>

#include "Base/Threads/Monitor.h"
#include "PlimBrowserEngine/Pipe/Connection.h"

namespace PlimCore {
struct BrowserPolicy;
}

namespace PlimBrowserEngine {

/// The files that pages give. Each lands in a folder of plim's own, and reaches the person's once it is whole and
/// somebody chose to save it. Any thread.
class Downloads {
 public:
  struct Services {
    const PlimCore::BrowserPolicy& policy;
    Base::Path folder;  ///< where they land; what an earlier run left there is removed
    std::function<void(const std::string& tab, std::string text)> note;
    std::function<std::optional<std::string>(const std::string& text)> holdKey;  ///< as the person does
    std::function<void(const std::string&)> log;
  };

  explicit Downloads(Services services);
  ~Downloads();

  const Base::Path& folder() const { return services_.folder; }

  void began(const std::string& id);
  void event(const Connection::Event& event);
  /// Another browser runs: those that the one before had not loaded yet are lost.
  void restarted();
  /// Gives the file its place, and waits a little for it. The tab's agent is told once the file is there, or that it is
  /// still coming. `by`: who chose that.
  void save(const std::string& id, const std::string& suggested, const std::string& tab, const std::string& by);
  /// Forgets it and removes what has come.
  void drop(const std::string& id);

 private:
  struct Download {
    bool done = false;
    bool moving = false;
    bool saved = false;  ///< and its agent knows
    std::optional<Base::Path> to;
    std::string tab, by;
    std::string broken = {};  ///< why it ended early
  };

  /// To another disk it takes as long as copying does.
  void moveIfDone(const std::string& id);
  /// An agent may put a private key into the vault, and never reads it.
  void holdIfKey(const Download& download);
  void failed(const Download& download, const std::string& why);
  /// Why one ended early. The browser gives no reason, but what has come of it still lies on the disk.
  std::string breakOf(const Base::JSON& progress) const;

  const Services services_;
  Base::Monitor monitor_;
  std::map<std::string, Download> all_ GUARDED_BY(monitor_);
  Base::Tasks moves_{"plim.downloads"};
};

}  // namespace PlimBrowserEngine
