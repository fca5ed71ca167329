#include "PlimProtocol/Messages/VideoFrame.h"

#include "Base/Text/Bytes.h"

namespace PlimProtocol {

std::string VideoFrame::encoded() const {
  std::string bytes;
  bytes.reserve(64 + nalus.size());
  bytes += static_cast<char>(isKeyframe);
  Base::append(bytes, captureTimeNs);
  bytes += static_cast<char>(parameterSets.size());
  for (const std::string& each : parameterSets) {
    Base::append(bytes, static_cast<uint16_t>(each.size()));
    bytes += each;
  }
  return bytes += nalus;
}

std::optional<VideoFrame> VideoFrame::decode(std::string_view bytes) {
  if (bytes.size() < 10) return std::nullopt;
  VideoFrame frame;
  frame.isKeyframe = Base::take<uint8_t>(bytes) & 1;
  frame.captureTimeNs = Base::take<uint64_t>(bytes);
  for (int left = Base::take<uint8_t>(bytes); left > 0; left--) {
    if (bytes.size() < 2) return std::nullopt;
    const size_t length = Base::take<uint16_t>(bytes);
    if (bytes.size() < length) return std::nullopt;
    frame.parameterSets.emplace_back(bytes.substr(0, length));
    bytes.remove_prefix(length);
  }
  frame.nalus = bytes;
  return frame;
}

std::string Ping::encoded() const {
  std::string bytes;
  Base::append(bytes, clientNs);
  return bytes;
}

std::optional<Ping> Ping::decode(std::string_view bytes) {
  if (bytes.size() < 8) return std::nullopt;
  return Ping{Base::take<uint64_t>(bytes)};
}

std::string Pong::encoded() const {
  std::string bytes;
  for (uint64_t time : {clientNs, hostNs}) Base::append(bytes, time);
  return bytes;
}

std::optional<Pong> Pong::decode(std::string_view bytes) {
  if (bytes.size() < 16) return std::nullopt;
  Pong pong;
  for (uint64_t* time : {&pong.clientNs, &pong.hostNs}) *time = Base::take<uint64_t>(bytes);
  return pong;
}

}  // namespace PlimProtocol
