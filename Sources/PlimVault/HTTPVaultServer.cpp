#include "PlimVault/HTTPVaultServer.h"

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "PlimCore/Settings/Policy.h"

namespace PlimVault {
namespace {

constexpr size_t wordsShown = 200;  // bytes of a refusing answer

}  // namespace

bool HTTPVaultServer::putJoin(std::string_view ask, const std::string& id) const {
  const Base::JSON body = {{"ask", Base::base64(ask)}};
  return run({.method = "POST",
              .url = joinURL(id),
              .headers = {{"content-type", "application/json"}},
              .body = body.encoded()})
             .status == 204;
}

std::optional<PlimCore::JoinBox> HTTPVaultServer::readJoin(const std::string& id) const {
  const System::HTTPS::Response answer = run({.url = joinURL(id)});
  if (answer.status == 404) return std::nullopt;
  if (answer.status != 200) {
    throw VaultServerError(PlimWords::phrase("%@ 금고가 거절했어요 (%@): %@", policy_.serviceDomain, answer.status,
                                             Base::repaired(answer.body.substr(0, wordsShown))));
  }
  return Base::fromJSON<PlimCore::JoinBox>(Base::JSON::parse(answer.body));
}

System::HTTPS::Response HTTPVaultServer::run(System::HTTPS::Request request) const {
  request.seconds = policy_.vaultServerTimeout;
  try {
    return web_.send(request);
  } catch (const System::HTTPS::Error& error) {
    throw VaultServerError(PlimWords::phrase("%@ 금고에 닿지 못했어요: %@", policy_.serviceDomain, error.what()));
  }
}

std::string HTTPVaultServer::joinURL(const std::string& id) const { return policy_.serviceURL + "/v1/joins/" + id; }

}  // namespace PlimVault
