#include "PlimProtocol/Messages/MessageReader.h"

#include <fmt/format.h>

#include "Base/Text/Bytes.h"

namespace PlimProtocol {

std::string Header::encoded() const {
  std::string out(1, static_cast<char>(kind));
  Base::append(out, length);
  return out;
}

std::optional<Header> Header::decode(std::string_view bytes) {
  if (bytes.size() < size) return std::nullopt;
  MessageKind kind = messageKind(Base::take<uint8_t>(bytes));
  return Header{kind, Base::take<uint32_t>(bytes)};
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
