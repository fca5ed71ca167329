#pragma once

#include <cstdint>
#include <string>

#include "Base/JSON/JSON.h"
#include "PlimProtocol/Reach/Rendezvous.h"
#include "PlimVault/Book/VaultSealer.h"
#include "PlimWords/Phrase.h"
#include "System/HTTPS/Client.h"

namespace PlimCore {
struct VaultPolicy;
}

namespace PlimVault {

/// How devices speak to the service that keeps shared vaults, mailboxes and accounts: JSON over HTTPS. A call waits for
/// the answer, ten seconds at most, and throws System::HTTPS::Error when none came; any thread may make it.
class ServiceCalls {
 public:
  ServiceCalls(const PlimCore::VaultPolicy& policy, const System::HTTPS::Caller& web) : policy_(policy), web_(web) {}

  PlimProtocol::Rendezvous addresses() const;
  System::HTTPS::Response get(const std::string& url) const;
  System::HTTPS::Response post(const std::string& url, const Base::JSON& body) const;
  /// The service learns from the signature which device asks.
  System::HTTPS::Response post(const std::string& url, const Base::JSON& record, const VaultSealer& by) const;

  /// The service's name in texts.
  const std::string& name() const;
  /// The beginning of a refusing answer, and what else may be the reason.
  static PlimWords::Phrase::Value words(const System::HTTPS::Response& answer);
  /// The time in a signed record: whole seconds since 1970.
  static int64_t now();

 private:
  const PlimCore::VaultPolicy& policy_;
  const System::HTTPS::Caller& web_;
};

}  // namespace PlimVault
