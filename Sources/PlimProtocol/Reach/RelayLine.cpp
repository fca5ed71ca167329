#include "PlimProtocol/Reach/RelayLine.h"

#include <algorithm>

#include "Base/Text/ASCII.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"

namespace PlimProtocol {
namespace {

std::optional<RelayLine> greeting(std::string_view rest) {
  const std::vector<std::string_view> words = Base::split(rest, ' ');
  if (words.size() != 2 || words[0] != "1") return std::nullopt;
  const std::optional<std::string> nonce = Base::fromBase64(words[1]);
  return nonce ? std::optional(RelayLine{RelayLine::Greeting{*nonce}}) : std::nullopt;
}

bool isTicket(std::string_view text) { return text.size() == 32 && std::ranges::all_of(text, Base::ASCII::isHexDigit); }

}  // namespace

std::optional<RelayLine> RelayLine::read(std::string_view line) {
  line.remove_prefix(std::min(line.find_first_not_of(' '), line.size()));
  const size_t end = std::min(line.find(' '), line.size());
  const std::string_view word = line.substr(0, end);
  const std::string rest(line.substr(std::min(end + 1, line.size())));
  if (word == "plim-door") return greeting(rest);
  if (word == "ok" && !rest.empty()) return RelayLine{OK{rest}};
  if (word == "no") return RelayLine{No{rest}};
  if (word == "open" && isTicket(rest)) return RelayLine{Open{rest}};
  if (word == "ping") return RelayLine{Ping{}};
  if (word == "pong") return RelayLine{Pong{}};
  return std::nullopt;
}

std::string RelayLine::hello(std::string_view key, std::string_view signature) {
  return "hello " + Base::base64(key) + " " + Base::base64(signature) + "\n";
}

std::string RelayLine::take(std::string_view ticket) { return "take " + std::string(ticket) + "\n"; }

std::string MCPRelay::signedBytes(std::string_view nonce) { return "plim-relay" + std::string(nonce); }

std::string MCPRelay::doorName(std::string_view host, std::string_view domain) {
  return "m-" + std::string(host.substr(0, 32)) + "." + std::string(domain);
}

BASE_FIELDS(DoorNameRequest) {
  field("at", it.at);
  field("acme", it.acme);
}

BASE_FIELDS(DoorNameAnswer) { field("name", it.name); }

}  // namespace PlimProtocol
