#pragma once

#include <memory>
#include <string>
#include <vector>

namespace Desktop {

struct Planes;

/// One picture of an HEVC stream.
struct EncodedPicture {
  bool key = false;                        ///< can be shown without any picture before it
  std::vector<std::string> parameterSets;  ///< of a key picture: video, sequence and picture parameter set, bare
  std::string units;                       ///< NAL units, each behind its length in 4 bytes, highest first
};

/// Turns pictures into an HEVC stream (Main profile) that is shown as it arrives: no picture waits for a later one.
/// For one thread at a time.
class Encoder {
 public:
  struct Settings {
    int width = 0;   ///< even
    int height = 0;  ///< even
    int fps = 60;
    int kbps = 10000;
  };

  virtual ~Encoder() = default;
  /// Gives the encoded picture once it is out. The first is a key picture, later ones only when asked for. Throws
  /// std::runtime_error when the encoder fails or the size is not that of the settings.
  virtual EncodedPicture encode(const Planes& picture, bool key) = 0;
  /// Holds from the next picture on, which is then a key picture.
  virtual void setBitrate(int kbps) = 0;
};

/// Throws std::runtime_error when there is no encoder for the settings.
std::unique_ptr<Encoder> makeEncoder(const Encoder::Settings& settings);

}  // namespace Desktop
