#pragma once

#include <atomic>
#include <map>
#include <set>

#include "PlimHost/Input/DeviceHands.h"
#include "plim-host/Devices/AgentScreen.h"
#include "plim-host/Devices/StreamPicture.h"
#include "plim-host/Loop/DeviceScreen.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// What a quality stands for.
PlimCore::Policy::Quality numbersOf(PlimProtocol::StreamQuality quality, const PlimCore::Policy& policy);

/// The person's desktop on their devices. It outlives the loop's run.
class StreamScreen final : public DeviceScreen {
 public:
  /// Has an action of the person on a device carried out. Returns at once.
  using Act = std::function<void(PlimCore::Action, PlimCore::Actor)>;

  StreamScreen(const PlimCore::Policy& policy, HostDesktop& desktop, const Post& post, const Act& act);

  /// Lets go of what devices hold down.
  ~StreamScreen() override;

  /// The agents may have a display of their own.
  void offerAgentScreen() { agentScreen_.begin(); }

  /// Any thread.
  std::optional<DeviceHands::LastPress> lastPress() const { return hands_.lastPress(); }

  void greet(Host& host, Client& client) override;
  void take(const DeviceMessage& message) override;
  void watched(Host& host, bool anybody) override;
  void letGo() override;
  void requestKeyframe() override { picture_.requestKeyframe(); }
  void listed(Host& host) override;
  void changeQuality(Host& host, PlimProtocol::StreamQuality quality, const std::string& who) override;
  void askAgentScreen(Host& host, bool on, const std::string& who) override { agentScreen_.ask(host, on, who); }
  void setAgentScreenAutomatic(Host& host, bool on) override { agentScreen_.setAutomatic(host, on); }

 private:
  void act(const DeviceMessage& message);
  void point(const DeviceMessage& message);
  /// The person's own input. It can wait for the desktop, so it does not go out on the loop.
  void post(Host& host, std::string_view kind, bool letsGo, std::function<void()> work);
  void readApps(Host& host);
  void readIcons(Host& host, const std::vector<std::string>& applications);

  HostDesktop& desktop_;
  const Act act_;
  DeviceHands hands_;
  StreamPicture picture_;
  AgentScreen agentScreen_;

  std::optional<PlimProtocol::AppList> apps_;
  bool readsApps_ = false;
  std::map<std::string, std::string> icons_;  // as they are sent, by application; every device has all of them
  std::set<std::string> iconsAsked_;

  std::atomic<int> waiting_ = 0;
  std::atomic<bool> ends_ = false;
  Base::Worker input_{"plim.hands"};
};

}  // namespace plim_host
