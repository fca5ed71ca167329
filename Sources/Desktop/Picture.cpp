#include "Desktop/Picture.h"

#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <QThread>
#include <cmath>
#include <cstring>

namespace Desktop {
namespace {

constexpr auto withAlpha = QImage::Format_ARGB32_Premultiplied;
constexpr auto withoutAlpha = QImage::Format_RGB32;
// About a third quicker than the library's own choice, for files a fifth larger.
constexpr int pngQuality = 70;

/// Qt takes the first thread that uses it for the one of its windows. Pictures are encoded on any thread, so the main
/// thread comes first here, while the program is loaded.
[[maybe_unused]] const QThread* const mainThread = QThread::currentThread();

const QImage& none() {
  static const QImage none;
  return none;
}

/// The pixels of the image between the edges; empty when there are none.
QRect within(const QImage& image, double left, double top, double right, double bottom) {
  const double width = image.width(), height = image.height();
  left = std::clamp(left, 0.0, width), top = std::clamp(top, 0.0, height);
  return QRect(int(left), int(top), int(std::clamp(right, left, width) - left),
               int(std::clamp(bottom, top, height) - top));
}

std::optional<std::string> encoded(const QImage& image, const char* format, int quality) {
  QByteArray bytes;
  QBuffer buffer(&bytes);
  buffer.open(QIODevice::WriteOnly);
  if (!image.save(&buffer, format, quality)) return std::nullopt;
  return bytes.toStdString();
}

}  // namespace

Picture::Picture() = default;
Picture::Picture(QImage image) {
  if (!image.isNull()) image_ = std::make_unique<QImage>(std::move(image));
}
Picture::Picture(int width, int height) {
  if (width < 1 || height < 1) return;
  image_ = std::make_unique<QImage>(width, height, withAlpha);
  if (image_->isNull()) throw std::bad_alloc();
  image_->fill(Qt::transparent);
}
Picture::Picture(const Picture& other) : image_(other.image_ ? std::make_unique<QImage>(*other.image_) : nullptr) {}
Picture::Picture(Picture&& other) noexcept = default;
Picture& Picture::operator=(Picture other) noexcept {
  image_ = std::move(other.image_);
  return *this;
}
Picture::~Picture() = default;

Picture Picture::ofBGRA(const uint8_t* pixels, int width, int height, size_t stride, bool opaque) {
  if (width < 1 || height < 1) return Picture();
  QImage image(width, height, opaque ? withoutAlpha : withAlpha);
  if (image.isNull()) throw std::bad_alloc();
  for (int y = 0; y < height; y++) {
    auto* to = reinterpret_cast<uint32_t*>(image.scanLine(y));
    std::memcpy(to, pixels + y * stride, size_t(width) * 4);
    if (opaque) std::transform(to, to + width, to, [](uint32_t pixel) { return pixel | 0xFF000000; });
  }
  return Picture(std::move(image));
}

std::optional<Picture> Picture::decoded(std::string_view file) {
  QImage image = QImage::fromData(reinterpret_cast<const uchar*>(file.data()), int(file.size()));
  if (image.isNull()) return std::nullopt;
  return Picture(std::move(image).convertToFormat(image.hasAlphaChannel() ? withAlpha : withoutAlpha));
}

int Picture::width() const { return image_ ? image_->width() : 0; }
int Picture::height() const { return image_ ? image_->height() : 0; }
bool Picture::opaque() const { return image_ && !image_->hasAlphaChannel(); }
const uint8_t* Picture::pixels() const { return image_ ? image_->constBits() : nullptr; }
size_t Picture::stride() const { return image_ ? image_->bytesPerLine() : 0; }

std::optional<std::string> Picture::png() const { return encoded(image_ ? *image_ : none(), "PNG", pngQuality); }

std::optional<std::string> Picture::jpeg(double quality) const {
  return encoded(image_ ? *image_ : none(), "JPEG", int(std::lround(std::clamp(quality, 0.0, 1.0) * 100)));
}

Picture Picture::scaled(int width, int height) const {
  if (!image_) return Picture();
  return Picture(
      image_->scaled(std::max(width, 1), std::max(height, 1), Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
}

Picture Picture::cropped(const Rectangle& box) const {
  if (!image_) return Picture();
  const QRect inside =
      within(*image_, std::round(box.x), std::round(box.y), std::round(box.right()), std::round(box.bottom()));
  return inside.isEmpty() ? Picture() : Picture(image_->copy(inside));
}

void Picture::fill(const Rectangle& box, Colour colour) {
  if (!image_) return;
  const QRect touched =
      within(*image_, std::floor(box.x), std::floor(box.y), std::ceil(box.right()), std::ceil(box.bottom()));
  QPainter(image_.get()).fillRect(touched, QColor(colour.red, colour.green, colour.blue, colour.alpha));
}

void Picture::draw(const Picture& other, const Point& place) {
  if (!image_ || !other.image_) return;
  QPainter(image_.get()).drawImage(QPoint(std::lround(place.x), std::lround(place.y)), *other.image_);
}

}  // namespace Desktop
