#include "PlimBrowserEngine/Watching/TabWatch.h"

#include <algorithm>

#include "Base/Text/Coding.h"
#include "PlimCore/Settings/BrowserPolicy.h"

namespace PlimBrowserEngine {

void TabWatch::post(std::function<void()> work) {
  Base::Monitor::Hold hold(monitor_);
  if (worker_) worker_->post(std::move(work));
}

void TabWatch::watch(std::optional<Watcher> watcher) {
  {
    Base::Monitor::Hold hold(monitor_);
    watcher_ = std::move(watcher);
    if (watcher_ && !worker_) worker_ = std::make_unique<Base::Worker>("plim.watch");
  }
  follow();
}

void TabWatch::follow() {
  post([this] { catchUp(); });
}

void TabWatch::pointed(const PlimProtocol::BrowserPointer& step) {
  Base::Monitor::Hold hold(monitor_);
  if (watcher_) watcher_->pointer(step);
}

std::optional<TabWatch::Viewport> TabWatch::viewport(const std::string& tab) {
  Base::Monitor::Hold hold(monitor_);
  return shown_ && shown_->tab == tab ? viewport_ : std::nullopt;
}

std::optional<TabWatch::Shown> TabWatch::wanted() {
  {
    Base::Monitor::Hold hold(monitor_);
    if (!watcher_) return std::nullopt;
  }
  std::optional<Shown> last;
  int64_t used = -1;
  tabs_.find([&](const Tab& tab) {
    if (!tab.turn && tab.used <= used) return false;
    last = {tab.id, tab.session};
    used = tab.used;
    return tab.turn.has_value();
  });
  return last;
}

void TabWatch::catchUp() {
  const std::optional<Shown> next = wanted();
  std::optional<Shown> before;
  {
    Base::Monitor::Hold hold(monitor_);
    if (next == shown_) return;
    before = std::exchange(shown_, next);
    viewport_.reset();
  }
  const auto stop = [&](const std::string& session) {
    try {
      tabs_.call(session, "Page.stopScreencast", {});
    } catch (const PlimCore::AgentError&) {
      // Its pictures are dropped.
    }
  };
  if (before && tabs_.isOpen(before->tab)) stop(before->session);
  if (!next) return;
  stop(next->session);  // else one that could not be stopped before would be in the way
  try {
    tabs_.bringUp(next->tab);
    tabs_.call(next->session, "Page.startScreencast",
               {{"format", "jpeg"},
                {"quality", policy_.browserWatchQuality},
                {"maxWidth", policy_.browserWatchMaxSide},
                {"maxHeight", policy_.browserWatchMaxSide}});
    log_("watching tab " + next->tab);
  } catch (const PlimCore::AgentError& error) {
    bool begins = false;  // then it can be watched in a moment
    tabs_.with(next->tab, [&](Tab& it) { begins = it.arriving || it.loading; });
    if (!begins) log_("could not watch tab " + next->tab + ": " + error.what());
    Base::Monitor::Hold hold(monitor_);
    shown_.reset();
  }
}

void TabWatch::event(const Connection::Event& event) {
  if (event.method == "Page.screencastFrame") return post([this, event] { show(event); });
  // What stood in the way may be gone.
  constexpr std::string_view ends[] = {"Page.javascriptDialogClosed", "Page.frameNavigated",
                                       "Page.frameStoppedLoading"};
  if (std::ranges::count(ends, event.method)) follow();
}

void TabWatch::show(const Connection::Event& frame) {
  try {
    // The next one comes only then.
    tabs_.call(frame.session, "Page.screencastFrameAck",
               {{"sessionId", frame.params.wholeAt("sessionId").value_or(0)}});
  } catch (const PlimCore::AgentError&) {
    // The page is gone, or held up.
  }
  const std::optional<std::string> jpeg = Base::fromBase64(frame.params.textAt("data").value_or(""));
  if (!jpeg || jpeg->empty()) return;
  const Base::JSON* about = frame.params["metadata"];
  auto number = [&](std::string_view key, double otherwise) {
    const Base::JSON* member = about ? (*about)[key] : nullptr;
    return member ? member->number().value_or(otherwise) : otherwise;
  };
  Base::Monitor::Hold hold(monitor_);
  if (!watcher_ || !shown_ || shown_->session != frame.session) return;
  const Viewport seen{number("deviceWidth", 0), number("deviceHeight", 0), number("offsetTop", 0),
                      number("pageScaleFactor", 1)};
  if (seen.width > 0 && seen.height > 0) viewport_ = seen;
  std::string url;
  tabs_.with(shown_->tab, [&](Tab& tab) { url = tab.url; });
  watcher_->view({shown_->tab, url, *jpeg});
}

}  // namespace PlimBrowserEngine
