#include "plim-host/Devices/StreamPicture.h"

#include <fmt/format.h>

#include "Base/Threads/Monitor.h"
#include "Desktop/Windows/Windows.h"
#include "PlimHost/Input/DeviceHands.h"
#include "PlimHost/Log/Log.h"
#include "plim-host/Devices/DeviceNews.h"
#include "plim-host/Devices/DeviceSessions.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/DesktopShown.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostDesktop.h"

namespace plim_host {

using Desktop::Rectangle;
using Desktop::Subject;
using PlimCore::StreamDirector;

namespace {

using Source = StreamPicture::Source;

double seconds() { return Base::monotonicClock().now(); }

Subject subjectOf(const Source& source) {
  return {source.kind == Source::Kind::window ? Subject::Kind::window : Subject::Kind::display, source.id};
}
Source sourceOf(const Subject& subject) {
  return subject.kind == Subject::Kind::window ? Source::window(subject.number) : Source::display(subject.number);
}

PlimProtocol::StreamSource told(const Source& source) {
  const bool isWindow = source.kind == Source::Kind::window;
  return {.window = isWindow ? std::optional(source.id) : std::nullopt,
          .display = isWindow ? std::nullopt : std::optional(source.id)};
}

std::string named(const Source& source) {
  return (source.kind == Source::Kind::window ? "window " : "display ") + std::to_string(source.id);
}

PlimCore::AXNode::Rect rect(const Rectangle& frame) { return {frame.x, frame.y, frame.width, frame.height}; }

}  // namespace

StreamPicture::StreamPicture(Services services)
    : services_(std::move(services)),
      director_(services_.policy, 0),
      encode_({.policy = services_.policy,
               .timer = services_.desktop.timer,
               .onReady =
                   [this](const EncodeStage::Ready& size) {
                     encoderFails_ = false;
                     logLine(fmt::format("encoder {}x{}", size.width, size.height));
                   },
               .onFailed =
                   [this](const std::string& why) {
                     if (!std::exchange(encoderFails_, true)) {
                       logLine("encoder failed, trying again with each frame: " + why);
                     }
                   },
               .onEncoded =
                   [this](EncodedFrame frame) {
                     flow_->encoded();
                     services_.post(
                         pictured(std::make_shared<const PlimProtocol::VideoFrame>(std::move(frame.frame)), flow_));
                   },
               .waitForRoom = [this] { return flow_->waitForRoom(); }}),
      capture_({.policy = services_.policy,
                .capture = *services_.desktop.capture,
                .windows = *services_.desktop.windows,
                .session = *services_.desktop.session,
                .onFrame = [this](CapturedFrame frame) { encode_.submit(std::move(frame)); },
                .onStopped =
                    [this](const std::string& why) {
                      services_.post({"captureStopped", [this, why](Host&) {
                                        logLine("capture stopped: " + why + "; starting it again");
                                        perform(director_.captureStopped(seconds()));
                                      }});
                    }}) {}

void StreamPicture::pick(const PlimProtocol::StreamSource& source, const std::string& device,
                         const std::optional<std::string>& key) {
  chooser_ = key;
  perform(director_.pick(
      source.window ? Source::window(*source.window) : Source::display(source.display.value_or(director_.main())),
      device));
}

void StreamPicture::launch(const std::string& application, const std::string& device,
                           const std::optional<std::string>& key) {
  chooser_ = key;
  perform(director_.launch(application, device, seconds()));
}

void StreamPicture::watch(bool anybody, bool isFar) {
  if (anybody && !anybody_) {
    flow_->begin(isFar);
    encode_.setShare(isFar ? PictureFlow::smallFirst : 1);
  }
  anybody_ = anybody;
  // Before the displays are known there is nothing to show; `listed` goes on then.
  if (director_.main() != 0 || !anybody) perform(director_.watch(anybody));
}

void StreamPicture::listed(Host& host) {
  std::vector<PlimCore::AXNode::Rect> frames;
  std::vector<uint32_t> ids;
  uint32_t main = director_.main();
  for (const Desktop::Display& each : host.desktopShown.displays) {
    frames.push_back(rect(each.frame));
    ids.push_back(each.id);
    if (each.main) main = each.id;
    const bool isShown = director_.active() == Source::display(each.id);
    // A device may point before it is shown anything.
    if ((isShown || (host.desktopShown.area.width == 0 && each.main)) && host.desktopShown.area != each.frame)
      place(host, each.frame);
  }
  services_.hands.setDisplays(std::move(frames));
  if (!ids.empty()) {
    perform(director_.displays(ids, main));
    perform(director_.watch(anybody_));
  }
  std::vector<StreamDirector::Window> windows;
  for (const CatalogWindow& each : host.desktopShown.windows) windows.push_back({each.id, each.bundleID});
  perform(director_.listed(std::move(windows), seconds()));
}

void StreamPicture::setQuality(const PlimCore::Policy::Quality& quality) {
  encode_.setBitrate(static_cast<int>(quality.kbps));
  change(std::nullopt, [this, scale = quality.scale] { return capture_.rescale(scale); });
}

void StreamPicture::perform(const StreamDirector::Effects& effects) {
  for (const StreamDirector::Effect& effect : effects) {
    if (auto* focus = std::get_if<StreamDirector::Focus>(&effect)) {
      services_.act({PlimCore::Action::Window{focus->window, {PlimCore::WindowCommand::Focus()}}}, focus->by);
    } else if (auto* show = std::get_if<StreamDirector::Show>(&effect)) {
      change(show->source, [this, subject = subjectOf(show->source)] {
        return std::optional(std::pair(subject, capture_.show(subject)));
      });
    } else if (auto* wake = std::get_if<StreamDirector::Wake>(&effect)) {
      wake_ = services_.desktop.timer.at(wake->at, [this] {
        services_.post({"directorWake", [this](Host&) { perform(director_.wake(seconds())); }, true});
      });
    } else if (auto* open = std::get_if<StreamDirector::Open>(&effect)) {
      services_.act({PlimCore::Action::OpenApp{open->bundleID}}, open->by);
    } else {
      logLine("nobody watching: capture stopped");
      watching_ = {};
      window_ = 0;
      changes_.post([this] {
        capture_.stop();
        encode_.forget();
      });
    }
  }
}

void StreamPicture::change(std::optional<Source> asked, Change change) {
  changes_.post([this, asked, change = std::move(change)] {
    try {
      if (const auto shown = change()) {
        services_.post(
            {"sourceStarted", [this, shown](Host& host) { started(host, sourceOf(shown->first), shown->second); }});
      }
    } catch (const Desktop::CaptureError& error) {
      services_.post({"sourceFailed", [this, asked, why = std::string(error.what())](Host&) {
                        logLine(asked ? "could not stream " + named(*asked) + ": " + why
                                      : "capture stopped: rescale: " + why + "; starting it again");
                        perform(asked ? director_.failed(*asked, seconds()) : director_.captureStopped(seconds()));
                      }});
    }
  });
}

void StreamPicture::started(Host& host, const Source& source, const Rectangle& area) {
  logLine("streaming " + named(source));
  if (source != director_.active()) services_.letGo();
  watching_ = {};
  director_.started(source);
  window_ = source.kind == Source::Kind::window ? source.id : 0;
  if (director_.watched() && source.kind == Source::Kind::window) follow(source.id);
  follow_.emplace(rect(area));
  place(host, area);
  const std::optional<PlimProtocol::StreamSource> before = std::exchange(host.desktopShown.source, told(source));
  const bool isOther = before != host.desktopShown.source;
  const auto chooser = isOther ? std::exchange(chooser_, {}) : std::nullopt;
  const bool hasClosed = isOther && before && before->window && !services_.desktop.windows->window(*before->window);
  for (auto& [link, client] : host.clients) {
    client.pointer.forget();
    if (hasClosed || (chooser && client.key != chooser)) client.news.picture = seconds();
  }
  wantKeyframe(host);
  sendWindowList(host);
}

void StreamPicture::follow(uint32_t window) {
  watching_ = Base::Task("plim.follow", [this, window] {
    do {
      const std::optional<Desktop::Window> seen = services_.desktop.windows->window(window);
      if (!seen) {
        return services_.post({"activeGone", [this, window](Host&) {
                                 logLine("window " + std::to_string(window) + " is gone");
                                 perform(director_.gone(window));
                               }});
      }
      services_.post(
          {"activeFrame", [this, window, frame = seen->frame](Host& host) { moved(host, window, frame); }, true});
    } while (Base::pause(Base::monotonicClock(), services_.policy.activeWindowInterval));
  });
}

void StreamPicture::moved(Host& host, uint32_t window, const Rectangle& frame) {
  if (director_.active() != Source::window(window) || !follow_) return;
  using Step = PlimCore::FrameFollow::Step;
  const Step step = follow_->read(rect(frame));
  if (step.kind == Step::Kind::move) return place(host, frame);
  if (step.kind != Step::Kind::resize) return;
  change(Source::window(window), [this, window, frame] {
    const bool isShown = capture_.resize(window, {frame.width, frame.height});
    return isShown ? std::optional(std::pair(Subject{Subject::Kind::window, window}, frame)) : std::nullopt;
  });
}

void StreamPicture::place(Host& host, const Rectangle& area) {
  host.desktopShown.area = area;
  services_.hands.setArea(area);
}

}  // namespace plim_host
