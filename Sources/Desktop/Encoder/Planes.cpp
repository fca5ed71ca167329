#include "Desktop/Encoder/Planes.h"

#include <fmt/format.h>
#include <utility>

#include <stdexcept>

extern "C" {
#include <libswscale/swscale.h>
}

#include "System/Library.h"

namespace Desktop {

struct PlaneMaker::Scaler {
  struct Sizes {
    int fromWidth = 0, fromHeight = 0, toWidth = 0, toHeight = 0;
    bool operator==(const Sizes&) const = default;
  };

  ~Scaler() { release(context); }

  /// Keeps the context while the sizes stay.
  void prepare(const Sizes& wanted) {
    if (context && wanted == sizes) return;
    release(std::exchange(context, nullptr));
    // A picture of the same size only changes its colours, where the quickest way is as good as any.
    const bool same = wanted.fromWidth == wanted.toWidth && wanted.fromHeight == wanted.toHeight;
    context = make(wanted.fromWidth, wanted.fromHeight, AV_PIX_FMT_BGR0, wanted.toWidth, wanted.toHeight,
                   AV_PIX_FMT_YUV420P, same ? SWS_FAST_BILINEAR : SWS_BILINEAR, nullptr, nullptr, nullptr);
    if (!context) {
      throw std::runtime_error(fmt::format("No picture of {}x{} can be made", wanted.toWidth, wanted.toHeight));
    }
    sizes = wanted;
    const int* table = coefficients(SWS_CS_ITU709);
    setColours(context, table, 1, table, 0, 0, 1 << 16, 1 << 16);
  }

  const System::Library library{fmt::format("libswscale.so.{}", LIBSWSCALE_VERSION_MAJOR)};
  decltype(sws_getContext)* const make = library.get<decltype(sws_getContext)>("sws_getContext");
  decltype(sws_freeContext)* const release = library.get<decltype(sws_freeContext)>("sws_freeContext");
  decltype(sws_scale)* const scale = library.get<decltype(sws_scale)>("sws_scale");
  decltype(sws_getCoefficients)* const coefficients = library.get<decltype(sws_getCoefficients)>("sws_getCoefficients");
  decltype(sws_setColorspaceDetails)* const setColours =
      library.get<decltype(sws_setColorspaceDetails)>("sws_setColorspaceDetails");
  SwsContext* context = nullptr;
  Sizes sizes;
};

PlaneMaker::PlaneMaker() : scaler_(std::make_unique<Scaler>()) {}
PlaneMaker::~PlaneMaker() = default;

std::unique_ptr<Planes> PlaneMaker::make(const uint8_t* pixels, int pixelWidth, int pixelHeight, size_t stride,
                                         int width, int height) {
  scaler_->prepare({pixelWidth, pixelHeight, width, height});
  auto planes = std::make_unique<Planes>(width, height);
  const uint8_t* from[] = {pixels};
  const int fromStride[] = {int(stride)};
  uint8_t* y = planes->bytes.get();
  uint8_t* const to[] = {y, y + (planes->u() - planes->y()), y + (planes->v() - planes->y())};
  const int toStride[] = {width, width / 2, width / 2};
  scaler_->scale(scaler_->context, from, fromStride, 0, pixelHeight, to, toStride);
  return planes;
}

}  // namespace Desktop
