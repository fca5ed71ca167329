#include "PlimCore/Settings/Services.h"

#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "PlimCore/Settings/Policy.h"

namespace PlimCore {
namespace {

constexpr const char* nowhere = "services.json.example";  // nobody is ever called there

struct HostAndPort {
  std::string host;
  uint16_t port = 0;
};

std::optional<HostAndPort> hostAndPort(const std::string& text) {
  const std::optional<Base::URL> url = Base::URL::parse("host://" + text);
  const bool isIt = url && url->host && !url->host->empty() && url->port && *url->port > 0 && url->path.empty() &&
                    !url->query && !url->fragment && !url->user;
  return isIt ? std::optional(HostAndPort{*url->host, static_cast<uint16_t>(*url->port)}) : std::nullopt;
}

/// Encrypted, or on this machine alone.
bool isAddress(const std::string& text) {
  const std::optional<Base::URL> url = Base::URL::parse(text);
  if (!url || !url->host || url->host->empty()) return false;
  if (url->scheme == "https" || url->scheme == "wss") return true;
  const bool isHere = *url->host == "localhost" || *url->host == "127.0.0.1" || *url->host == "::1";
  return isHere && (url->scheme == "http" || url->scheme == "ws");
}

std::string withoutSlash(std::string text) {
  while (text.ends_with('/')) text.pop_back();
  return text;
}

}  // namespace

BASE_FIELDS(Services) {
  field("service", it.service);
  field("relay", it.relay);
  field("breaches", it.breaches);
  field("twoFactor", it.twoFactor);
  field("noise", it.noise);
  field("updates", it.updates);
  field("monitor", it.monitor);
  field("traces", it.traces);
  field("certificates", it.certificates);
  field("stun", it.stun);
  field("welcome", it.welcome);
  field("authorities", it.authorities);
  field("redirects", it.redirects, Base::mayBeMissing);
}

Policy Services::over(const Policy& settings, const std::function<void(const std::string&)>& log) const {
  Policy policy = settings;
  auto refused = [&](const std::string& name, const std::string& form) {
    log("services.json: \"" + name + "\" is not " + form + "; that service is not set up");
  };
  auto put = [&](const std::string& name, const std::optional<std::string>& given, std::string& address,
                 const std::string& end = {}) {
    if (!given) return;
    const bool isGood = isAddress(*given) && given->ends_with(end);
    if (!isGood) refused(name, end.empty() ? "an https address" : "an https address that ends in " + end);
    address = isGood ? *given : std::string("https://") + nowhere;
  };
  auto putHost = [&](const std::string& name, const std::optional<std::string>& given, std::string& host,
                     uint16_t& port) {
    if (!given) return;
    const std::optional<HostAndPort> read = hostAndPort(*given);
    if (!read) refused(name, "a host and its port, host:port");
    host = read ? read->host : nowhere;
    if (read) port = read->port;
  };
  put("service", service, policy.serviceURL);
  if (service) {
    policy.serviceURL = withoutSlash(policy.serviceURL);
    policy.serviceDomain = Base::URL::parse(policy.serviceURL)->host.value();
  }
  putHost("relay", relay, policy.mcpRelayHost, policy.mcpRelayPort);
  put("breaches", breaches, policy.breachRangeURL, "/range/");
  put("twoFactor", twoFactor, policy.twoFactorURL);
  put("noise", noise, policy.noiseListURL);
  put("updates", updates, policy.macReleases);
  put("monitor", monitor, policy.pulseURL);
  if (monitor) {
    policy.pulseURL = withoutSlash(policy.pulseURL);
    policy.approvalObservationURL = policy.pulseURL + "/observations";
  }
  put("traces", traces, policy.tracerURL);
  put("certificates", certificates, policy.acmeDirectory);
  put("welcome", welcome, policy.welcomePage);
  putHost("stun", stun, policy.stunHost, policy.stunPort);
  policy.mcpSignInRedirects.insert(redirects.begin(), redirects.end());
  return policy;
}

Policy Services::none(const Policy& settings) {
  const std::string address = std::string("https://") + nowhere, host = std::string(nowhere) + ":1";
  const Services services{
      address, host, address + "/range/", address, address, address, address, address, address, host, address, {}};
  return services.over(settings, [](const std::string&) {});
}

}  // namespace PlimCore
