#include "PlimMCP/PersonSteps/Asking.h"

#include <fmt/format.h>

#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimMCP/Acting/TrailNotes.h"
#include "PlimMCP/Runner/Observer.h"
#include "PlimMCP/Vault/KeyReach.h"

namespace PlimMCP::Asking {

PlimWords::Phrase who(const CoreRunner& runner) {
  return runner.door == PlimCore::AgentDoor::remote ? PlimWords::phrase("원격 에이전트가")
                                                    : PlimWords::phrase("에이전트가");
}

std::string key(const CoreRunner& runner, const Caller& caller, const std::string& app, const std::string& question) {
  return fmt::format("agent({}, {}) {} {}", Base::textOf(runner.door), caller.credential, app, question);
}

int64_t cardSeconds(const PlimCore::ToolPolicy& policy) { return static_cast<int64_t>(policy.agentConfirmTimeout); }

Refusals Refusals::handOver(const PlimCore::ToolPolicy& policy) {
  const int64_t seconds = cardSeconds(policy);
  return {fmt::format("the person has the card and has not answered yet; call hand_over again with the same arguments "
                      "in a little while (the card stays up {} s)",
                      seconds),
          fmt::format("the person did not answer in {} s; nothing went in", seconds), "the person declined"};
}

int64_t pressed(const Picked& picked, const Refusals& refusals) {
  if (std::holds_alternative<Picked::StillAsking>(picked.value)) throw ToolFailure("asked", refusals.asked);
  const std::optional<int64_t> button = picked.button();
  if (!button) throw ToolFailure("not_answered", refusals.unanswered);
  if (*button <= 0) declined(refusals);
  return *button;
}

void declined(const Refusals& refusals) { throw ToolFailure("not_approved", refusals.declined); }

PlimCore::SignInPlace placeOf(CoreRunner& runner, const PlimCore::Action& entering, const std::string& app,
                              const char* hint) {
  if (const auto at = runner.core.place(entering, app)) return *at;
  // A tab that is gone says so, and how to open it again.
  if (PlimCore::PlimBrowser::names(app) && runner.observer) runner.observer->outline({.app = app});
  if (TrailApps::lasts(app)) {
    throw ToolFailure("no_place", std::string(hint) +
                                      ". If a command started that application, nothing of the person's goes into it: "
                                      "quit it, and open it with open_app");
  }
  throw ToolFailure("no_place", app +
                                    " is not an installed application, so plim could not know it again and puts "
                                    "nothing of the person's in; ask them to fill it in themselves, then observe");
}

std::string placeText(CoreRunner& runner, const std::string& app) {
  const auto at = runner.core.place({PlimCore::Action::Type{""}}, app);
  return at ? at->text() : app;
}

std::vector<PlimCore::KeptSecret> items(const CoreRunner& runner) {
  try {
    return runner.vault->items();
  } catch (const std::exception& error) {
    throw ToolFailure("failed", std::string("the vault could not be read: ") + error.what());
  }
}

std::vector<PlimFill::VaultCandidate> logins(const CoreRunner& runner, const Caller& caller,
                                             const PlimCore::SignInPlace& at,
                                             const std::vector<PlimCore::KeptSecret>& items) {
  auto found = PlimFill::logins(at, items, PlimCore::PublicSuffixes::standard());
  std::erase_if(found, [&](const PlimFill::VaultCandidate& each) {
    return each.fit.downgraded || !mayUse(each.kept, runner, caller);
  });
  return found;
}

}  // namespace PlimMCP::Asking
