#include "PlimCore/Remote/StreamDirector.h"

#include <algorithm>
#include <utility>

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

namespace {

using Effects = StreamDirector::Effects;

bool holds(const std::vector<StreamDirector::Window>& windows, uint32_t id) {
  return std::ranges::find(windows, id, &StreamDirector::Window::id) != windows.end();
}

}  // namespace

StreamDirector::StreamDirector(const CorePolicy& policy, uint32_t main)
    : policy_(policy), main_(main), active_(Source::display(main)), home_(main) {}

/// Nothing is shown while nobody watches; what was chosen is remembered.
Effects StreamDirector::visible(Effects effects) const {
  if (watched_) return effects;
  std::erase_if(effects, [](const Effect& each) {
    return std::holds_alternative<Show>(each) || std::holds_alternative<Wake>(each);
  });
  return effects;
}

Effects StreamDirector::choose(const Source& source, const std::string& by) {
  Effects effects;
  if (source.kind == Source::Kind::window && holds(windows_, source.id)) effects.push_back(Focus{source.id, by});
  wanted_ = source;
  restart_.reset();
  effects.push_back(Show{source});
  return effects;
}

Effects StreamDirector::fallBack() {
  bool homeIsThere = !displays_ || displays_->contains(home_);
  Source display = Source::display(homeIsThere ? home_ : main_);
  if (wanted_ == display) return {};
  wanted_ = display;
  restart_.reset();
  return {Show{display}};
}

Effects StreamDirector::restartLater(const Source& source, double now) {
  wanted_ = source;
  restart_ = {source, now + policy_.captureRestartDelay};
  return {Wake{restart_->at}};
}

Effects StreamDirector::pick(const Source& source, const std::string& by) {
  launching_.reset();
  return visible(choose(source, by));
}

Effects StreamDirector::launch(const std::string& bundleID, const std::string& by, double now) {
  auto window = std::ranges::find(windows_, bundleID, &Window::bundleID);
  Effects effects;
  launching_.reset();
  if (window != windows_.end()) {
    effects = choose(Source::window(window->id), by);
  } else {
    launching_ = {bundleID, by, now + policy_.launchWindowWait};
  }
  effects.push_back(Open{bundleID, by});
  return visible(std::move(effects));
}

Effects StreamDirector::listed(std::vector<Window> windows, double now) {
  windows_ = std::move(windows);
  if (active_.kind == Source::Kind::window && !holds(windows_, active_.id)) return visible(fallBack());
  if (launching_ && now > launching_->until) launching_.reset();
  if (!launching_) return {};
  auto window = std::ranges::find(windows_, launching_->bundleID, &Window::bundleID);
  if (window == windows_.end()) return {};
  std::string by = std::exchange(launching_, std::nullopt)->by;
  return visible(choose(Source::window(window->id), by));
}

Effects StreamDirector::displays(const std::vector<uint32_t>& ids, uint32_t main) {
  main_ = main;
  displays_.emplace(ids.begin(), ids.end());
  if (!displays_->contains(home_)) home_ = main;
  const Source& current = wanted_ ? *wanted_ : active_;
  if (current.kind == Source::Kind::window || displays_->contains(current.id)) return {};
  return visible(fallBack());
}

Effects StreamDirector::gone(uint32_t window) {
  return active_ == Source::window(window) ? visible(fallBack()) : Effects();
}

void StreamDirector::started(const Source& source) {
  active_ = source;
  if (source.kind == Source::Kind::display) home_ = source.id;
  if (wanted_ == source) wanted_.reset();
  restart_.reset();
}

Effects StreamDirector::failed(const Source& source, double now) {
  if (wanted_ == source) wanted_.reset();
  if (source == Source::display(main_)) return visible(restartLater(source, now));
  if (source == Source::display(home_)) home_ = main_;
  return visible(fallBack());
}

Effects StreamDirector::watch(bool watched) {
  if (watched == watched_) return {};
  watched_ = watched;
  restart_.reset();
  if (!watched) return {Stop{}};
  if (!wanted_) wanted_ = active_;
  return {Show{*wanted_}};
}

Effects StreamDirector::captureStopped(double now) { return visible(restartLater(wanted_ ? *wanted_ : active_, now)); }

Effects StreamDirector::wake(double now) {
  if (!restart_ || now < restart_->at) return {};
  Source source = std::exchange(restart_, std::nullopt)->source;
  return visible({Show{source}});
}

}  // namespace PlimCore
