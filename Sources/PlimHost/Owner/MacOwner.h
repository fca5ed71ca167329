#pragma once

#include <functional>
#include <optional>
#include <string>

#include "Base/Threads/Task.h"
#include "PlimHost/Owner/OwnerTurns.h"
#include "PlimHost/Owner/OwnerWindows.h"
#include "PlimHost/Person/OwnLanguage.h"
#include "PlimProtocol/Messages/Options.h"
#include "System/Owner/OwnerCheck.h"

namespace plim_host {

/// Has the owner of this machine confirm in person what only they may do. Any thread may call.
class MacOwner {
 public:
  /// References outlive the object. All that ask on one desktop share the turns.
  MacOwner(const System::OwnerCheck& check, OwnerWindows& windows, OwnerTurns& turns)
      : check_(check), windows_(windows), turns_(turns) {}

  /// Waits for the owner, who reads the reason once earlier questions are answered. Nothing when they confirmed, else
  /// the text to show or print. A stop of the running call takes the question back.
  std::optional<std::string> confirm(const std::string& reason) const;
  /// Makes a choice, after a check when it is the owner's alone; `otherwise` is called when that fails, and the owner
  /// has been told. Returns at once; the end of this takes back what still asks.
  void ask(
      const PlimProtocol::HostOption::Choice& choice, std::function<void()> then,
      std::function<void()> otherwise = [] {});
  /// The same for something else: `failure` stands above the reason why it did not come to it. A stop of `asking` takes
  /// the question back.
  void ask(const std::string& reason, const std::string& failure, std::function<void()> then,
           std::function<void()> otherwise, std::stop_source asking = {});

 private:
  System::OwnerCheck::Outcome check(const std::string& reason) const;
  void openKeys(const std::string& password, OwnerQuestion question) const;
  std::optional<std::string> typed(const OwnerQuestion& question) const;

  const System::OwnerCheck& check_;
  OwnerWindows& windows_;
  OwnerTurns& turns_;
  const PlimWords::Lang lang_ = ownLanguage();
  Base::Tasks asking_{"plim.owner"};
};

}  // namespace plim_host
