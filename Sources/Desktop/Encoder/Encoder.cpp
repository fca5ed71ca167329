#include "Desktop/Encoder/Encoder.h"

#include <fmt/format.h>
#include <x265.h>
#include <span>

#include <algorithm>
#include <latch>
#include <stdexcept>
#include <system_error>
#include <thread>
#include <vector>

#include "Desktop/Encoder/Planes.h"
#include "System/Library.h"

namespace Desktop {
namespace {

const x265_api& library() {
  static const x265_api* const api = [] {
    const std::string get = fmt::format("x265_api_get_{}", X265_BUILD);
    const x265_api* found =
        System::Library(fmt::format("libx265.so.{}", X265_BUILD)).get<decltype(x265_api_get)>(get.c_str())(8);
    if (!found) throw std::runtime_error("The video encoder does not take pictures of 8 bits a colour");
    return found;
  }();
  return *api;
}

/// A keyframe comes only when it is asked for; this is the number of pictures after which one would come by itself.
constexpr int keyframeBackstop = 60 * 3600;
/// The encoder works in squares of this size, and takes no picture smaller than one.
constexpr int square = 32, smallSquare = 16;

struct FreeParameters {
  void operator()(x265_param* parameters) const { library().param_free(parameters); }
};
using Parameters = std::unique_ptr<x265_param, FreeParameters>;

struct CloseEncoder {
  void operator()(x265_encoder* encoder) const { library().encoder_close(encoder); }
};
using Handle = std::unique_ptr<x265_encoder, CloseEncoder>;

/// Tells the viewer how the colours of `Planes` are meant.
void describeColours(x265_param& parameters) {
  constexpr int bt709 = 1;
  parameters.vui.bEnableVideoSignalTypePresentFlag = 1;
  parameters.vui.bEnableVideoFullRangeFlag = 0;
  parameters.vui.bEnableColorDescriptionPresentFlag = 1;
  parameters.vui.colorPrimaries = bt709;
  parameters.vui.transferCharacteristics = bt709;
  parameters.vui.matrixCoeffs = bt709;
}

Parameters parametersFor(const Encoder::Settings& settings) {
  Parameters made(library().param_alloc());
  if (!made || library().param_default_preset(made.get(), "ultrafast", "zerolatency") < 0) throw std::bad_alloc();
  x265_param& each = *made;
  each.logLevel = X265_LOG_NONE;
  each.sourceWidth = settings.width;
  each.sourceHeight = settings.height;
  each.fpsNum = settings.fps;
  each.fpsDenom = 1;
  each.internalCsp = X265_CSP_I420;
  each.maxCUSize = std::min(settings.width, settings.height) < square ? smallSquare : square;
  each.rc.rateControlMode = X265_RC_ABR;
  each.rc.bitrate = settings.kbps;
  // A key picture may be as large as a quarter of a second.
  each.rc.vbvMaxBitrate = settings.kbps;
  each.rc.vbvBufferSize = settings.kbps / 4;
  each.bAnnexB = 0;
  each.bRepeatHeaders = 0;
  each.bEmitInfoSEI = 0;
  each.keyframeMax = keyframeBackstop;
  each.scenecutThreshold = 0;
  each.bframes = 0;
  each.bOpenGOP = 0;
  // This filter for key pictures alone, which costs next to nothing: the library keeps its memory for ever where the
  // last picture went without.
  each.bEnableSAO = 1;
  each.selectiveSAO = 1;
  describeColours(each);
  if (library().param_apply_profile(&each, "main") < 0)
    throw std::runtime_error("The video encoder knows no Main profile");
  return made;
}

class HEVC : public Encoder {
 public:
  explicit HEVC(const Settings& settings) : settings_(settings) { open(); }
  ~HEVC() override { close(); }

  EncodedPicture encode(const Planes& picture, bool key) override;
  void setBitrate(int kbps) override {
    stale_ = stale_ || kbps != settings_.kbps;
    settings_.kbps = kbps;
  }

 private:
  void open();
  void close();
  int encode(const Planes& picture, int type, std::span<x265_nal>& units);

  Settings settings_;
  Parameters parameters_;
  Handle encoder_;
  std::vector<std::string> parameterSets_;
  int64_t count_ = 0;
  bool stale_ = false;  ///< the settings changed since the encoder was opened
};

/// Throws when there are not as many threads as the encoder begins. It would wait for ever for one that it did not get.
void requireThreads() {
  constexpr unsigned besides = 4;  // those that work on no part of a picture
  const unsigned count = std::thread::hardware_concurrency() + besides;
  std::latch made(1);
  std::vector<std::jthread> all;
  try {
    while (all.size() < count) all.emplace_back([&] { made.wait(); });
  } catch (const std::system_error&) {
    made.count_down();
    throw std::runtime_error("There are too few threads for the video encoder");
  }
  made.count_down();
}

/// The encoder takes no new bit rate while it runs, so each begins a stream anew.
void HEVC::open() {
  close();
  requireThreads();
  parameters_ = parametersFor(settings_);
  encoder_.reset(library().encoder_open(parameters_.get()));
  if (!encoder_) {
    throw std::runtime_error(fmt::format("No video of {}x{} can be encoded", settings_.width, settings_.height));
  }
  x265_nal* units = nullptr;
  uint32_t count = 0;
  if (library().encoder_headers(encoder_.get(), &units, &count) < 0)
    throw std::runtime_error("The video has no header");
  parameterSets_.clear();
  constexpr size_t lengthSize = 4;
  for (const x265_nal& unit : std::span(units, count)) {
    if (unit.type != NAL_UNIT_VPS && unit.type != NAL_UNIT_SPS && unit.type != NAL_UNIT_PPS) continue;
    parameterSets_.emplace_back(reinterpret_cast<const char*>(unit.payload) + lengthSize, unit.sizeBytes - lengthSize);
  }
  stale_ = false;
}

/// As `parametersFor` says, the last picture has to be a key picture, whatever it shows.
void HEVC::close() {
  if (!encoder_) return;
  Planes plain(settings_.width, settings_.height);
  constexpr uint8_t grey = 128;
  std::fill_n(plain.bytes.get(), plain.v() - plain.y() + (plain.v() - plain.u()), grey);
  std::span<x265_nal> units;
  encode(plain, X265_TYPE_IDR, units);
  encoder_.reset();
}

/// Gives the kind of picture that came out; X265_TYPE_AUTO when none did.
int HEVC::encode(const Planes& picture, int type, std::span<x265_nal>& units) {
  x265_picture in, out;
  library().picture_init(parameters_.get(), &in);
  library().picture_init(parameters_.get(), &out);
  const uint8_t* const planes[] = {picture.y(), picture.u(), picture.v()};
  for (int each = 0; each < 3; each++) {
    in.planes[each] = const_cast<uint8_t*>(planes[each]);
    in.stride[each] = each == 0 ? picture.width : picture.width / 2;
  }
  in.pts = count_++;
  in.sliceType = type;
  x265_nal* first = nullptr;
  uint32_t count = 0;
  if (library().encoder_encode(encoder_.get(), &first, &count, &in, &out) != 1) return X265_TYPE_AUTO;
  units = {first, count};
  return out.sliceType;
}

EncodedPicture HEVC::encode(const Planes& picture, bool key) {
  if (picture.width != settings_.width || picture.height != settings_.height) {
    throw std::runtime_error(fmt::format("The video is {}x{}, the picture {}x{}", settings_.width, settings_.height,
                                         picture.width, picture.height));
  }
  if (stale_ || !encoder_) open();
  std::span<x265_nal> units;
  const int type = encode(picture, key ? X265_TYPE_IDR : X265_TYPE_AUTO, units);
  if (type == X265_TYPE_AUTO) throw std::runtime_error("The video encoder gave no picture");
  EncodedPicture encoded{.key = type == X265_TYPE_IDR};
  if (encoded.key) encoded.parameterSets = parameterSets_;
  for (const x265_nal& unit : units) {
    if (unit.type < NAL_UNIT_VPS) encoded.units.append(reinterpret_cast<const char*>(unit.payload), unit.sizeBytes);
  }
  return encoded;
}

}  // namespace

std::unique_ptr<Encoder> makeEncoder(const Encoder::Settings& settings) { return std::make_unique<HEVC>(settings); }

}  // namespace Desktop
