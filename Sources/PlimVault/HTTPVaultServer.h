#pragma once

#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "PlimCore/Vault/JoinBox.h"
#include "PlimWords/Phrase.h"
#include "System/HTTPS/Client.h"

namespace PlimCore {
struct Policy;
}

namespace PlimVault {

/// The vault server did not do what it was asked; `what()` is the Korean text.
struct VaultServerError : std::runtime_error {
  explicit VaultServerError(PlimWords::Phrase why)
      : std::runtime_error(PlimWords::say(why, PlimWords::Lang::ko)), why(std::move(why)) {}
  PlimWords::Phrase why;
};

/// The client of the vault server. A call waits for the answer, ten seconds at most; any thread may make it.
class HTTPVaultServer {
 public:
  HTTPVaultServer(const PlimCore::Policy& policy, const System::HTTPS::Caller& web) : policy_(policy), web_(web) {}

  /// Puts the first letter into the mailbox of that name; false when the server does not take it. Throws
  /// VaultServerError when no answer came.
  bool putJoin(std::string_view ask, const std::string& id) const;
  /// Missing when there is no such mailbox. Throws VaultServerError, or Base::JSONError for an answer that is none.
  std::optional<PlimCore::JoinBox> readJoin(const std::string& id) const;

 private:
  System::HTTPS::Response run(System::HTTPS::Request request) const;
  std::string joinURL(const std::string& id) const;

  const PlimCore::Policy& policy_;
  const System::HTTPS::Caller& web_;
};

}  // namespace PlimVault
