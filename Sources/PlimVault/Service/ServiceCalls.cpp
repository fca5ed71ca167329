#include "PlimVault/Service/ServiceCalls.h"

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Base/Time/Date.h"
#include "PlimCore/Settings/Policy.h"

namespace PlimVault {
namespace {

constexpr size_t wordsShown = 200;  // bytes

}  // namespace

System::HTTPS::Request ServiceCalls::request(Place place) const {
  std::string url = policy_.serviceURL + "/v1";
  for (const std::string_view each : place) url += "/" + Base::percentEncoded(each);
  return {.url = url, .seconds = policy_.vaultServerTimeout};
}

System::HTTPS::Response ServiceCalls::get(Place place) const { return web_.send(request(place)); }

System::HTTPS::Response ServiceCalls::post(Place place, const Base::JSON& body) const {
  System::HTTPS::Request asked = request(place);
  asked.method = "POST";
  asked.headers = {{"content-type", "application/json"}};
  asked.body = body.encoded();
  return web_.send(asked);
}

System::HTTPS::Response ServiceCalls::post(Place place, const Base::JSON& record, const VaultSealer& by) const {
  const std::string bytes = record.encoded();
  return post(place, {{"record", Base::base64(bytes)},
                      {"key", Base::base64(by.me().signing.bytes)},
                      {"signature", Base::base64(by.sign(bytes))}});
}

const std::string& ServiceCalls::name() const { return policy_.serviceDomain; }

std::string ServiceCalls::words(const System::HTTPS::Response& answer) {
  return Base::repaired(answer.body.substr(0, wordsShown));
}

int64_t ServiceCalls::now() { return static_cast<int64_t>(Base::Date::now().since1970); }

}  // namespace PlimVault
