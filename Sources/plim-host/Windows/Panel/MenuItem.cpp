#include "plim-host/Windows/Panel/MenuItem.h"

#include <QCursor>

#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Symbols.h"

namespace plim_host {

void MenuItem::begin(Picks picks, double patience) {
  later(this, [this, picks = std::move(picks), patience] {
    picks_ = picks;
    picks_.answer = [this, answer = picks.answer](const auto&... answered) {
      isAnswered_ = true;
      answer(answered...);
    };
    start(patience);
  });
}

void MenuItem::start(double patience) {
  panel_ = std::make_unique<MenuPanel>(picks_);
  pill_ = std::make_unique<AgentPill>(picks_.stopAgents);
  item_ = std::make_unique<QSystemTrayIcon>();
  showState(0, false);
  connect(item_.get(), &QSystemTrayIcon::activated, this, &MenuItem::toggle);
  item_->show();
  // The panel is the only way in where there is no tray.
  QTimer::singleShot(int(patience * 1000), this, [this] {
    if (QSystemTrayIcon::isSystemTrayAvailable()) return;
    picks_.opened();
    panel_->openAsWindow(true);
  });
}

void MenuItem::toggle() {
  if (panel_->isInUse()) return panel_->hide();
  if (!panel_->justClosed()) openPanel();
}

void MenuItem::openPanel() {
  picks_.opened();
  if (!QSystemTrayIcon::isSystemTrayAvailable()) return panel_->openAsWindow(false);
  const QRect place = item_->geometry();
  panel_->openAt(place.isEmpty() ? QRect(QCursor::pos(), QSize(1, 1)) : place);
}

void MenuItem::show(const MenuPage& page) {
  later(this, [this, page] {
    const bool waits = !page.questions.empty();
    // What was typed or pressed next would go to whatever lies behind it, had they not answered.
    if (!waits && std::exchange(asks_, false) && isAnswered_) panel_->hide();
    if (!waits) panel_->rest();
    panel_->show(page);
    showState(int(page.devices.size()), waits);
  });
}

void MenuItem::open() {
  later(this, [this] {
    picks_.opened();
    panel_->openAsWindow(false);
  });
}

void MenuItem::ask() {
  later(this, [this] {
    asks_ |= !panel_->isVisible() && QSystemTrayIcon::isSystemTrayAvailable();
    isAnswered_ = false;
    panel_->comeUp();
  });
}

void MenuItem::showPill(const std::optional<PillLook>& look) {
  later(this, [this, look] { pill_->show(look); });
}

void MenuItem::showState(int devices, bool waits) {
  if (std::exchange(state_, std::pair(devices, waits)) == state_) return;
  item_->setIcon(ownIcon(devices, waits));
  item_->setToolTip(devices > 0 ? "plim " + QString::number(devices) : "plim");
}

}  // namespace plim_host
