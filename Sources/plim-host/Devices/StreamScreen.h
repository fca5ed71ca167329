#pragma once

#include <atomic>
#include <map>
#include <set>

#include "PlimHost/Input/DeviceHands.h"
#include "plim-host/Devices/AgentScreen.h"
#include "plim-host/Devices/DeviceInputs.h"
#include "plim-host/Devices/StreamPicture.h"
#include "plim-host/Loop/DeviceScreen.h"

namespace PlimCore {
struct Policy;
class SessionCore;
}  // namespace PlimCore

namespace plim_host {

class KeyboardOwner;
class KeyboardWatch;

/// What a quality stands for.
PlimCore::Policy::Quality numbersOf(PlimProtocol::StreamQuality quality, const PlimCore::Policy& policy);

/// The person's desktop on their devices. It outlives the loop's run.
class StreamScreen final : public DeviceScreen {
 public:
  /// References outlive it.
  struct Services {
    const PlimCore::Policy& policy;
    HostDesktop& desktop;
    PlimCore::SessionCore& core;
    KeyboardWatch& keyboard;
    KeyboardOwner& menus;
    Post post;
  };

  explicit StreamScreen(const Services& services);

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
  void fellSilent() override;
  uint32_t shown() const override { return picture_.window(); }
  void comeToFront() override { reaches(std::nullopt); }
  uint32_t inTheWay() const override { return inTheWay_; }
  void requestKeyframe() override { picture_.requestKeyframe(); }
  void listed(Host& host) override;
  void changeQuality(Host& host, PlimProtocol::StreamQuality quality, const std::string& who) override;
  void askAgentScreen(Host& host, bool on, const std::string& who) override { agentScreen_.ask(host, on, who); }
  void setAgentScreenAutomatic(Host& host, bool on) override { agentScreen_.setAutomatic(host, on); }

 private:
  void act(const DeviceMessage& message);
  void point(const DeviceMessage& message);
  void carryOut(PlimCore::Action action, const PlimCore::Actor& by);
  /// Before a device pastes: what follows waits with the answer until the program in front has the text, which it
  /// fetches by itself, in place of overtaking it.
  std::function<void()> awaitingPaste() const;
  /// Has what the person sees in front, so that their input goes there: at a place, or where the keyboard is. False
  /// where it would go elsewhere.
  bool reaches(const std::optional<Desktop::Point>& at);
  bool reaches(const PlimProtocol::PointerEvent& event);
  /// Whether a lock has the keyboard. What hides the screen and asks for nothing goes.
  bool isLocked();
  bool isActive(uint32_t window) const;
  bool isInFront(uint32_t shown, const std::optional<Desktop::Point>& at) const;
  /// What gets input there.
  std::optional<Desktop::Window> target(const std::optional<Desktop::Point>& at) const;
  /// Whether the input would reach a window of ours that pictures leave out: at a place, or where the keyboard is.
  bool meetsHidden(const std::optional<Desktop::Point>& at);
  void sendIcons(Host& host);
  void readApps(Host& host);
  void readIcons(Host& host, const std::vector<std::string>& applications);

  HostDesktop& desktop_;
  PlimCore::SessionCore& core_;
  KeyboardWatch& keyboard_;
  KeyboardOwner& menus_;
  DeviceHands hands_;
  StreamPicture picture_;
  AgentScreen agentScreen_;

  std::optional<PlimProtocol::AppList> apps_;
  bool readsApps_ = false;
  std::map<std::string, std::string> icons_;  // as they are sent, by application; every device has all of them
  std::set<std::string> iconsAsked_;

  std::atomic<uint32_t> inTheWay_ = 0;
  std::atomic<double> woken_ = 0;     ///< when the lock that is up last got a key from here, on the monotonic clock
  Base::Worker opens_{"plim.opens"};  // a program takes its time to come up, and the person goes on meanwhile
  DeviceInputs inputs_;
};

}  // namespace plim_host
