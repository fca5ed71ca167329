#include "plim-host/Windows/Settings/HostAnswers.h"

#include <QTimer>

#include "plim-host/Windows/Settings/SettingsButton.h"

namespace plim_host {

void HostAnswers::came(int64_t count) {
  if (count == count_) return;
  count_ = count;
  refresh();
}

void HostAnswers::await(const std::string& key) {
  const int64_t number = ++presses_;
  pressed_[key] = {count_, number};
  refresh();
  QTimer::singleShot(int(longest_ * 1000), this, [=, this] {
    const auto pressed = pressed_.find(key);
    if (pressed == pressed_.end() || pressed->second.number != number) return;
    pressed_.erase(pressed);
    refresh();
  });
}

bool HostAnswers::awaits(const std::string& key) const {
  const auto pressed = pressed_.find(key);
  return pressed != pressed_.end() && pressed->second.count == count_;
}

void HostAnswers::refresh() {
  for (SettingsButton* each : buttons_) each->refresh();
}

}  // namespace plim_host
