#include "plim-host/Windows/Tabs/TabWindows.h"

#include <QTimer>

#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Tabs/TurnWindow.h"
#include "plim-host/Windows/Tabs/WatchWindow.h"

namespace plim_host {
namespace {

/// The keyboard stays where it is: these windows come up while the person does something else. Window managers put a
/// new one behind the panel in which the person just answered, and raise it only once they look after it.
void comeUp(QWidget& window) {
  constexpr int untilManaged = 500;
  window.show();
  window.raise();
  QTimer::singleShot(untilManaged, &window, [&window] { window.raise(); });
}

}  // namespace

TabWindows::TabWindows() = default;
TabWindows::~TabWindows() = default;

void TabWindows::watch(std::function<void()> closed) {
  later(this, [this, closed = std::move(closed)] {
    if (!watch_ || !watch_->isVisible()) watch_ = std::make_unique<WatchWindow>(lang_, closed);
    comeUp(*watch_);
  });
}

void TabWindows::endWatch() {
  later(this, [this] { watch_.reset(); });
}

void TabWindows::play(const PlimProtocol::PointerShow::Tutorial& tour) {
  later(this, [=, this] {
    if (watch_) watch_->play(tour);
  });
}

void TabWindows::turn(const PlimProtocol::TabTurn& turn, const PlimBrowserEngine::TurnAsked& asked,
                      std::function<void(PlimProtocol::BrowserHand)> hand) {
  later(this, [=, this, hand = std::move(hand)] {
    turn_ = turn.tab ? std::make_unique<TurnWindow>(turn, asked, lang_, hand) : nullptr;
    if (turn_) comeUp(*turn_);
  });
}

void TabWindows::endTurn() {
  later(this, [this] { turn_.reset(); });
}

void TabWindows::show(const PlimProtocol::BrowserView& view) {
  later(this, [=, this] {
    if (watch_) watch_->draw(view);
    if (turn_ && turn_->tab() == view.tab) turn_->draw(view);
  });
}

void TabWindows::point(const PlimProtocol::BrowserPointer& pointer) {
  later(this, [=, this] {
    if (watch_) watch_->point(pointer);
  });
}

}  // namespace plim_host
