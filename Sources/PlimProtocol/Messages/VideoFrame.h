#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace PlimProtocol {

/// One encoded picture of the desktop.
struct VideoFrame {
  bool isKeyframe = false;
  uint64_t captureTimeNs = 0;
  std::vector<std::string> parameterSets;  ///< of a keyframe
  std::string nalus;                       ///< each unit behind its length
  bool operator==(const VideoFrame&) const = default;
};

}  // namespace PlimProtocol
