#include "PlimProtocol/Reach/Rendezvous.h"

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"

namespace PlimProtocol {

Rendezvous::Rendezvous(std::string_view base) : base_(base) {
  while (base_.ends_with('/')) base_.pop_back();
}

std::string Rendezvous::of(const std::vector<std::string_view>& parts) const {
  std::string url = base_ + "/v1";
  // A "/" within a part separates further parts; the rest is what a path may hold as it is.
  for (std::string_view each : parts) url += "/" + Base::percentEncoded(each, "/!$&'()*+,;=:@");
  return url;
}

std::string Rendezvous::doorURL(const std::string& host) const {
  const std::string url = of({"hosts", host, "door"}), scheme = "http";
  return url.starts_with(scheme) ? "ws" + url.substr(scheme.size()) : url;
}

std::string Rendezvous::vaultURL(const std::string& vault, const std::string& operation) const {
  return of({"vaults", vault, operation});
}

std::string Rendezvous::joinURL(const std::string& id, bool answer) const {
  return answer ? of({"joins", id, "answer"}) : of({"joins", id});
}

std::string Rendezvous::accountURL(const std::optional<std::string>& account, const std::string& operation) const {
  return account ? of({"accounts", *account, operation}) : of({"accounts", operation});
}

std::optional<TURNCredentials::Server> TURNCredentials::server() const {
  constexpr std::string_view scheme = "turn:";
  for (std::string_view url : urls) {
    if (!url.starts_with(scheme)) continue;
    const std::vector<std::string_view> beforeQuery = Base::split(url.substr(scheme.size()), '?');
    if (beforeQuery.empty()) continue;
    const std::vector<std::string_view> parts = Base::split(beforeQuery[0], ':');
    if (parts.size() == 1) return Server{std::string(parts[0]), 3478};
    const std::optional<int64_t> port = parts.size() == 2 ? Base::wholeNumber(parts[1]) : std::nullopt;
    if (port && *port >= 0 && *port <= UINT16_MAX) return Server{std::string(parts[0]), static_cast<uint16_t>(*port)};
  }
  return std::nullopt;
}

BASE_FIELDS(HostWhereabouts) {
  field("addresses", it.addresses);
  field("port", it.port);
  field("at", it.at);
}

BASE_FIELDS(TURNRequest) {
  field("at", it.at);
  field("ttl", it.ttl);
}

BASE_FIELDS(TURNCredentials) {
  field("urls", it.urls);
  field("username", it.username);
  field("credential", it.credential);
  field("ttl", it.ttl);
}

}  // namespace PlimProtocol
