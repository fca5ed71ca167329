#include "PlimProtocol/Reach/PathPacket.h"

#include "Base/Random.h"
#include "Base/Text/Bytes.h"
#include "PlimProtocol/Reach/STUN.h"

namespace PlimProtocol {

constexpr std::string_view magic = ".plm";
constexpr char probeByte = 1, pongByte = 2;

std::string PathPacket::newToken() { return Base::randomBytes(tokenSize); }

std::string PathPacket::bytes() const {
  std::string bytes(magic);
  bytes += kind == Kind::probe ? probeByte : pongByte;
  bytes += token;
  Base::append(bytes, tx);
  return bytes;
}

PathPacket PathPacket::read(std::string_view datagram) {
  if (datagram.size() == size && datagram.starts_with(magic)) {
    const char type = datagram[magic.size()];
    if (type != probeByte && type != pongByte) return {};
    std::string_view rest = datagram.substr(magic.size() + 1);
    std::string token(rest.substr(0, tokenSize));
    rest.remove_prefix(tokenSize);
    return {type == probeByte ? Kind::probe : Kind::pong, std::move(token), Base::take<uint64_t>(rest)};
  }
  return {STUN::isBindingSuccess(datagram) ? Kind::stun : Kind::quic, {}, 0};
}

}  // namespace PlimProtocol
