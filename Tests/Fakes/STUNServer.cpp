#include "Fakes/STUNServer.h"

#include "PlimProtocol/Reach/STUN.h"

STUNServer::STUNServer(const std::string& address, uint16_t port) : socket_(address, port) {
  loop_.post([this] {
    loop_.watch(socket_.descriptor(), [this] { socket_.receiveSome([this](const auto& packet) { answer(packet); }); });
  });
}

void STUNServer::answer(const System::UDPSocket::Packet& packet) {
  using PlimProtocol::STUN::cookie;
  if (packet.data.size() < PlimProtocol::STUN::headerSize || !packet.data.starts_with(std::string_view("\0\1", 2)))
    return;
  std::string bytes("\1\1\0\x0c", 4);
  bytes += packet.data.substr(4, 16);
  bytes += std::string_view("\0\x20\0\x08\0\1", 6);
  Base::append(bytes, static_cast<uint16_t>(packet.from.port ^ cookie >> 16));
  Base::append(bytes, PlimProtocol::ipv4Number(packet.from.host).value() ^ cookie);
  socket_.send(bytes, packet.from, packet.line);
}
