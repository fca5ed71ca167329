#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

#include "Base/JSON/JSON.h"
#include "PlimVault/Book/VaultSealer.h"
#include "System/HTTPS/Client.h"

namespace PlimCore {
struct Policy;
}

namespace PlimVault {

/// How devices speak to the service that keeps shared vaults, mailboxes and accounts: JSON over HTTPS. A call waits for
/// the answer, ten seconds at most, and throws System::HTTPS::Error when none came; any thread may make it.
class ServiceCalls {
 public:
  /// What a path is made of behind "v1"; an id is one piece whatever is in it.
  using Place = std::initializer_list<std::string_view>;

  ServiceCalls(const PlimCore::Policy& policy, const System::HTTPS::Caller& web) : policy_(policy), web_(web) {}

  System::HTTPS::Response get(Place place) const;
  System::HTTPS::Response post(Place place, const Base::JSON& body) const;
  /// The service learns from the signature which device asks.
  System::HTTPS::Response post(Place place, const Base::JSON& record, const VaultSealer& by) const;

  /// The service's name in texts.
  const std::string& name() const;
  /// The beginning of a refusing answer.
  static std::string words(const System::HTTPS::Response& answer);
  /// The time in a signed record: whole seconds since 1970.
  static int64_t now();

 private:
  System::HTTPS::Request request(Place place) const;

  const PlimCore::Policy& policy_;
  const System::HTTPS::Caller& web_;
};

}  // namespace PlimVault
