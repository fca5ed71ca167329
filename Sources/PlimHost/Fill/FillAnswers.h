#pragma once

#include <functional>
#include <optional>
#include <string>

#include "PlimFill/Fill/FillDesk.h"

namespace PlimCore {
class VaultGate;
}

namespace plim_host {

/// What the programs that fill forms get, once the owner has agreed where that is needed. Any thread.
class FillAnswers {
 public:
  /// References outlive the object.
  struct Services {
    const PlimFill::FillDesk& desk;
    PlimCore::VaultGate& gate;
    std::function<std::optional<std::string>(const PlimFill::FillAsk&)> refusal;  ///< of the owner, who is waited for
    std::function<void()> kept;                                                   ///< there is a new passkey
    std::function<void(const std::string& line)> log;
  };
  explicit FillAnswers(Services services) : services_(std::move(services)) {}

  PlimFill::FillReply answer(const PlimFill::FillAsk& ask) const;

 private:
  const Services services_;
};

}  // namespace plim_host
