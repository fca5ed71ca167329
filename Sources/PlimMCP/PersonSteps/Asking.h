#pragma once

#include <optional>
#include <string>
#include <vector>

#include "PlimCore/Shared/SignInPlace.h"
#include "PlimFill/SignIn/VaultCandidate.h"
#include "PlimMCP/Approval/PersonDesk.h"
#include "PlimMCP/Runner/CoreRunner.h"

/// What the questions of these tools have in common. What fails throws ToolFailure.
namespace PlimMCP::Asking {

/// Who asks, as cards begin.
PlimWords::Phrase who(const CoreRunner& runner);
/// By which a repeated call finds its card. Callers with another credential have cards of their own, and so has each
/// application or tab in which something is done with the answer: another sign-in may wait there.
std::string key(const CoreRunner& runner, const Caller& caller, const std::string& app, const std::string& question);

/// What the agent is told when the person does not go along.
struct Refusals {
  std::string asked, unanswered, declined;

  /// For hand_over.
  static Refusals handOver(const PlimCore::ToolPolicy& policy);
};
/// The pressed button. The first one of a card declines.
int64_t pressed(const Picked& picked, const Refusals& refusals);
/// For a button that the card does not have.
[[noreturn]] void declined(const Refusals& refusals);
/// How long a card stays open, in whole seconds.
int64_t cardSeconds(const PlimCore::ToolPolicy& policy);

/// Where the action enters something, when the agent may do that there. `hint` is for one that has to show the field
/// first.
PlimCore::SignInPlace placeOf(CoreRunner& runner, const Caller& caller, const PlimCore::Action& entering,
                              const std::string& app, const char* hint);
/// Where a text typed into the application would land; its id when nobody can tell.
std::string placeText(CoreRunner& runner, const std::string& app);
std::vector<PlimCore::KeptSecret> items(const CoreRunner& runner);
/// The logins that the caller may use there, the best first.
std::vector<PlimFill::VaultCandidate> logins(const CoreRunner& runner, const Caller& caller,
                                             const PlimCore::SignInPlace& at,
                                             const std::vector<PlimCore::KeptSecret>& items);

}  // namespace PlimMCP::Asking
