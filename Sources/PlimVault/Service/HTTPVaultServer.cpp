#include "PlimVault/Service/HTTPVaultServer.h"

#include "Base/Text/Coding.h"

namespace PlimVault {
namespace {

struct Held {
  int64_t version = 0;
};
BASE_JSON(Held);
BASE_FIELDS(Held) { field("version", it.version); }

struct Lists {
  std::vector<VaultMembers> lists;
};
BASE_JSON(Lists);
BASE_FIELDS(Lists) { field("lists", it.lists); }

}  // namespace

using System::HTTPS::Response;

std::optional<VaultState> HTTPVaultServer::read(const std::string& vault, const VaultSealer& by) {
  const Response answer = vaultCall(vault, "read", {}, by);
  if (answer.status == 404) return std::nullopt;
  if (answer.status != 200) throw refused(answer);
  return Base::fromJSON<VaultState>(Base::JSON::parse(answer.body));
}

VaultWrite HTTPVaultServer::write(const VaultState& state, int64_t expected, const std::string& vault,
                                  const VaultSealer& by) {
  const Response answer = vaultCall(vault, "write", {{"expect", expected}, {"state", Base::toJSON(state)}}, by);
  if (answer.status != 200 && answer.status != 409) throw refused(answer);
  try {
    const auto held = Base::fromJSON<Held>(Base::JSON::parse(answer.body));
    return {answer.status == 200 ? VaultWrite::Kind::taken : VaultWrite::Kind::stale, held.version};
  } catch (const Base::JSONError&) {
    throw refused(answer);
  }
}

std::vector<VaultMembers> HTTPVaultServer::lists(const std::string& vault, const VaultSealer& by) {
  const Response answer = vaultCall(vault, "lists", {}, by);
  if (answer.status != 200) throw refused(answer);
  return Base::fromJSON<Lists>(Base::JSON::parse(answer.body)).lists;
}

bool HTTPVaultServer::putJoin(std::string_view ask, const std::string& id) {
  return reached([&] {
           return service_.post(service_.addresses().joinURL(id), {{"ask", Base::base64(ask)}});
         }).status == 204;
}

std::optional<JoinBox> HTTPVaultServer::readJoin(const std::string& id) {
  const Response answer = reached([&] { return service_.get(service_.addresses().joinURL(id)); });
  if (answer.status == 404) return std::nullopt;
  if (answer.status != 200) throw refused(answer);
  return Base::fromJSON<JoinBox>(Base::JSON::parse(answer.body));
}

bool HTTPVaultServer::answerJoin(std::string_view answer, const std::string& id) {
  return reached([&] {
           return service_.post(service_.addresses().joinURL(id, true), {{"answer", Base::base64(answer)}});
         }).status == 204;
}

Response HTTPVaultServer::vaultCall(const std::string& vault, const std::string& op, Base::JSON::Object record,
                                    const VaultSealer& by) const {
  record["vault"] = vault;
  record["op"] = op;
  record["at"] = ServiceCalls::now();
  return reached([&] { return service_.post(service_.addresses().vaultURL(vault, op), record, by); });
}

Response HTTPVaultServer::reached(const Call& call) const {
  try {
    return call();
  } catch (const System::HTTPS::Error& error) {
    throw VaultServerError(PlimWords::phrase("%@ 금고에 닿지 못했어요: %@", service_.name(), PlimWords::whyOf(error)));
  }
}

VaultServerError HTTPVaultServer::refused(const Response& answer) const {
  return VaultServerError(
      PlimWords::phrase("%@ 금고가 거절했어요 (%@): %@", service_.name(), answer.status, ServiceCalls::words(answer)));
}

}  // namespace PlimVault
