#include "PlimProtocol/Reach/Punch.h"

#include <fmt/format.h>

#include "PlimProtocol/Reach/PathPacket.h"
#include "PlimProtocol/Reach/SignedRecord.h"

namespace PlimProtocol {

std::optional<std::string> PunchRequest::unusable() const {
  constexpr size_t expected = PathPacket::tokenSize;
  if (token.bytes.size() == expected) return std::nullopt;
  return fmt::format("the path token is {} bytes, not {}", token.bytes.size(), expected);
}

std::string PunchRequest::carrier() const {
  if (!alsoSeen) return "one STUN answer";
  if (alsoSeen->address != seen.address) return "an address per peer";
  return alsoSeen->port == seen.port ? "one port for every peer" : "a port per peer";
}

BASE_FIELDS(PunchRequest) {
  field("seen", it.seen);
  field("alsoSeen", it.alsoSeen);
  field("token", it.token);
  field("at", it.at);
}

BASE_FIELDS(PunchAnswer) {
  field("endpoints", it.endpoints);
  field("relay", it.relay);
  field("refused", it.refused);
}

BASE_FIELDS(DoorMessage::Ask) {
  field("id", it.id);
  field("request", it.request);
}

BASE_FIELDS(DoorMessage) {
  field("challenge", it.challenge);
  field("open", it.open);
  field("punch", it.punch);
  field("review", it.review);
}

BASE_FIELDS(DoorReply::Proof) {
  field("key", it.key);
  field("signature", it.signature);
}

BASE_FIELDS(DoorReply::Answer) {
  field("id", it.id);
  field("body", it.body);
}

BASE_FIELDS(DoorReply) {
  field("proof", it.proof);
  field("answer", it.answer);
}

BASE_FIELDS(SignedRecord) {
  field("record", it.record);
  field("key", it.key);
  field("signature", it.signature);
}

}  // namespace PlimProtocol
