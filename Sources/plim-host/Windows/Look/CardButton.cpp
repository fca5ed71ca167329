#include "plim-host/Windows/Look/CardButton.h"

#include <QLayout>
#include <QPainter>

namespace plim_host {

CardButton::CardButton(const std::string& name, QRgb fill, int radius) : fill_(fill), radius_(radius) {
  setAccessibleName(QString::fromStdString(name));
  setAutoDefault(false);
  QSizePolicy policy(QSizePolicy::Preferred, QSizePolicy::Preferred);
  policy.setHeightForWidth(true);
  setSizePolicy(policy);
}

QSize CardButton::sizeHint() const { return layout()->totalSizeHint(); }
QSize CardButton::minimumSizeHint() const { return layout()->totalMinimumSize(); }

void CardButton::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(hasFocus() ? QPen(QColor(Shade::mint), 2) : QPen(QColor(Shade::edge)));
  painter.setBrush(QColor(underMouse() && fill_ == Shade::surface ? Shade::raised : fill_));
  const double inset = hasFocus() ? 1 : 0.5;
  painter.drawRoundedRect(QRectF(rect()).adjusted(inset, inset, -inset, -inset), radius_, radius_);
}

}  // namespace plim_host
