#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "Base/Threads/Mailbox.h"
#include "PlimCore/Remote/PlimScreenRule.h"
#include "plim-host/Loop/Event.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

struct HostDesktop;
class VirtualDisplay;

/// The agents' own display, which no monitor shows: windows go on it as on any other, and devices see it. Only the
/// host's loop calls it, and it outlives the loop's run.
class AgentScreen {
 public:
  /// References outlive it.
  struct Services {
    const PlimCore::Policy& policy;
    HostDesktop& desktop;
    Post post;
    /// Shows the display on the devices, for the one that asked.
    std::function<void(uint32_t display, const std::string& device)> show;
  };

  explicit AgentScreen(Services services);
  ~AgentScreen();

  /// Offers it where this desktop can have one, and counts the monitors from now on.
  void begin();
  /// The person wants it, or no longer; `who` in the words of the log.
  void ask(Host& host, bool on, const std::string& who);
  /// Whether it is there by itself where no monitor is attached.
  void setAutomatic(Host& host, bool on);
  /// The host has read its displays anew.
  void listed(const Host& host);

 private:
  struct Asker {
    std::string name;
    std::optional<uint64_t> link;  ///< missing for the desktop's own windows
  };

  void watch();
  void counted(Host& host, int64_t monitors, bool isThere);
  void carryOut(PlimCore::PlimScreenRule::Effect effect);
  void make();
  void made(Host& host, uint32_t display);
  void failed(Host& host, const std::string& why);
  void ended(Host& host);

  const Services services_;
  std::optional<uint32_t> display_;  // once it is there
  int missed_ = 0;                   // readings in a row that lack it
  int turn_ = 0;                     // grows with each make and remove
  std::optional<Asker> asker_;       // who is told when it fails
  bool showIt_ = false;              // to the asker, once it is listed

  std::unique_ptr<VirtualDisplay> held_;  // only the worker touches it
  Base::Worker worker_{"plim.screen"};
  Base::Task monitors_;
};

}  // namespace plim_host
