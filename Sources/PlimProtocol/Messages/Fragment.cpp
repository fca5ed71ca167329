#include "PlimProtocol/Messages/Fragment.h"

#include <algorithm>
#include <utility>

#include "Base/Text/Bytes.h"

namespace PlimProtocol {
namespace {

/// Numbers go round: half of them are newer than any given one.
bool isOlder(uint32_t id, uint32_t than) { return static_cast<int32_t>(id - than) < 0; }

}  // namespace

std::string Fragment::encoded() const {
  std::string bytes;
  bytes.reserve(headerSize + payload.size());
  Base::append(bytes, frameID);
  Base::append(bytes, index);
  Base::append(bytes, count);
  bytes += static_cast<char>(isKeyframe);
  bytes.append(3, '\0');
  return bytes += payload;
}

std::optional<Fragment> Fragment::decode(std::string_view bytes) {
  if (bytes.size() < headerSize) return std::nullopt;
  Fragment fragment;
  fragment.frameID = Base::take<uint32_t>(bytes);
  fragment.index = Base::take<uint16_t>(bytes);
  fragment.count = Base::take<uint16_t>(bytes);
  fragment.isKeyframe = Base::take<uint8_t>(bytes) & 1;
  if (fragment.index >= fragment.count) return std::nullopt;
  fragment.payload = bytes.substr(3);
  return fragment;
}

std::vector<Fragment> Fragment::split(std::string_view frame, uint32_t frameID, bool isKeyframe, size_t maxPayload) {
  const size_t count = (std::max<size_t>(frame.size(), 1) + maxPayload - 1) / maxPayload;
  std::vector<Fragment> pieces;
  if (count > UINT16_MAX) return pieces;
  pieces.reserve(count);
  for (size_t index = 0; index < count; index++) {
    pieces.push_back({frameID, static_cast<uint16_t>(index), static_cast<uint16_t>(count), isKeyframe,
                      std::string(frame.substr(index * maxPayload, maxPayload))});
  }
  return pieces;
}

std::optional<Reassembler::Frame> Reassembler::add(Fragment fragment) {
  const bool isSame = frameID_ == fragment.frameID;
  if (frameID_ && isOlder(fragment.frameID, *frameID_)) return std::nullopt;
  if (isSame && delivered_) return std::nullopt;
  if (!isSame) {
    frameID_ = fragment.frameID;
    parts_.clear();
    count_ = fragment.count;
    isKeyframe_ = fragment.isKeyframe;
    delivered_ = false;
  }
  if (fragment.count != count_) return std::nullopt;
  parts_[fragment.index] = std::move(fragment.payload);
  if (parts_.size() < count_) return std::nullopt;
  Frame frame{.isKeyframe = isKeyframe_};
  for (const auto& [index, payload] : parts_) frame.bytes += payload;
  parts_.clear();
  delivered_ = true;
  return frame;
}

FrameSequence::Verdict FrameSequence::accept(uint32_t frameID, bool isKeyframe) {
  if (last_ && (frameID == *last_ || isOlder(frameID, *last_))) return Verdict::skip;
  const std::optional<uint32_t> before = std::exchange(last_, frameID);
  if (isKeyframe) {
    waitingForKeyframe_ = false;
    return Verdict::deliver;
  }
  if (before && frameID != *before + 1) waitingForKeyframe_ = true;
  return waitingForKeyframe_ ? Verdict::skipAskingKeyframe : Verdict::deliver;
}

}  // namespace PlimProtocol
