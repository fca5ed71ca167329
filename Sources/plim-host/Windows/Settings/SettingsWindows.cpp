#include "plim-host/Windows/Settings/SettingsWindows.h"

#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Settings/SettingsView.h"

namespace plim_host {

SettingsWindows::SettingsWindows() = default;
SettingsWindows::~SettingsWindows() = default;

void SettingsWindows::show(std::shared_ptr<const SettingsShown> shown, const SettingsActions& actions,
                           const SettingsGround& ground) {
  open_ = true;
  later(this, [=, this] {
    if (!view_) view_ = std::make_unique<SettingsView>(ground, actions, [this] { open_ = false; });
    open_ = true;
    view_->setHistory(actions.history);
    view_->draw(shown);
    actions.wanted();
    const bool isOpened = !view_->isVisible();
    bringToFront(*view_);
    if (isOpened) view_->focusPage();
  });
}

void SettingsWindows::update(std::shared_ptr<const SettingsShown> shown) {
  later(this, [=, this] {
    if (open_) view_->draw(shown);
  });
}

}  // namespace plim_host
