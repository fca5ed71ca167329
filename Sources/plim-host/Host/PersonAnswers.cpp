#include "plim-host/Host/PersonAnswers.h"

#include "PlimCore/Vault/SwitchStore.h"
#include "PlimHost/Approval/ApprovalsFile.h"
#include "PlimHost/Approval/QueueSeat.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Person/CardNumbers.h"
#include "PlimHost/Settings/Guards.h"
#include "PlimMCP/Runner/CoreRunner.h"
#include "plim-host/Devices/Cards.h"
#include "plim-host/Host/HostReports.h"
#include "plim-host/Host/HostSecrets.h"

namespace plim_host {

PersonAnswers::PersonAnswers(const Ground& ground, const HostSecrets& secrets, HostReports& reports,
                             PlimCore::CardAnswers& history)
    : yeses(ground.clock, ground.policy, logLine),
      queue({ground.policy, ground.web, ground.clock, ground.wall, ground.folder / "approval-queue.json",
             QueueSeat::files(), logLine, reports.observe(), [this](pid_t process) { return isAgents(process); }}),
      desk({.clock = ground.clock,
            .show = [post = ground.post](const auto& card) { post(cardAsked(card)); },
            .gone = [post = ground.post](int64_t number) { post(cardGone(number)); },
            .isSeen = [this] { return seen.load(); },
            .firstConfirm = firstCardNumber(ground.folder / "cards.json", CardNumbers::confirms, logLine),
            .firstSignIn = firstCardNumber(ground.folder / "sign-in-cards.json", CardNumbers::signIns, logLine)}),
      confirmer({.policy = ground.policy,
                 .clock = ground.clock,
                 .filter = secrets.filter,
                 .yeses = yeses,
                 .desk = desk,
                 .remember = Guards::allow,
                 .allowed = [&vault = *secrets.vault.store](const auto& step,
                                                            const auto& by) { Guards::noteAllowed(step, vault, by); },
                 .shown = Guards::noteShown,
                 .placed = [](const auto& added, const auto& by) { Guards::notePlace(added.login, added.place, by); },
                 .log = logLine,
                 .cards = &history,
                 .standing = [] { return ApprovalsFile::load().auto_; },
                 .vaultOpen = [&secrets] { return secrets.isOpen(); },
                 .queue = &queue}) {}

void PersonAnswers::equip(PlimMCP::RunnerServices& tools) { tools.desk = &confirmer; }

}  // namespace plim_host
