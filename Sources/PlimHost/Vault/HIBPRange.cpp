#include "PlimHost/Vault/HIBPRange.h"

#include "PlimCore/Settings/Policy.h"
#include "System/HTTPS/Client.h"

namespace plim_host {

LookupRefused::LookupRefused(const std::string& site, int status)
    : std::runtime_error(site + " answered " + std::to_string(status)) {}

System::HTTPS::Response lookUp(const std::string& site, System::HTTPS::Request request, const PlimCore::Policy& policy,
                               const System::HTTPS::Caller& web) {
  request.headers.emplace_back("User-Agent", "plim");
  request.seconds = policy.vaultBreachTimeout;
  System::HTTPS::Response answer = web.send(request);
  if (answer.status != 200) throw LookupRefused(site, answer.status);
  return answer;
}

std::map<std::string, int64_t> HIBPRange::suffixes(const std::string& prefix) {
  // With padding the length of the answer tells nobody which range it is.
  const System::HTTPS::Request request{.url = policy_.breachRangeURL + prefix, .headers = {{"Add-Padding", "true"}}};
  return PlimFill::BreachCheck::suffixes(lookUp("HIBP", request, policy_, web_).body);
}

}  // namespace plim_host
