#include "PlimLink/RendezvousPoster.h"

#include "Base/Text/Text.h"
#include "PlimLink/SignedRecord.h"

namespace PlimLink {

using PlimProtocol::JSONWire::encode;

RendezvousPoster::Refused::Refused(int status, const std::string& words)
    : std::runtime_error("refused (" + std::to_string(status) + "): " + words), status(status) {}

std::optional<RendezvousPoster> RendezvousPoster::make(const System::KeyAndCertificates& identity,
                                                       const std::string& service, const System::HTTPS::Caller& web) {
  try {
    return RendezvousPoster(System::P256Key::fromPKCS8(identity.key), service, web);
  } catch (const System::CryptoError&) {
    return std::nullopt;
  }
}

RendezvousPoster::RendezvousPoster(System::P256Key key, const std::string& service, const System::HTTPS::Caller& web)
    : key_(std::move(key)), host_(KeyFingerprint::ofKey(key_.publicKey())), service_(service), web_(&web) {}

void RendezvousPoster::post(const PlimProtocol::HostWhereabouts& whereabouts) const {
  send(encode(whereabouts), service_.hostURL(host_), "PUT", 204);
}

void RendezvousPoster::push(const PlimProtocol::PushRequest& request) const {
  send(encode(request), service_.pushURL(host_), "POST", 204);
}

PlimProtocol::TURNCredentials RendezvousPoster::turn(const PlimProtocol::TURNRequest& request) const {
  return ask<PlimProtocol::TURNCredentials>(encode(request), service_.turnURL(host_), "not TURN credentials");
}

PlimProtocol::DoorNameAnswer RendezvousPoster::doorName(const PlimProtocol::DoorNameRequest& request) const {
  return ask<PlimProtocol::DoorNameAnswer>(encode(request), service_.nameURL(host_), "not a name");
}

PlimProtocol::DoorReply::Proof RendezvousPoster::prove(const std::string& bytes) const {
  return {{publicKey()}, {sign(bytes)}};
}

template <class Answer>
Answer RendezvousPoster::ask(std::string record, const std::string& url, const char* otherwise) const {
  const std::string body = send(std::move(record), url, "POST", 200);
  std::optional<Answer> answer = PlimProtocol::JSONWire::decode<Answer>(body);
  if (!answer) throw Refused(200, otherwise);
  return *answer;
}

std::string RendezvousPoster::send(std::string record, const std::string& url, const std::string& method,
                                   int expected) const {
  System::HTTPS::Response response = web_->send({.method = method,
                                                 .url = url,
                                                 .headers = {{"content-type", "application/json"}},
                                                 .body = encode(signedBytes(std::move(record), key_))});
  if (response.status == expected) return std::move(response.body);
  std::string words(Base::trimmed(Base::repaired(response.body.substr(0, 200))));
  if (response.mayBlameClock()) words += std::string(words.empty() ? "" : "; ") + "this computer's clock may be wrong";
  throw Refused(response.status, words);
}

}  // namespace PlimLink
