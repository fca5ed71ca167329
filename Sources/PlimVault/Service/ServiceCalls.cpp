#include "PlimVault/Service/ServiceCalls.h"

#include "Base/Text/Text.h"
#include "Base/Time/Date.h"
#include "PlimCore/Settings/VaultPolicy.h"
#include "PlimProtocol/Reach/SignedRecord.h"

namespace PlimVault {
namespace {

constexpr size_t wordsShown = 200;  // bytes

}  // namespace

PlimProtocol::Rendezvous ServiceCalls::addresses() const { return PlimProtocol::Rendezvous(policy_.serviceURL); }

System::HTTPS::Response ServiceCalls::get(const std::string& url) const {
  return web_.send({.url = url, .seconds = policy_.vaultServerTimeout});
}

System::HTTPS::Response ServiceCalls::post(const std::string& url, const Base::JSON& body) const {
  return web_.send({.method = "POST",
                    .url = url,
                    .headers = {{"content-type", "application/json"}},
                    .body = body.encoded(),
                    .seconds = policy_.vaultServerTimeout});
}

System::HTTPS::Response ServiceCalls::post(const std::string& url, const Base::JSON& record,
                                           const VaultSealer& by) const {
  const std::string bytes = record.encoded();
  return post(url, Base::toJSON(PlimProtocol::SignedRecord{{bytes}, by.me().signing, {by.sign(bytes)}}));
}

const std::string& ServiceCalls::name() const { return policy_.serviceDomain; }

PlimWords::Phrase::Value ServiceCalls::words(const System::HTTPS::Response& answer) {
  const std::string its = Base::repaired(answer.body.substr(0, wordsShown));
  if (!answer.mayBlameClock()) return its;
  if (its.empty()) return PlimWords::phrase("이 Mac의 시계가 틀렸을 수 있어요");
  return PlimWords::phrase("이 Mac의 시계가 틀렸을 수 있어요. 서버의 답: %@", its);
}

int64_t ServiceCalls::now() { return static_cast<int64_t>(Base::Date::now().since1970); }

}  // namespace PlimVault
