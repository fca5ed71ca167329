#include <QBuffer>
#include <QGuiApplication>
#include <QImage>
#include <QPainter>
#include <QSemaphore>
#include <QThread>
#include <QThreadPool>
#include <cmath>
#include <csignal>
#include <cstring>
#include <stdexcept>

#include "Desktop/Image.h"

namespace Desktop {
namespace {

constexpr auto withAlpha = QImage::Format_ARGB32_Premultiplied;
constexpr auto withoutAlpha = QImage::Format_RGB32;
// About a third quicker than the library's own choice, for files a fifth larger.
constexpr int pngQuality = 70;

class QtImage : public Image {
 public:
  /// Null for an image without pixels.
  static std::unique_ptr<Image> of(QImage image) {
    return image.isNull() ? nullptr : std::make_unique<QtImage>(std::move(image));
  }
  explicit QtImage(QImage image) : image_(std::move(image)) {}

  std::unique_ptr<Image> copy() const override { return of(image_); }
  int width() const override { return image_.width(); }
  int height() const override { return image_.height(); }
  const uint8_t* pixels() const override { return image_.constBits(); }
  size_t stride() const override { return image_.bytesPerLine(); }

  std::optional<std::string> png() const override { return encoded("PNG", pngQuality); }
  std::optional<std::string> jpeg(double quality) const override {
    return encoded("JPEG", int(std::lround(std::clamp(quality, 0.0, 1.0) * 100)));
  }

  std::unique_ptr<Image> scaled(int width, int height) const override {
    return of(image_.scaled(std::max(width, 1), std::max(height, 1), Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
  }

  void fill(const Rectangle& box, Colour colour) override {
    const QRect touched = within(std::floor(box.x), std::floor(box.y), std::ceil(box.right()), std::ceil(box.bottom()));
    QPainter(&image_).fillRect(touched, QColor(colour.red, colour.green, colour.blue, colour.alpha));
  }
  void draw(const Image& other, const Point& place) override {
    QPainter(&image_).drawImage(QPoint(std::lround(place.x), std::lround(place.y)),
                                static_cast<const QtImage&>(other).image_);
  }

 private:
  /// The pixels between the edges; empty when there are none.
  QRect within(double left, double top, double right, double bottom) const {
    const double width = image_.width(), height = image_.height();
    left = std::clamp(left, 0.0, width), top = std::clamp(top, 0.0, height);
    return QRect(int(left), int(top), int(std::clamp(right, left, width) - left),
                 int(std::clamp(bottom, top, height) - top));
  }

  std::optional<std::string> encoded(const char* format, int quality) const {
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    if (!image_.save(&buffer, format, quality)) return std::nullopt;
    return bytes.toStdString();
  }

  QImage image_;
};

QImage made(int width, int height, QImage::Format format) {
  QImage image(width, height, format);
  if (image.isNull()) throw std::bad_alloc();
  return image;
}

/// A drawing with text. Qt ends a process that draws text and has no windows.
bool holdsText(std::string_view file) {
  const bool isPacked = file.starts_with("\x1f\x8b");
  return isPacked || (file.starts_with('<') && (file.find("<text") != file.npos || file.find(":text") != file.npos));
}

/// While it lives, the library tells nothing: what it has to say about somebody's file is no news for the log.
class Quiet {
 public:
  Quiet() { quiet = true; }
  ~Quiet() { quiet = false; }
  Quiet(const Quiet&) = delete;
  Quiet& operator=(const Quiet&) = delete;

  static void begin() { others = qInstallMessageHandler(tell); }

 private:
  static void tell(QtMsgType type, const QMessageLogContext& context, const QString& text) {
    if (!quiet || type == QtFatalMsg) others(type, context, text);
  }

  static inline QtMessageHandler others = nullptr;
  static inline thread_local bool quiet = false;
};

/// The library has several threads paint a large picture. When one of them cannot be begun, its part is never done, and
/// who wants the picture waits for ever. So they are all begun at first, and stay.
void beginPainters() {
  constexpr int most = 4, patience = 10'000;  // milliseconds
  QThreadPool& pool = *QThreadPool::globalInstance();
  pool.setMaxThreadCount(std::min(QThread::idealThreadCount(), most));
  pool.setExpiryTimeout(-1);
  struct Start {
    QSemaphore begun, goesOn;
  };
  const auto start = std::make_shared<Start>();
  const int count = pool.maxThreadCount();
  // Signals are for whoever waits for them, and a thread inherits what is blocked.
  sigset_t all, before;
  sigfillset(&all);
  pthread_sigmask(SIG_BLOCK, &all, &before);
  for (int i = 0; i < count; i++) {
    pool.start([start] {
      start->begun.release();
      start->goesOn.acquire();
    });
  }
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
  const bool areThere = start->begun.tryAcquire(count, patience);
  start->goesOn.release(count);
  if (!areThere) throw std::runtime_error("There are too few threads to make pictures");
}

class QtImages : public Images {
 public:
  std::unique_ptr<Image> transparent(int width, int height) const override {
    QImage image = made(width, height, withAlpha);
    image.fill(Qt::transparent);
    return QtImage::of(std::move(image));
  }

  std::unique_ptr<Image> ofBGRA(const uint8_t* pixels, int width, int height, size_t stride,
                                bool opaque) const override {
    QImage image = made(width, height, opaque ? withoutAlpha : withAlpha);
    for (int y = 0; y < height; y++) {
      auto* to = reinterpret_cast<uint32_t*>(image.scanLine(y));
      std::memcpy(to, pixels + y * stride, size_t(width) * 4);
      if (opaque) std::transform(to, to + width, to, [](uint32_t pixel) { return pixel | 0xFF000000; });
    }
    return QtImage::of(std::move(image));
  }

  std::unique_ptr<Image> decoded(std::string_view file) const override {
    if (!qGuiApp && holdsText(file)) return nullptr;
    const Quiet quiet;
    QImage image = QImage::fromData(reinterpret_cast<const uchar*>(file.data()), int(file.size()));
    if (image.isNull()) return nullptr;
    return QtImage::of(std::move(image).convertToFormat(image.hasAlphaChannel() ? withAlpha : withoutAlpha));
  }
};

}  // namespace

extern "C" const Images* desktopImages() {
  static const QtImages images = [] {
    Quiet::begin();
    beginPainters();
    return QtImages();
  }();
  return &images;
}

}  // namespace Desktop
