#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace PlimCore {
struct Policy;
}
namespace PlimVault {
class E2EStore;
}
namespace System {
class Keychain;
namespace HTTPS {
class Caller;
}
}  // namespace System

namespace plim_host {

/// What this machine's part in the shared vault is made of. The settings and the caller outlive the store.
struct E2EVault {
  const PlimCore::Policy& policy;
  const System::HTTPS::Caller& web;
  std::shared_ptr<const System::Keychain> keychain;
  std::optional<std::string> computer;                               ///< its name for the other devices
  std::function<void(const std::vector<std::string>&)> joined = {};  ///< told the names of new members; returns at once

  std::shared_ptr<PlimVault::E2EStore> store() const;
};

}  // namespace plim_host
