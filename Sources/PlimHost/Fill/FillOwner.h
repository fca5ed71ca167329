#pragma once

#include <optional>
#include <string>

#include "Base/Time/Clock.h"
#include "PlimFill/Fill/FillMessages.h"
#include "PlimHost/Owner/MacOwner.h"
#include "PlimWords/Phrase.h"

namespace PlimCore {
struct Policy;
}
namespace PlimMCP {
class PhoneConfirmer;
}

namespace plim_host {

/// Has the owner agree before a program that fills forms gets something out of the vault or changes it.
class FillOwner {
 public:
  struct Services {
    const MacOwner& owner;
    PlimMCP::PhoneConfirmer& phone;
    const PlimCore::Policy& policy;
    const Base::Clock& clock;
    PlimWords::Lang language = PlimWords::Lang::ko;
  };
  explicit FillOwner(Services services) : services_(services) {}

  /// Waits for the owner: at this machine, and for a passkey after some seconds also on their phone, where the first
  /// answer counts. They read that an agent may have asked, where that is so. Nothing when they agreed, else the text
  /// to show. Any thread.
  std::optional<std::string> refusal(const PlimFill::FillAsk& ask, bool mayBeAgents) const;

 private:
  const Services services_;
};

}  // namespace plim_host
