#include "PlimHost/Person/PeerHost.h"

#include <algorithm>

#include "Base/Text/ASCII.h"
#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimMCP/Approval/PhoneConfirmer.h"
#include "System/Crypto/Digest.h"
#include "System/Crypto/Seal.h"
#include "System/HTTPS/Client.h"

namespace plim_host {

using PlimWords::phrase;

PlimMCP::PeerLink PeerHost::link(const std::optional<std::string>& computer) {
  return {.selfName = selfName(computer),
          .client = [this](const PlimMCP::Peer& peer) { return client(peer); },
          .shown =
              [this](const std::string& number, const PlimMCP::Peer& peer) {
                return std::make_shared<Base::Task>("plim.peer-card", [this, card = numberCard(number, peer)] {
                  desk_.ask(card, policy_.pairCardLife);
                });
              }};
}

PlimMCP::PairClient PeerHost::client(const PlimMCP::Peer& peer) const {
  const std::optional<Base::URL> door = Base::URL::parse(peer.door);
  return {.hostKey = hostKey_.publicKey(),
          .door = door ? door->host.value_or("") : "",
          .sha256 = [](const std::string& bytes) { return System::sha256(bytes); },
          .sign = [this](const std::string& message) -> std::optional<std::string> {
            try {
              return hostKey_.sign(message);
            } catch (const System::CryptoError&) {
              return std::nullopt;
            }
          },
          .send = [this, door = peer.door](const PlimMCP::HTTPRequest& request) { return send(request, door); }};
}

std::optional<PlimMCP::HTTPResponse> PeerHost::send(const PlimMCP::HTTPRequest& request,
                                                    const std::string& door) const {
  constexpr size_t longest = 64 * 1024;  // what it answers goes back to it, signed, and to who asks here
  if (!door.starts_with("https://")) return std::nullopt;
  try {
    System::HTTPS::Response answer = web_.send({.method = request.method,
                                                .url = door + request.path,
                                                .headers = {request.headers.begin(), request.headers.end()},
                                                .body = request.method == "GET" ? "" : request.body,
                                                .seconds = PlimMCP::PairClient::wait(request, policy_),
                                                .most = longest});
    return PlimMCP::HTTPResponse{
        .status = answer.status, .body = std::move(answer.body), .contentType = "application/json"};
  } catch (const System::HTTPS::Error&) {
    return std::nullopt;
  }
}

std::string PeerHost::selfName(const std::optional<std::string>& computer) {
  constexpr size_t longest = 25;
  std::string name;
  for (char32_t each : Base::codePoints(Base::lower(computer.value_or("mac")))) {
    const char letter = each < 128 ? static_cast<char>(each) : '-';
    name += Base::ASCII::isLower(letter) || Base::ASCII::isDigit(letter) ? letter : '-';
  }
  name.erase(name.begin(), std::ranges::find_if(name, Base::ASCII::isLower));
  name.resize(std::min(name.size(), longest));
  return PlimMCP::Pairs::isName(name) ? name : "mac";
}

PlimMCP::PhoneCard PeerHost::numberCard(const std::string& number, const PlimMCP::Peer& peer) {
  return {.text = phrase("이 컴퓨터가 %@에 에이전트 열쇠를 청해요. %@의 카드에서 이 번호를 골라 주세요: %@", peer.name,
                         peer.name, number),
          .buttons = {phrase("알겠어요")},
          .note = phrase("번호는 이 카드에만 떠요")};
}

}  // namespace plim_host
