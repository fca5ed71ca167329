#include "plim-host/Windows/Tabs/TabPicture.h"

#include <QPainter>

#include "plim-host/Windows/Look/Shade.h"

namespace plim_host {

void TabPicture::showPicture(const std::string& jpeg) {
  QImage picture = QImage::fromData(reinterpret_cast<const uchar*>(jpeg.data()), int(jpeg.size()), "JPG");
  if (picture.isNull()) return;
  picture_ = std::move(picture);
  update();
}

QRectF TabPicture::place() const {
  if (!hasPicture()) return rect();
  const QSizeF size = QSizeF(picture_.size()).scaled(QSizeF(this->size()), Qt::KeepAspectRatio);
  return {QPointF((width() - size.width()) / 2, (height() - size.height()) / 2), size};
}

void TabPicture::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.fillRect(rect(), QColor(Shade::background));
  if (!hasPicture()) return;
  painter.setRenderHint(QPainter::SmoothPixmapTransform);
  painter.drawImage(place(), picture_);
}

}  // namespace plim_host
