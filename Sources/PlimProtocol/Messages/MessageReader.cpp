#include "PlimProtocol/Messages/MessageReader.h"

#include <fmt/format.h>

namespace PlimProtocol {

std::string Header::encoded() const {
  std::string out(1, static_cast<char>(kind));
  for (int shift = 24; shift >= 0; shift -= 8) out += static_cast<char>(length >> shift);
  return out;
}

std::optional<Header> Header::decode(std::string_view bytes) {
  if (bytes.size() < size) return std::nullopt;
  Header header{messageKind(static_cast<uint8_t>(bytes[0])), 0};
  for (char byte : bytes.substr(1, 4)) header.length = header.length << 8 | static_cast<uint8_t>(byte);
  return header;
}

std::string framed(MessageKind kind, std::string_view payload) {
  return Header{kind, static_cast<uint32_t>(payload.size())}.encoded().append(payload);
}

MessageReader::Oversize::Oversize(uint32_t length)
    : std::runtime_error(fmt::format("a message of {} bytes is announced", length)), length(length) {}

void MessageReader::append(std::string_view bytes) {
  bytes_.erase(0, taken_);
  taken_ = 0;
  bytes_ += bytes;
}

std::optional<MessageReader::Message> MessageReader::next() {
  std::string_view waiting = buffer();
  std::optional<Header> header = Header::decode(waiting);
  if (!header) return std::nullopt;
  if (header->length > maxLength) throw Oversize(header->length);
  if (waiting.size() - Header::size < header->length) return std::nullopt;
  taken_ += Header::size + header->length;
  return Message{header->kind, std::string(waiting.substr(Header::size, header->length))};
}

}  // namespace PlimProtocol
