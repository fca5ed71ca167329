#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace PlimProtocol {

/// A piece of an encoded video frame that fits one datagram.
struct Fragment {
  static constexpr size_t headerSize = 12;

  uint32_t frameID = 0;
  uint16_t index = 0, count = 1;
  bool isKeyframe = false;
  std::string payload;

  std::string encoded() const;
  static std::optional<Fragment> decode(std::string_view bytes);
  /// The pieces of an encoded frame in order; none when there would be more than 65,535.
  static std::vector<Fragment> split(std::string_view frame, uint32_t frameID, bool isKeyframe, size_t maxPayload);
  bool operator==(const Fragment&) const = default;
};

/// Puts the newest frame of a link together from its fragments.
class Reassembler {
 public:
  struct Frame {
    std::string bytes;
    bool isKeyframe = false;
    bool operator==(const Frame&) const = default;
  };

  /// The whole frame once its last fragment is there.
  std::optional<Frame> add(Fragment fragment);

 private:
  std::optional<uint32_t> frameID_;
  std::map<uint16_t, std::string> parts_;
  uint16_t count_ = 0;
  bool isKeyframe_ = false;
  bool delivered_ = false;
};

/// Decides which frames of a link can be shown: none before its first keyframe, nor between a loss and the next one.
class FrameSequence {
 public:
  enum class Verdict { deliver, skip, skipAskingKeyframe };

  Verdict accept(uint32_t frameID, bool isKeyframe);

 private:
  std::optional<uint32_t> last_;
  bool waitingForKeyframe_ = true;
};

}  // namespace PlimProtocol
