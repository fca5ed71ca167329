#pragma once

#include <functional>

#include "PlimVault/Book/VaultServer.h"
#include "PlimVault/Service/ServiceCalls.h"
#include "PlimWords/Phrase.h"

namespace PlimVault {

/// The vault server did not do what it was asked.
struct VaultServerError : PlimWords::SpokenError {
  using SpokenError::SpokenError;
};

/// The client of the vault server (docs/shared-vault.md). Besides VaultServerError it throws Base::JSONError for an
/// answer that is none.
class HTTPVaultServer : public VaultServer {
 public:
  HTTPVaultServer(const PlimCore::VaultPolicy& policy, const System::HTTPS::Caller& web) : service_(policy, web) {}

  std::optional<VaultState> read(const std::string& vault, const VaultSealer& by) override;
  VaultWrite write(const VaultState& state, int64_t expected, const std::string& vault, const VaultSealer& by) override;
  std::vector<VaultMembers> lists(const std::string& vault, const VaultSealer& by) override;
  bool putJoin(std::string_view ask, const std::string& id) override;
  std::optional<JoinBox> readJoin(const std::string& id) override;
  bool answerJoin(std::string_view answer, const std::string& id) override;

 private:
  using Call = std::function<System::HTTPS::Response()>;

  System::HTTPS::Response reached(const Call& call) const;
  System::HTTPS::Response vaultCall(const std::string& vault, const std::string& op, Base::JSON::Object record,
                                    const VaultSealer& by) const;
  VaultServerError refused(const System::HTTPS::Response& answer) const;

  const ServiceCalls service_;
};

}  // namespace PlimVault
