#pragma once

#include <functional>
#include <optional>
#include <string>

#include "PlimFill/Fill/FillDesk.h"

namespace PlimCore {
class SeenSecrets;
class VaultGate;
}  // namespace PlimCore

namespace plim_host {

/// What the programs that fill forms get, once the owner has agreed where that is needed. Any thread.
class FillAnswers {
 public:
  /// References outlive the object.
  struct Services {
    const PlimFill::FillDesk& desk;
    PlimCore::VaultGate& gate;
    PlimCore::SeenSecrets& seen;
    std::function<bool()> isAgentAtWork;  ///< on this screen
    /// Of the owner, who is waited for, and told when an agent may have asked.
    std::function<std::optional<std::string>(const PlimFill::FillAsk&, bool mayBeAgents)> refusal;
    std::function<void()> kept;  ///< there is a new passkey
    std::function<void(const std::string& line)> log;
  };
  explicit FillAnswers(Services services) : services_(std::move(services)) {}

  /// `inPage` when the answer goes to a page, where an agent may ask and read.
  PlimFill::FillReply answer(const PlimFill::FillAsk& ask, bool inPage) const;

 private:
  /// Agents read no account in the list, and while one may be looking nothing that is kept from them stands there.
  void cover(PlimFill::FillList& list, bool mayBeAgents) const;

  const Services services_;
};

}  // namespace plim_host
