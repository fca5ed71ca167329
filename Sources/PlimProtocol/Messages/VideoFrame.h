#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace PlimProtocol {

/// One encoded picture of the desktop. Its bytes are told in docs/devices.md.
struct VideoFrame {
  bool isKeyframe = false;
  uint64_t captureTimeNs = 0;
  std::vector<std::string> parameterSets;  ///< of a keyframe; at most 255
  std::string nalus;                       ///< each unit behind its length

  std::string encoded() const;
  static std::optional<VideoFrame> decode(std::string_view bytes);
  bool operator==(const VideoFrame&) const = default;
};

/// A device asks how long the way to the host and back takes.
struct Ping {
  uint64_t clientNs = 0;  ///< on the device's clock

  std::string encoded() const;
  static std::optional<Ping> decode(std::string_view bytes);
  bool operator==(const Ping&) const = default;
};

struct Pong {
  uint64_t clientNs = 0;  ///< the ping's
  uint64_t hostNs = 0;    ///< on the host's clock

  std::string encoded() const;
  static std::optional<Pong> decode(std::string_view bytes);
  bool operator==(const Pong&) const = default;
};

}  // namespace PlimProtocol
