#include "System/QUIC/Porter.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <set>

#include "Base/Random.h"
#include "Base/Text/Bytes.h"
#include "Base/Time/Clock.h"
#include "System/UDP/UDPSocket.h"

namespace System::QUIC {
namespace {

/// With so many strangers, or more new ones in a second, each further one first shows that it is where it says.
constexpr size_t fewStrangers = 8;
constexpr double newStrangers = 4;
/// Handshakes from one host; each costs a signature. So many may be under way, or begin at once, and so many more in a
/// second.
constexpr size_t mostHandshakes = 16;
constexpr double newHandshakes = 4;
constexpr size_t mostHosts = 1000;  // of which that is known
constexpr uint64_t proofTime = 10 * NGTCP2_SECONDS;

const uint8_t* bytesOf(std::string_view text) { return reinterpret_cast<const uint8_t*>(text.data()); }
std::string textOf(const uint8_t* bytes, ngtcp2_ssize count) {
  return count > 0 ? std::string(reinterpret_cast<const char*>(bytes), static_cast<size_t>(count)) : "";
}

// A proof is the library's token behind the address that it holds for: a port behind another one sees that one's alone.
constexpr size_t addressSize = sizeof(in_addr) + sizeof(in_port_t);

std::string packed(const sockaddr_in& address) {
  std::string bytes(addressSize, '\0');
  std::memcpy(bytes.data(), &address.sin_addr, sizeof address.sin_addr);
  std::memcpy(bytes.data() + sizeof address.sin_addr, &address.sin_port, sizeof address.sin_port);
  return bytes;
}

sockaddr_in unpacked(std::string_view bytes) {
  sockaddr_in address{.sin_family = AF_INET};
  std::memcpy(&address.sin_addr, bytes.data(), sizeof address.sin_addr);
  std::memcpy(&address.sin_port, bytes.data() + sizeof address.sin_addr, sizeof address.sin_port);
  return address;
}

}  // namespace

std::optional<Head> Head::read(std::string_view packet) {
  if (packet.empty()) return std::nullopt;
  if (!(packet[0] & 0x80)) {
    if (packet.size() < 1 + idSize) return std::nullopt;
    return Head{.to = packet.substr(1, idSize)};
  }
  packet.remove_prefix(1);
  if (packet.size() < sizeof(uint32_t)) return std::nullopt;
  Head head{.isLong = true, .version = Base::take<uint32_t>(packet), .to = {}};
  for (std::string_view* id : {&head.to, &head.from}) {
    if (packet.empty()) return std::nullopt;
    const size_t size = Base::take<uint8_t>(packet);
    if (size > NGTCP2_MAX_CIDLEN || size > packet.size()) return std::nullopt;
    *id = packet.substr(0, size);
    packet.remove_prefix(size);
  }
  return head;
}

std::optional<size_t> whoGoes(const std::vector<Guest>& guests) {
  std::map<std::string_view, size_t> fromHost;
  for (const Guest& each : guests) fromHost[each.host] += each.standing != Standing::trusted;
  const auto rank = [&](const Guest& each) {
    return std::tuple(each.standing == Standing::trusted, ~fromHost[each.host], each.standing, each.heardAt);
  };
  const auto first = std::ranges::min_element(guests, {}, rank);
  if (first == guests.end() || first->standing == Standing::trusted) return std::nullopt;
  return static_cast<size_t>(first - guests.begin());
}

Verdict Porter::judge(std::string_view packet, const Address& from) const {
  const std::optional<Head> head = Head::read(packet);
  if (!head || !takesCalls_) return {};
  if (head->isLong) {
    if (head->version == 0) return {};
    return head->version == NGTCP2_PROTO_VER_V1 ? judgeFirst(packet, from) : Verdict{.answer = versions(*head)};
  }
  {
    Base::Monitor::Hold hold(monitor_);
    const auto found = byID_.find(std::string(head->to));
    if (found != byID_.end()) return {.welcome = found->second->standing == Standing::trusted};
  }
  return {.answer = reset(*head, packet.size())};
}

Verdict Porter::judgeFirst(std::string_view packet, const Address& from) const {
  const std::optional<First> first = this->first(packet, &from);
  if (!first) return {};
  const auto [all, handshakes] = strangers(from.host);
  if (first->original) return {.welcome = handshakes < mostHandshakes && hasRoom(from.host)};
  if (all < fewStrangers && hasRoom()) return {.welcome = true};
  return {.answer = retry(first->head, from)};
}

bool Porter::Room::take(double most, double more) {
  const double now = Base::monotonicClock().now();
  left = std::min(most, left + (now - std::exchange(at, now)) * more);
  if (left < 1) return false;
  left--;
  return true;
}

bool Porter::hasRoom() const {
  Base::Monitor::Hold hold(monitor_);
  return room_.take(fewStrangers, newStrangers);
}

bool Porter::hasRoom(const std::string& host) const {
  Base::Monitor::Hold hold(monitor_);
  if (trusted_.contains(host)) return true;
  if (rooms_.size() >= mostHosts) rooms_.clear();
  return rooms_[host].take(mostHandshakes, newHandshakes);
}

std::optional<First> Porter::first(std::string_view packet, const Address* from) const {
  First first{};
  if (ngtcp2_accept(&first.head, bytesOf(packet), packet.size()) != 0) return std::nullopt;
  const std::string_view proof = tokenOf(first.head);
  if (proof.empty()) return first;
  if (proof.size() <= addressSize) return std::nullopt;
  const sockaddr_in shown = unpacked(proof);
  const std::string_view token = proof.substr(addressSize);
  ngtcp2_cid original;
  if ((from && addressOf(shown) != *from) ||
      ngtcp2_crypto_verify_retry_token(&original, bytesOf(token), token.size(), bytesOf(key_), key_.size(),
                                       first.head.version, reinterpret_cast<const sockaddr*>(&shown), sizeof shown,
                                       &first.head.dcid, proofTime, nanoseconds()) != 0) {
    return std::nullopt;
  }
  first.original = original;
  first.host = addressOf(shown).host;
  return first;
}

std::string Porter::retry(const ngtcp2_pkt_hd& head, const Address& from) const {
  const std::optional<sockaddr_in> address = socketAddress(from.host, from.port);
  if (!address) return {};
  ngtcp2_cid own{.datalen = idSize, .data = {}};
  std::memcpy(own.data, Base::randomBytes(idSize).data(), idSize);
  uint8_t token[NGTCP2_CRYPTO_MAX_RETRY_TOKENLEN], answer[maxPacket];
  const ngtcp2_ssize size = ngtcp2_crypto_generate_retry_token(token, bytesOf(key_), key_.size(), head.version,
                                                               reinterpret_cast<const sockaddr*>(&*address),
                                                               sizeof *address, &own, &head.dcid, nanoseconds());
  if (size <= 0) return {};
  const std::string proof = packed(*address) + textOf(token, size);
  return textOf(answer, ngtcp2_crypto_write_retry(answer, sizeof answer, head.version, &head.scid, &own, &head.dcid,
                                                  bytesOf(proof), proof.size()));
}

std::string Porter::versions(const Head& head) const {
  const uint32_t known = NGTCP2_PROTO_VER_V1;
  uint8_t answer[maxPacket];
  return textOf(answer,
                ngtcp2_pkt_write_version_negotiation(answer, sizeof answer, 0, bytesOf(head.from), head.from.size(),
                                                     bytesOf(head.to), head.to.size(), &known, 1));
}

/// Tells a peer that its connection is not known here, as after a restart.
std::string Porter::reset(const Head& head, size_t size) const {
  constexpr size_t noise = 20;                                         // makes the answer look like any other packet
  if (size <= noise + 1 + NGTCP2_STATELESS_RESET_TOKENLEN) return {};  // else two could go on for ever
  ngtcp2_cid id;
  ngtcp2_cid_init(&id, bytesOf(head.to), head.to.size());
  uint8_t token[NGTCP2_STATELESS_RESET_TOKENLEN], answer[64];
  writeResetToken(token, id);
  const std::string random = Base::randomBytes(noise);
  return textOf(answer, ngtcp2_pkt_write_stateless_reset(answer, sizeof answer, token, bytesOf(random), random.size()));
}

void Porter::writeResetToken(uint8_t* token, const ngtcp2_cid& id) const {
  ngtcp2_crypto_generate_stateless_reset_token(token, bytesOf(key_), key_.size(), &id);
}

Standing Porter::standing(const Address& at) const {
  Base::Monitor::Hold hold(monitor_);
  Standing best = Standing::unfinished;
  for (const auto& [id, guest] : byID_) {
    if (guest->at == at) best = std::max(best, guest->standing);
  }
  return best;
}

Standing Porter::sender(std::string_view packet) const {
  const std::optional<Head> head = Head::read(packet);
  if (!head) return Standing::unfinished;
  Base::Monitor::Hold hold(monitor_);
  const auto found = byID_.find(std::string(head->to));
  return found == byID_.end() ? Standing::unfinished : found->second->standing;
}

std::pair<size_t, size_t> Porter::strangers(const std::string& host) const {
  Base::Monitor::Hold hold(monitor_);
  std::set<const Guest*> all;
  for (const auto& [id, guest] : byID_) {
    if (guest->standing != Standing::trusted) all.insert(guest.get());
  }
  return {all.size(), std::ranges::count_if(all, [&](const Guest* each) {
            return each->standing == Standing::unfinished && each->host == host;
          })};
}

std::shared_ptr<Session> Porter::find(std::string_view id) const {
  Base::Monitor::Hold hold(monitor_);
  const auto found = byID_.find(std::string(id));
  return found == byID_.end() ? nullptr : found->second->session.lock();
}

void Porter::add(const std::string& id, const std::shared_ptr<Guest>& guest) {
  Base::Monitor::Hold hold(monitor_);
  byID_[id] = guest;
}

void Porter::remove(const std::string& id) {
  Base::Monitor::Hold hold(monitor_);
  byID_.erase(id);
}

void Porter::remove(const std::shared_ptr<Guest>& guest) {
  Base::Monitor::Hold hold(monitor_);
  std::erase_if(byID_, [&](const auto& each) { return each.second == guest; });
}

void Porter::change(Guest& guest, Standing standing) {
  Base::Monitor::Hold hold(monitor_);
  guest.standing = std::max(guest.standing, standing);
  if (standing != Standing::trusted) return;
  if (trusted_.size() >= mostHosts) trusted_.clear();
  trusted_.insert(guest.host);
}

void Porter::move(Guest& guest, const Address& to) {
  Base::Monitor::Hold hold(monitor_);
  guest.at = to;
}

}  // namespace System::QUIC
