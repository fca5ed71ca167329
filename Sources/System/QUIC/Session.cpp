#include "System/QUIC/Session.h"

#include <fmt/format.h>

#include "Base/Random.h"
#include "System/Crypto/Digest.h"

namespace System::QUIC {
namespace {

constexpr uint64_t second = NGTCP2_SECONDS;
/// What a peer may send on the stream before any of it is dealt with.
constexpr uint64_t window = 256 * 1024;
constexpr double farewellTime = 1;  ///< for the last messages to arrive, and for a peer that missed the end

std::string reasonOf(int error) { return ngtcp2_strerror(error); }

void fillRandom(uint8_t* bytes, size_t count) { gnutls_rnd(GNUTLS_RND_RANDOM, bytes, count); }

ngtcp2_cid newID() {
  ngtcp2_cid id{.datalen = idSize, .data = {}};
  fillRandom(id.data, idSize);
  return id;
}

std::string textOf(const ngtcp2_cid& id) { return {reinterpret_cast<const char*>(id.data), id.datalen}; }

ngtcp2_vec vectorOf(std::string_view bytes) {
  return {reinterpret_cast<uint8_t*>(const_cast<char*>(bytes.data())), bytes.size()};
}

ngtcp2_settings settings() {
  ngtcp2_settings made;
  ngtcp2_settings_default(&made);
  made.initial_ts = nanoseconds();
  made.initial_rtt = 150 * NGTCP2_MILLISECONDS;
  made.max_tx_udp_payload_size = maxPacket;
  made.no_pmtud = 1;
  made.cc_algo = NGTCP2_CC_ALGO_BBR;  // the others take each loss for a full way, and leave most of a bad one unused
  return made;
}

ngtcp2_transport_params parameters(double idle) {
  ngtcp2_transport_params made;
  ngtcp2_transport_params_default(&made);
  made.initial_max_stream_data_bidi_local = made.initial_max_stream_data_bidi_remote = window;
  made.initial_max_data = window;
  made.max_idle_timeout = static_cast<uint64_t>(idle * double(second));
  made.max_udp_payload_size = maxPacket;
  made.max_datagram_frame_size = maxDatagramFrame;
  return made;
}

}  // namespace

Seat::Seat(const Port::Settings& settings)
    : settings(settings),
      socket(settings.address, settings.port),
      local(socketAddress(settings.address, socket.port()).value()),
      credentials(settings.identity),
      porter(std::make_shared<Porter>(
          settings.identity ? sha256("plim reset" + settings.identity->key) : Base::randomBytes(32),
          settings.greet != nullptr)) {}

uint64_t nanoseconds() { return static_cast<uint64_t>(Base::monotonicClock().now() * double(second)); }

/// The library's calls, with the connection that they are about.
struct Session::Calls {
  static Session& of(void* user) { return *static_cast<Session*>(user); }
  /// The same, told by the peer.
  static Session& told(void* user) {
    of(user).hasNews_ = true;
    return of(user);
  }

  static void random(uint8_t* bytes, size_t count, const ngtcp2_rand_ctx*) { fillRandom(bytes, count); }
  static int newConnectionID(ngtcp2_conn*, ngtcp2_cid* id, uint8_t* token, size_t, void* user) {
    *id = newID();
    of(user).seat_.porter->writeResetToken(token, *id);
    of(user).seat_.porter->add(textOf(*id), of(user).guest_);
    return 0;
  }
  static int removeConnectionID(ngtcp2_conn*, const ngtcp2_cid* id, void* user) {
    of(user).seat_.porter->remove(textOf(*id));
    return 0;
  }
  static int handshakeCompleted(ngtcp2_conn*, void* user) {
    told(user).ready();
    return 0;
  }
  static int streamOpen(ngtcp2_conn*, int64_t stream, void* user) {
    told(user).stream_ = stream;
    return 0;
  }
  static int streamData(ngtcp2_conn*, uint32_t flags, int64_t, uint64_t, const uint8_t* data, size_t count, void* user,
                        void*) {
    told(user).received({reinterpret_cast<const char*>(data), count}, flags & NGTCP2_STREAM_DATA_FLAG_FIN);
    return 0;
  }
  static int streamConfirmed(ngtcp2_conn*, int64_t, uint64_t, uint64_t count, void* user, void*) {
    told(user).outgoing_.confirmed(count);
    of(user).fullSince_ = Loop::never;
    return 0;
  }
  static int streamReset(ngtcp2_conn*, int64_t, uint64_t, uint64_t, void* user, void*) {
    told(user).received({}, true);
    return 0;
  }
  static int datagram(ngtcp2_conn*, uint32_t, const uint8_t* data, size_t count, void* user) {
    if (told(user).owner_) of(user).owner_->datagram({reinterpret_cast<const char*>(data), count});
    return 0;
  }

  static int datagramArrived(ngtcp2_conn*, uint64_t number, void* user) {
    told(user).tell(of(user).datagrams_.arrived(number));
    of(user).fullSince_ = Loop::never;
    return 0;
  }
  static int datagramLost(ngtcp2_conn*, uint64_t number, void* user) {
    of(user).tell(of(user).datagrams_.lost(number));
    return 0;
  }

  static ngtcp2_callbacks all() {
    return {.client_initial = ngtcp2_crypto_client_initial_cb,
            .recv_client_initial = ngtcp2_crypto_recv_client_initial_cb,
            .recv_crypto_data = ngtcp2_crypto_recv_crypto_data_cb,
            .handshake_completed = handshakeCompleted,
            .encrypt = ngtcp2_crypto_encrypt_cb,
            .decrypt = ngtcp2_crypto_decrypt_cb,
            .hp_mask = ngtcp2_crypto_hp_mask_cb,
            .recv_stream_data = streamData,
            .acked_stream_data_offset = streamConfirmed,
            .stream_open = streamOpen,
            .recv_retry = ngtcp2_crypto_recv_retry_cb,
            .rand = random,
            .get_new_connection_id = newConnectionID,
            .remove_connection_id = removeConnectionID,
            .update_key = ngtcp2_crypto_update_key_cb,
            .stream_reset = streamReset,
            .delete_crypto_aead_ctx = ngtcp2_crypto_delete_crypto_aead_ctx_cb,
            .delete_crypto_cipher_ctx = ngtcp2_crypto_delete_crypto_cipher_ctx_cb,
            .recv_datagram = datagram,
            .ack_datagram = datagramArrived,
            .lost_datagram = datagramLost,
            .get_path_challenge_data = ngtcp2_crypto_get_path_challenge_data_cb,
            .version_negotiation = ngtcp2_crypto_version_negotiation_cb};
  }
};

Session::~Session() = default;

// From any thread.

template <class Change>
void Session::ask(Change change) {
  Base::Monitor::Hold hold(monitor_);
  if (!loop_ || asked_.closes) return;
  change(asked_);
  if (waits_) return;
  waits_ = loop_->post([self = shared_from_this()] { self->doAsked(); });
}

void Session::send(std::string bytes, const Turn& turn) {
  ask([&](Asked& asked) { asked.messages.emplace_back(std::move(bytes), turn); });
}

void Session::sendDatagrams(std::vector<std::string> group, uint32_t number) {
  ask([&](Asked& asked) { asked.datagrams.emplace_back(std::move(group), number); });
}

void Session::taken(size_t bytes) {
  ask([&](Asked& asked) { asked.taken += bytes; });
}

void Session::trust() {
  ask([](Asked& asked) { asked.trusted = true; });
}

void Session::close() {
  ask([&](Asked& asked) { asked.closes = true; });
}

// On the loop.

void Session::doAsked() {
  Asked asked;
  {
    Base::Monitor::Hold hold(monitor_);
    asked = std::exchange(asked_, Asked{.closes = asked_.closes});
    waits_ = false;
  }
  if (ended_) return;
  for (auto& [bytes, turn] : asked.messages) outgoing_.add(std::move(bytes), turn.slot, turn.isLast);
  for (auto& [group, number] : asked.datagrams) datagrams_.add(std::move(group), number);
  if (asked.trusted) seat_.porter->change(*guest_, Standing::trusted);
  if (asked.taken && connection_ && stream_ >= 0) {
    ngtcp2_conn_extend_max_stream_offset(connection_.get(), stream_, asked.taken);
    ngtcp2_conn_extend_max_offset(connection_.get(), asked.taken);
  }
  if (asked.closes && closesBy_ == Loop::never) closesBy_ = Base::monotonicClock().now() + farewellTime;
  write();
}

ngtcp2_path Session::pathTo(const sockaddr_in& peer) const {
  const auto of = [](const sockaddr_in& address) {
    return ngtcp2_addr{reinterpret_cast<sockaddr*>(const_cast<sockaddr_in*>(&address)), sizeof address};
  };
  return {.local = of(seat_.local), .remote = of(peer), .user_data = nullptr};
}

void Session::enter(const Address& peer, const std::string& host, std::initializer_list<ngtcp2_cid> ids) {
  guest_->session = weak_from_this();
  guest_->at = peer;
  guest_->host = host;
  for (const ngtcp2_cid& each : ids) seat_.porter->add(textOf(each), guest_);
}

void Session::answer(const Address& peer, const First& came) {
  const ngtcp2_pkt_hd& first = came.head;
  const ngtcp2_callbacks calls = Calls::all();
  ngtcp2_settings set = settings();
  ngtcp2_transport_params given = parameters(seat_.settings.idle);
  setOriginal(given, came.original.value_or(first.dcid));
  if (came.original) {
    setToken(set, first);
    given.retry_scid_present = 1;
    given.retry_scid = first.dcid;
  }
  given.initial_max_streams_bidi = 1;  // the first stream is the only one
  const ngtcp2_cid own = newID();
  given.stateless_reset_token_present = 1;
  seat_.porter->writeResetToken(given.stateless_reset_token, own);
  const sockaddr_in remote = socketAddress(peer.host, peer.port).value();
  const ngtcp2_path path = pathTo(remote);
  ngtcp2_conn* made = nullptr;
  if (int error = ngtcp2_conn_server_new(&made, &first.scid, &own, &path, first.version, &calls, &set, &given,
                                         memory_.calls(), this)) {
    throw std::runtime_error(reasonOf(error));
  }
  enter(peer, came.original ? came.host : peer.host, {own, first.dcid});
  begin(made, nullptr);
}

void Session::dial(const Address& peer, Handshake::Accept accept) {
  const ngtcp2_callbacks calls = Calls::all();
  const ngtcp2_settings set = settings();
  const ngtcp2_transport_params given = parameters(seat_.settings.idle);
  const ngtcp2_cid own = newID(), theirs = newID();
  const sockaddr_in remote = socketAddress(peer.host, peer.port).value();
  const ngtcp2_path path = pathTo(remote);
  ngtcp2_conn* made = nullptr;
  if (int error = ngtcp2_conn_client_new(&made, &theirs, &own, &path, NGTCP2_PROTO_VER_V1, &calls, &set, &given,
                                         memory_.calls(), this)) {
    throw std::runtime_error(reasonOf(error));
  }
  enter(peer, peer.host, {own});
  seat_.porter->change(*guest_, Standing::trusted);
  begin(made, std::move(accept));
}

void Session::begin(ngtcp2_conn* made, Handshake::Accept accept) {
  connection_.reset(made);
  handshake_ = std::make_unique<Handshake>(made, seat_.credentials, seat_.settings.protocols, std::move(accept));
  heardAt_ = Base::monotonicClock().now();
}

void Session::ready() {
  ngtcp2_conn* connection = connection_.get();
  if (!ngtcp2_conn_is_server(connection)) ngtcp2_conn_open_bidi_stream(connection, &stream_, nullptr);
  // Around a datagram: the short header with the peer's id, the packet's number, the frame's head and the seal.
  const size_t around = 1 + ngtcp2_conn_get_dcid(connection)->datalen + 4 + 3 + 16;
  const uint64_t taken = ngtcp2_conn_get_remote_transport_params(connection)->max_datagram_frame_size;
  const size_t room = ngtcp2_conn_get_path_max_tx_udp_payload_size(connection) - around;
  datagramSize_ = taken > 3 ? std::min<uint64_t>(room, taken - 3) : 0;
  established_ = true;
  seat_.porter->change(*guest_, Standing::stranger);
  ngtcp2_conn_info way;
  ngtcp2_conn_get_conn_info(connection, &way);
  const double roundTrip = way.min_rtt == UINT64_MAX ? 0 : double(way.min_rtt) / double(second);
  if (owner_) owner_->ready({handshake_->peerCertificate(), datagramSize_, roundTrip});
}

void Session::received(std::string_view bytes, bool last) {
  if (!owner_) return;
  if (!bytes.empty()) owner_->received(bytes);
  if (last) owner_->finished();
}

void Session::read(const UDPSocket::Packet& packet) {
  if (ended_) {
    if (!over_) seat_.socket.send(farewell_, packet.from, packet.line);
    return;
  }
  const sockaddr_in from = socketAddress(packet.from.host, packet.from.port).value();
  const ngtcp2_path path = pathTo(from);
  const ngtcp2_pkt_info info{};
  hasNews_ = false;
  const int result = ngtcp2_conn_read_pkt(
      connection_.get(), &path, &info, reinterpret_cast<const uint8_t*>(packet.data.data()), packet.data.size(), now());
  // Others can send what looks like the peer's, or was, to any address of this machine.
  if (hasNews_ || !line_) line_ = packet.line;
  heardAt_ = Base::monotonicClock().now();
  if (guest_->at != packet.from) {  // the library knows whether the peer is there now
    const ngtcp2_addr& now = ngtcp2_conn_get_path(connection_.get())->remote;
    seat_.porter->move(*guest_, addressOf(*reinterpret_cast<const sockaddr_in*>(now.addr)));
  }
  if (result == 0) {
    isHeard_ = true;
    return;
  }
  if (result == NGTCP2_ERR_DRAINING) {
    const uint64_t code = closedWith(ngtcp2_conn_get_ccerr, connection_.get());
    return end(code ? fmt::format("the peer closed the link with the code 0x{:x}", code) : "the peer closed the link");
  }
  if (result == NGTCP2_ERR_DROP_CONN) return end(reasonOf(result));
  fail(result);
}

/// Each question that a silent peer leaves open doubles the library's wait for the next one, and with a full way
/// nothing else is sent. A phone that is back from a tunnel would see nothing for as long again as it was away. It has
/// just been heard, so the next question is asked now: the library's time goes ahead to it.
bool Session::asksAgain() {
  constexpr int patience = 1;  // seconds
  const double now = Base::monotonicClock().now();
  if (!isHeard_ || now - fullSince_ < patience || now < askedAt_ + patience) return false;
  const uint64_t next = ngtcp2_conn_get_expiry(connection_.get());
  if (next == UINT64_MAX || next < this->now() + patience * second) return false;
  isHeard_ = false;
  askedAt_ = now;
  ahead_ += next - this->now();
  return ngtcp2_conn_handle_expiry(connection_.get(), this->now()) == 0;
}

void Session::write() {
  if (ended_ || !connection_) return;
  do {
    writeAll();
  } while (!ended_ && asksAgain());
  if (!ended_) closeIfSent();
}

void Session::writeAll() {
  const uint64_t now = this->now();
  streamBlocked_ = false;  // the peer may have made room since
  for (size_t room = ngtcp2_conn_get_send_quantum(connection_.get()); room > 0;) {
    ngtcp2_path_storage path;
    ngtcp2_path_storage_zero(&path);
    const ngtcp2_ssize count = writeOne(path.path, now);
    if (count < 0) return fail(static_cast<int>(count));
    if (count == 0) break;
    sendPacket({packet_, static_cast<size_t>(count)}, path.path);
    room -= std::min(room, static_cast<size_t>(count));
  }
  ngtcp2_conn_update_pkt_tx_time(connection_.get(), now);
  const bool isFull = !leavesRoom(2);
  fullSince_ = isFull ? std::min(fullSince_, Base::monotonicClock().now()) : Loop::never;
  // The library asks nobody what became of datagrams. Where they fill the way, and all were lost, this does.
  const double quiet = isFull ? 0.5 : seat_.settings.idle / 3;
  if (established_)
    ngtcp2_conn_set_keep_alive_timeout(connection_.get(), static_cast<uint64_t>(quiet * double(second)));
}

/// The next packet; its length, 0 when none may leave now, or an error. The stream and the datagrams take turns.
ngtcp2_ssize Session::writeOne(ngtcp2_path& path, uint64_t now) {
  while (true) {
    const bool stream = streamGoesOn();
    const bool datagram = established_ && datagrams_.next() && leavesRoom(2);
    datagramsTurn_ = datagram && (!stream || (!datagramsTurn_ && !datagrams_.isSpare()));
    const ngtcp2_ssize count = datagramsTurn_ ? writeDatagram(path, now) : writeStream(path, now);
    if (count != NGTCP2_ERR_STREAM_DATA_BLOCKED) return count;
    streamBlocked_ = true;
  }
}

/// The way is never filled. To the library a full one that loses packets is one that carries less, and on a network
/// that always loses some it would soon use next to nothing of it. And it asks after lost packets only while some of
/// the stream are among them, so datagrams leave room for one of those: else it would wait for ever once a way broke.
/// What is the first to leave does so on the smallest way too.
bool Session::leavesRoom(size_t packets) const {
  ngtcp2_conn_info way;
  ngtcp2_conn_get_conn_info(connection_.get(), &way);
  return way.bytes_in_flight == 0 || way.bytes_in_flight + packets * maxPacket < way.cwnd;
}

bool Session::streamGoesOn() const { return stream_ >= 0 && !streamBlocked_ && outgoing_.waits() && leavesRoom(1); }

ngtcp2_ssize Session::writeDatagram(ngtcp2_path& path, uint64_t now) {
  // The library would wait for ever with one that is too large.
  const std::string* next = datagrams_.next();
  for (; next && next->size() > datagramSize_; next = datagrams_.next()) {
    const size_t size = datagrams_.drop();
    if (owner_) owner_->datagramGone(size);
  }
  if (!next) return writeStream(path, now);
  const size_t size = next->size();
  const ngtcp2_vec piece = vectorOf(*next);
  int accepted = 0;
  ngtcp2_pkt_info info;
  const ngtcp2_ssize count =
      ngtcp2_conn_writev_datagram(connection_.get(), &path, &info, reinterpret_cast<uint8_t*>(packet_), sizeof packet_,
                                  &accepted, NGTCP2_WRITE_DATAGRAM_FLAG_NONE, datagramNumber_ + 1, &piece, 1, now);
  if (accepted && datagrams_.left(++datagramNumber_) && owner_) owner_->datagramGone(size);
  return count;
}

void Session::tell(const std::optional<Datagrams::Ended>& group) {
  if (group && owner_) owner_->groupEnded(group->group, group->arrived);
}

ngtcp2_ssize Session::writeStream(ngtcp2_path& path, uint64_t now) {
  const bool some = streamGoesOn();
  ngtcp2_vec pieces[16];
  size_t pieceCount = 0;
  if (some) {
    for (std::string_view each : outgoing_.next(std::size(pieces))) pieces[pieceCount++] = vectorOf(each);
  }
  ngtcp2_ssize taken = -1;
  ngtcp2_pkt_info info;
  const ngtcp2_ssize count = ngtcp2_conn_writev_stream(
      connection_.get(), &path, &info, reinterpret_cast<uint8_t*>(packet_), sizeof packet_, &taken,
      NGTCP2_WRITE_STREAM_FLAG_NONE, some ? stream_ : -1, some ? pieces : nullptr, pieceCount, now);
  if (taken > 0) outgoing_.left(static_cast<size_t>(taken));
  if (count == NGTCP2_ERR_STREAM_SHUT_WR || count == NGTCP2_ERR_STREAM_NOT_FOUND) {
    outgoing_.clear();
    return writeStream(path, now);
  }
  return count;
}

void Session::sendPacket(std::string_view bytes, const ngtcp2_path& path) {
  seat_.socket.send(bytes, addressOf(*reinterpret_cast<const sockaddr_in*>(path.remote.addr)), line_);
}

void Session::closeIfSent() {
  const bool late = Base::monotonicClock().now() >= closesBy_;
  if (closesBy_ == Loop::never || !(late || outgoing_.empty())) return;
  ngtcp2_ccerr reason;
  ngtcp2_ccerr_default(&reason);
  ngtcp2_ccerr_set_application_error(&reason, 0, nullptr, 0);
  endWith(reason, "closed");
}

void Session::fail(int error) {
  ngtcp2_ccerr reason;
  ngtcp2_ccerr_default(&reason);
  if (error == NGTCP2_ERR_CRYPTO) {
    const uint8_t alert = ngtcp2_conn_get_tls_alert(connection_.get());
    ngtcp2_ccerr_set_tls_alert(&reason, alert, nullptr, 0);
    const char* name = gnutls_alert_get_name(static_cast<gnutls_alert_description_t>(alert));
    return endWith(reason, std::string("TLS: ") + (name ? name : "refused"));
  }
  ngtcp2_ccerr_set_liberr(&reason, error, nullptr, 0);
  endWith(reason, reasonOf(error));
}

void Session::endWith(const ngtcp2_ccerr& reason, const std::string& why) {
  ngtcp2_path_storage path;
  ngtcp2_path_storage_zero(&path);
  ngtcp2_pkt_info info;
  const ngtcp2_ssize count = ngtcp2_conn_write_connection_close(
      connection_.get(), &path.path, &info, reinterpret_cast<uint8_t*>(packet_), sizeof packet_, &reason, now());
  if (count > 0) {
    farewell_.assign(packet_, static_cast<size_t>(count));
    sendPacket(farewell_, path.path);
  }
  end(why);
}

void Session::end(const std::string& why) {
  if (ended_) return;
  ended_ = true;
  over_ = farewell_.empty();
  overAt_ = Base::monotonicClock().now() + farewellTime;
  {
    Base::Monitor::Hold hold(monitor_);
    loop_ = nullptr;
    asked_ = {};
  }
  handshake_.reset();
  connection_.reset();
  outgoing_.clear();
  datagrams_.clear();
  if (std::shared_ptr<Owner> owner = std::exchange(owner_, nullptr)) owner->ended(why);
}

double Session::wakeAt() const {
  if (over_) return Loop::never;
  if (ended_) return overAt_;
  const uint64_t expiry = ngtcp2_conn_get_expiry(connection_.get());
  const double own = expiry == UINT64_MAX ? Loop::never : (double(expiry) - double(ahead_)) / double(second);
  return std::min(own, closesBy_);
}

void Session::wake() {
  if (ended_) {
    over_ = Base::monotonicClock().now() >= overAt_;
    return;
  }
  const int result = ngtcp2_conn_handle_expiry(connection_.get(), now());
  if (result == NGTCP2_ERR_IDLE_CLOSE || result == NGTCP2_ERR_HANDSHAKE_TIMEOUT) return end("the peer is silent");
  if (result != 0) return fail(result);
  write();
}

}  // namespace System::QUIC
