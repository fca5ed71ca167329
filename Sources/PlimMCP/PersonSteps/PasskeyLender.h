#pragma once

#include <optional>
#include <string>
#include <vector>

#include "PlimCore/Shared/SignInPlace.h"
#include "PlimFill/SignIn/KeptPasskey.h"
#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimMCP {

/// Lends passkeys of the vault to tabs of the agent browser, each for one sign-in.
class PasskeyLender {
 public:
  struct Loan {
    std::string name;  ///< of the vault item
    Base::Data credential;
    std::string app;  ///< the tab
    PlimCore::SignInPlace at;
    PlimCore::AgentDoor door;
    std::optional<std::string> client;
  };

  virtual ~PasskeyLender() = default;
  /// Throws when it did not go into the tab.
  virtual void lend(const Loan& loan) = 0;
};

/// Those that the caller may have lent there, by name.
std::vector<PlimFill::KeptPasskey> lendablePasskeys(const CoreRunner& runner, const Caller& caller,
                                                    const PlimCore::SignInPlace& at, const std::string& app,
                                                    const std::vector<PlimCore::KeptSecret>& items);

/// Lends one and tells the agent how to go on.
ToolResult lendPasskey(const CoreRunner& runner, const Caller& caller, const PlimFill::KeptPasskey& passkey,
                       const PlimCore::SignInPlace& at, const std::string& app);

}  // namespace PlimMCP
