#include "plim-host/Windows/Settings/SettingsButton.h"

#include <QPainter>
#include <QTimer>

#include "plim-host/Windows/Look/Shade.h"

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

SettingsButton::SettingsButton(HostAnswers& answers, std::string key, const std::string& title, bool filled,
                               std::string working, std::function<void()> run)
    : MacActionStyle(title, filled ? Kind::primary : Kind::secondary, Size::small,
                     [this, run = std::move(run)] {
                       // It stays enabled, or it would lose the keyboard.
                       if (!answers_.awaits(key_)) run();
                     }),
      answers_(answers),
      key_(std::move(key)),
      working_(std::move(working)) {
  setObjectName(QString::fromStdString(key_));
  answers_.buttons_.insert(this);
  refresh();
}

SettingsButton::~SettingsButton() { answers_.buttons_.erase(this); }

void SettingsButton::refresh() {
  const bool waits = answers_.awaits(key_);
  if (waits == turning_.isActive()) return;
  if (waits) {
    turning_.start(60, this);
  } else {
    turning_.stop();
  }
  setAccessibleDescription(waits ? QString::fromStdString(working_) : QString());
  update();
}

void SettingsButton::timerEvent(QTimerEvent*) {
  angle_ = (angle_ + 30) % 360;
  update();
}

void SettingsButton::paintEvent(QPaintEvent* event) {
  if (!turning_.isActive()) return MacActionStyle::paintEvent(event);
  constexpr int side = 14;
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);
  painter.setBrush(QColor(Shade::raised));
  if (hasFocus()) painter.setPen(QPen(QColor(Shade::mint), 2));
  painter.drawRoundedRect(QRectF(rect()).adjusted(1, 1, -1, -1), 7, 7);
  painter.setPen(QPen(QColor(Shade::text), 2, Qt::SolidLine, Qt::RoundCap));
  painter.drawArc(QRect((width() - side) / 2, (height() - side) / 2, side, side), -angle_ * 16, 270 * 16);
}

}  // namespace plim_host
