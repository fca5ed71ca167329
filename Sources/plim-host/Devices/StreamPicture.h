#pragma once

#include <atomic>
#include <optional>

#include "PlimCore/Actions/Action.h"
#include "PlimCore/Remote/Following.h"
#include "PlimCore/Remote/StreamDirector.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Stream/EncodeStage.h"
#include "PlimHost/Stream/ScreenCapture.h"
#include "PlimProtocol/Messages/Windows.h"
#include "plim-host/Devices/PictureFlow.h"
#include "plim-host/Loop/Event.h"

namespace plim_host {

class DeviceHands;
struct HostDesktop;

/// The one moving picture that all devices share: a display, or a window that it follows. Only the host's loop calls
/// it; what takes time runs beside it and comes back as events, so it outlives the loop's run.
class StreamPicture {
 public:
  using Source = PlimCore::StreamDirector::Source;
  /// References outlive it.
  struct Services {
    const PlimCore::Policy& policy;
    HostDesktop& desktop;
    DeviceHands& hands;
    Post post;
    /// Has an action of the person on a device carried out. Returns at once.
    std::function<void(PlimCore::Action, const std::string& device)> act;
    /// Has the buttons let go of that a device holds down. Returns at once.
    std::function<void()> letGo;
  };

  explicit StreamPicture(Services services);
  ~StreamPicture() { flow_->end(); }

  /// Somebody on a device chose what to see, or an application: its window is shown once it is there. Devices with
  /// another key than `key` have to hear of it first.
  void pick(const PlimProtocol::StreamSource& source, const std::string& device,
            const std::optional<std::string>& key = {});
  void launch(const std::string& application, const std::string& device, const std::optional<std::string>& key);
  /// There is no picture while nobody looks. The first one is small for devices that are far away.
  void watch(bool anybody, bool isFar);
  /// The host has read its windows and displays anew.
  void listed(Host& host);

  /// As `DeviceScreen::shown`.
  uint32_t window() const { return window_; }

  void requestKeyframe() { encode_.requestKeyframe(); }
  void setQuality(const PlimCore::Policy::Quality& quality);

 private:
  using Change = std::function<std::optional<std::pair<Desktop::Subject, Desktop::Rectangle>>()>;

  void perform(const PlimCore::StreamDirector::Effects& effects);
  /// Works the capture; what it shows then, or could not show, becomes an event.
  void change(std::optional<Source> asked, Change change);
  void started(Host& host, const Source& source, const Desktop::Rectangle& area);
  void follow(uint32_t window);
  void moved(Host& host, uint32_t window, const Desktop::Rectangle& frame);
  void place(Host& host, const Desktop::Rectangle& area);

  const Services services_;
  PlimCore::StreamDirector director_;
  bool anybody_ = false;
  std::optional<std::string> chooser_;  ///< the key of the device that chose the next picture
  std::atomic<uint32_t> window_ = 0;
  std::optional<PlimCore::FrameFollow> follow_;
  Base::Timer::Alarm wake_;

  const std::shared_ptr<PictureFlow> flow_ = std::make_shared<PictureFlow>();
  // In this order: the capture gives its frames to the encoder, and the worker alone works the capture.
  bool encoderFails_ = false;  // only the encoder's thread touches it
  EncodeStage encode_;
  ScreenCapture capture_;
  Base::Task watching_;  // the window that is shown
  Base::Worker changes_{"plim.picture"};
};

}  // namespace plim_host
