#include "Desktop/Picture.h"

#include "Desktop/Image.h"
#include "System/Library.h"

namespace Desktop {
namespace {

const Images& images() {
  static const System::Library library = System::Library::own("desktop-pictures.so");
  static const Images& images = *library.get<OpenImages>("desktopImages")();
  return images;
}

}  // namespace

Picture::Picture() = default;
Picture::Picture(std::unique_ptr<Image> image) : image_(std::move(image)) {}
Picture::Picture(int width, int height) {
  if (width >= 1 && height >= 1) image_ = images().transparent(width, height);
}
Picture::Picture(const Picture& other) : image_(other.image_ ? other.image_->copy() : nullptr) {}
Picture::Picture(Picture&& other) noexcept = default;
Picture& Picture::operator=(Picture other) noexcept {
  image_ = std::move(other.image_);
  return *this;
}
Picture::~Picture() = default;

Picture Picture::ofBGRA(const uint8_t* pixels, int width, int height, size_t stride, bool opaque) {
  if (width < 1 || height < 1) return Picture();
  return Picture(images().ofBGRA(pixels, width, height, stride, opaque));
}

std::optional<Picture> Picture::decoded(std::string_view file) {
  std::unique_ptr<Image> image = images().decoded(file);
  if (!image) return std::nullopt;
  return Picture(std::move(image));
}

int Picture::width() const { return image_ ? image_->width() : 0; }
int Picture::height() const { return image_ ? image_->height() : 0; }
const uint8_t* Picture::pixels() const { return image_ ? image_->pixels() : nullptr; }
size_t Picture::stride() const { return image_ ? image_->stride() : 0; }

std::optional<std::string> Picture::png() const { return image_ ? image_->png() : std::nullopt; }
std::optional<std::string> Picture::jpeg(double quality) const { return image_ ? image_->jpeg(quality) : std::nullopt; }

Picture Picture::scaled(int width, int height) const {
  return image_ ? Picture(image_->scaled(width, height)) : Picture();
}

void Picture::fill(const Rectangle& box, Colour colour) {
  if (image_) image_->fill(box, colour);
}
void Picture::draw(const Picture& other, const Point& place) {
  if (image_ && other.image_) image_->draw(*other.image_, place);
}

}  // namespace Desktop
