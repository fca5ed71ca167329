#include "plim-host/Windows/Settings/SettingsButton.h"

#include <QPainter>
#include <QTimerEvent>

#include "plim-host/Windows/Look/Shade.h"

namespace plim_host {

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
  if (waits) explained_ = accessibleDescription();
  setAccessibleDescription(waits ? QString::fromStdString(working_) : explained_);
  update();
}

void SettingsButton::timerEvent(QTimerEvent* event) {
  // A press by a program that reads the screen takes a moment, too.
  if (event->timerId() != turning_.timerId()) return MacActionStyle::timerEvent(event);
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
