#include "PlimProtocol/Reach/STUN.h"

#include <algorithm>

#include "Base/Random.h"
#include "Base/Text/Bytes.h"

namespace PlimProtocol::STUN {
namespace {

constexpr uint16_t bindingRequestType = 0x0001, bindingSuccessType = 0x0101;
constexpr uint16_t mappedAddress = 0x0001, xorMappedAddress = 0x0020;

}  // namespace

std::string newID() { return Base::randomBytes(idSize); }

std::string bindingRequest(std::string_view id) {
  std::string bytes;
  Base::append(bytes, bindingRequestType);
  Base::append(bytes, uint16_t(0));
  Base::append(bytes, cookie);
  return bytes.append(id);
}

bool isBindingSuccess(std::string_view datagram) {
  return datagram.size() >= headerSize && numberAt<uint16_t>(datagram, 0) == bindingSuccessType &&
         numberAt<uint32_t>(datagram, 4) == cookie;
}

std::optional<UDPEndpoint> addressOf(std::string_view value, bool hidden) {
  constexpr uint8_t ipv4 = 1;
  if (value.size() < 8 || static_cast<uint8_t>(value[1]) != ipv4) return std::nullopt;
  const uint32_t key = hidden ? cookie : 0;
  return UDPEndpoint{ipv4Text(numberAt<uint32_t>(value, 4) ^ key),
                     static_cast<uint16_t>(numberAt<uint16_t>(value, 2) ^ key >> 16)};
}

UDPEndpoint mapped(std::string_view datagram, std::string_view id) {
  if (!isBindingSuccess(datagram) || datagram.substr(8, idSize) != id) throw Failure("malformed");
  const size_t end = std::min(datagram.size(), headerSize + numberAt<uint16_t>(datagram, 2));
  std::optional<UDPEndpoint> plain;
  for (size_t at = headerSize; at + 4 <= end;) {
    const uint16_t type = numberAt<uint16_t>(datagram, at), length = numberAt<uint16_t>(datagram, at + 2);
    if (at + 4 + length > end) throw Failure("malformed");
    const bool hidden = type == xorMappedAddress;
    if (hidden || type == mappedAddress) {
      std::optional<UDPEndpoint> found = addressOf(datagram.substr(at + 4, length), hidden);
      if (found && hidden) return *found;
      if (found) plain = found;
    }
    at += 4 + (length + 3) / 4 * 4;
  }
  if (!plain) throw Failure("no address");
  return *plain;
}

Asks::Ask Asks::ask() {
  const std::string id = *open_.insert(newID()).first;
  return {id, bindingRequest(id)};
}

void Asks::heard(std::string_view datagram) {
  for (const std::string& id : open_) {
    if (answers_.contains(id)) continue;
    try {
      answers_.emplace(id, mapped(datagram, id));
    } catch (const Failure&) {
    }
  }
}

bool Asks::waiting(const std::vector<std::string>& ids) const {
  return std::ranges::any_of(ids, [this](const auto& id) { return open_.contains(id) && !answers_.contains(id); });
}

std::vector<UDPEndpoint> Asks::take(const std::vector<std::string>& ids) {
  std::vector<UDPEndpoint> taken;
  for (const std::string& id : ids) {
    if (const auto found = answers_.find(id); found != answers_.end()) taken.push_back(found->second);
  }
  for (const std::string& id : ids) {
    answers_.erase(id);
    open_.erase(id);
  }
  return taken;
}

}  // namespace PlimProtocol::STUN
