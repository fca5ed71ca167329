#include "PlimLink/QUICLink.h"

#include <algorithm>
#include <utility>

#include "Base/Text/Bytes.h"
#include "Base/Time/Clock.h"
#include "PlimLink/KeyFingerprint.h"

namespace PlimLink {

using PlimProtocol::Fragment;
using PlimProtocol::FrameSequence;
using PlimProtocol::MessageKind;
using PlimProtocol::MessageReader;

namespace {

/// Pictures and pages come faster than a slow link takes them. Of those not under way only the newest is worth sending:
/// one of the browser, one of each window, whose id stands first, and one page of each kind. Pages and icons are long,
/// so they let cards pass.
System::QUIC::Connection::Turn turnOf(MessageKind kind, std::string_view payload) {
  const uint64_t own = uint64_t(kind) << 32;
  switch (kind) {
    case MessageKind::browserView:
      return {own};
    case MessageKind::thumbnail:
      return {payload.size() >= 4 ? own | Base::take<uint32_t>(payload) : 0, true};
    case MessageKind::hostOptions:
      // One that says what became of a change is for the control that asked; the note stands before the rows.
      return {payload.substr(0, payload.find(R"("options":)")).find(R"("note":)") == payload.npos ? own : 0, true};
    case MessageKind::history:
      return {own, true};
    case MessageKind::appIcon:
      return {0, true};
    default:
      return {};
  }
}

}  // namespace

size_t fragmentPayload(size_t datagramSize) {
  constexpr size_t most = 1112, least = 213;
  return (datagramSize < least ? most : std::min(datagramSize, most)) - Fragment::headerSize;
}

std::unique_ptr<System::QUIC::Port> QUICLink::serve(const Listening& listening, OnEvent onEvent) {
  return std::make_unique<System::QUIC::Port>(
      System::QUIC::Port::Settings{.address = listening.address,
                                   .port = listening.port,
                                   .protocols = {alpn},
                                   .identity = listening.identity,
                                   .greet = [=](auto connection) -> std::shared_ptr<Owner> {
                                     return make(std::move(connection), onEvent, listening.receivesVideo);
                                   },
                                   .idle = listening.idle,
                                   .isBehind = listening.isBehind});
}

std::shared_ptr<QUICLink> QUICLink::connect(System::QUIC::Port& from, const std::string& host, uint16_t port,
                                            const std::optional<std::string>& hostKey, OnEvent onEvent) {
  std::shared_ptr<QUICLink> link;
  from.dial(
      host, port,
      [=](const std::string& certificate) { return !hostKey || KeyFingerprint::ofCertificate(certificate) == hostKey; },
      [&](auto connection) -> std::shared_ptr<Owner> { return link = make(std::move(connection), onEvent, true); });
  link->trust();
  return link;
}

std::shared_ptr<QUICLink> QUICLink::make(std::shared_ptr<System::QUIC::Connection> connection, OnEvent onEvent,
                                         bool receivesVideo) {
  std::shared_ptr<QUICLink> link(new QUICLink(std::move(connection), std::move(onEvent), receivesVideo));
  link->self_ = link;
  return link;
}

void QUICLink::sendControl(MessageKind kind, std::string_view payload) {
  connection_->send(PlimProtocol::framed(kind, payload), turnOf(kind, payload));
}

void QUICLink::sendVideo(const PlimProtocol::VideoFrame& frame) {
  const std::string bytes = frame.encoded();
  Base::Monitor::Hold hold(monitor_);  // frames leave in the order of their ids
  const uint32_t id = sending_.nextFrameID++;
  if (frame.isKeyframe) {
    sending_.keyframe = id;
    sending_.owesKeyframe = true;
    sending_.isBroken = false;
  }
  std::vector<std::string> datagrams;
  for (const Fragment& each : Fragment::split(bytes, id, frame.isKeyframe, sending_.maxPayload)) {
    sending_.queuedBytes += static_cast<int64_t>(datagrams.emplace_back(each.encoded()).size());
  }
  connection_->sendDatagrams(std::move(datagrams), id);
}

int64_t QUICLink::backlogBytes() const {
  Base::Monitor::Hold hold(monitor_);
  return sending_.queuedBytes;
}

bool QUICLink::owesKeyframe() const {
  Base::Monitor::Hold hold(monitor_);
  return sending_.owesKeyframe;
}

double QUICLink::silence() const { return Base::monotonicClock().now() - connection_->heardAt(); }

bool QUICLink::hasShownPicture() const {
  Base::Monitor::Hold hold(monitor_);
  return sending_.hasShown;
}

void QUICLink::ready(const System::QUIC::Peer& peer) {
  constexpr double far = 0.04;
  isFar_ = peer.roundTrip > far;
  if (peer.certificate) peerKey_ = KeyFingerprint::ofCertificate(*peer.certificate);
  Base::Monitor::Hold hold(monitor_);
  sending_.maxPayload = fragmentPayload(peer.datagramSize);
}

void QUICLink::received(std::string_view bytes) {
  if (reason_) return;
  if (!std::exchange(opened_, true)) tell(LinkEvent::Opened{peerKey_});
  reader_.append(bytes);
  try {
    while (std::optional<MessageReader::Message> message = reader_.next()) {
      const std::shared_ptr<void> hold = room_->keep(PlimProtocol::Header::size + message->payload.size());
      tell(LinkEvent::Control{message->kind, std::move(message->payload), hold});
    }
  } catch (const MessageReader::Oversize& problem) {
    return end(problem.what());
  }
  room_->began(reader_.buffer().size());
}

void QUICLink::finished() { end("control stream ended"); }

void QUICLink::datagram(std::string_view bytes) {
  if (!opened_ || !receivesVideo_ || reason_) return;
  std::optional<Fragment> fragment = Fragment::decode(bytes);
  if (!fragment) return;
  const uint32_t id = fragment->frameID;
  const std::optional<PlimProtocol::Reassembler::Frame> whole = reassembler_.add(std::move(*fragment));
  if (!whole) return;
  const FrameSequence::Verdict verdict = sequence_.accept(id, whole->isKeyframe);
  if (verdict == FrameSequence::Verdict::skipAskingKeyframe) tell(LinkEvent::VideoLoss{});
  if (verdict != FrameSequence::Verdict::deliver) return;
  if (auto frame = PlimProtocol::VideoFrame::decode(whole->bytes)) tell(LinkEvent::Video{std::move(*frame)});
}

void QUICLink::datagramGone(size_t bytes) {
  Base::Monitor::Hold hold(monitor_);
  sending_.queuedBytes -= static_cast<int64_t>(bytes);
}

void QUICLink::groupEnded(uint32_t frame, bool arrived) {
  {
    Base::Monitor::Hold hold(monitor_);
    if (frame == sending_.keyframe && std::exchange(sending_.owesKeyframe, false)) sending_.hasShown |= arrived;
    const bool isOld = static_cast<int32_t>(frame - sending_.keyframe) < 0;
    if (arrived || isOld || std::exchange(sending_.isBroken, true)) return;
  }
  tell(LinkEvent::VideoLoss{});
}

void QUICLink::end(std::string reason) {
  if (!reason_) reason_ = std::move(reason);
  connection_->close();
}

void QUICLink::ended(const std::string& why) { tell(LinkEvent::Closed{reason_.value_or(why)}); }

}  // namespace PlimLink
