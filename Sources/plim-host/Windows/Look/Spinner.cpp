#include "plim-host/Windows/Look/Spinner.h"

#include <QPainter>

#include "plim-host/Windows/Look/Shade.h"

namespace plim_host {

Spinner::Spinner() { setFixedSize(16, 16); }

void Spinner::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(QPen(QColor(Shade::secondary), 2, Qt::SolidLine, Qt::RoundCap));
  painter.drawArc(rect().adjusted(2, 2, -2, -2), -angle_ * 16, 270 * 16);
}

void Spinner::timerEvent(QTimerEvent*) {
  angle_ = (angle_ + 30) % 360;
  update();
}

void Spinner::showEvent(QShowEvent*) { turning_.start(60, this); }
void Spinner::hideEvent(QHideEvent*) { turning_.stop(); }

}  // namespace plim_host
