#include "PlimProtocol/Messages/Pairing.h"

#include "PlimProtocol/Messages/JSONWire.h"

namespace PlimProtocol {

std::string PairingInvite::text() const { return std::string(scheme) + JSONWire::encode(*this); }

std::optional<PairingInvite> PairingInvite::read(std::string_view text) {
  if (!text.starts_with(scheme)) return std::nullopt;
  return JSONWire::decode<PairingInvite>(text.substr(scheme.size()));
}

BASE_FIELDS(PairingInvite) {
  field("v", it.v);
  field("name", it.name);
  field("host", it.host);
  field("code", it.code);
  field("addresses", it.addresses);
  field("port", it.port);
  field("until", it.until);
}

BASE_FIELDS(PairRequest) {
  field("code", it.code);
  field("name", it.name);
}

BASE_FIELDS(PairResult) { field("outcome", it.outcome); }

BASE_FIELDS(HostAddresses) { field("addresses", it.addresses); }

}  // namespace PlimProtocol
