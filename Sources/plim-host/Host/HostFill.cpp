#include "plim-host/Host/HostFill.h"

#include "PlimCore/Vault/SwitchStore.h"
#include "PlimHost/Fill/ChromeHelper.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Service/HostService.h"
#include "PlimHost/Service/ServiceCommands.h"
#include "PlimHost/Shell/ShellRun.h"
#include "System/Processes/Programs.h"
#include "plim-host/Host/AgentCore.h"
#include "plim-host/Host/AgentDesktop.h"
#include "plim-host/Host/HostSecrets.h"
#include "plim-host/Host/PersonAnswers.h"
#include "plim-host/Options/FillNews.h"
#include "plim-host/Options/VaultReads.h"

namespace plim_host {
namespace {

bool holdsLine() {
  try {
    return HostService::holdsFillLine(ServiceCommands::launchctl({"print", ServiceCommands::target()}));
  } catch (const ServiceCommands::Failed&) {
    return false;
  }
}

}  // namespace

HostFill::HostFill(const Ground& ground, HostSecrets& secrets, PersonAnswers& person, AgentDesktop& desktop,
                   const AgentCore& core, PlimWords::Lang language)
    : owner(check, windows, *ground.ownerTurns),
      fillOwner({owner, person.confirmer, ground.policy, ground.clock, language}),
      desk(*secrets.vault.store, secrets.filter, secrets.filter, keys, language),
      answers({desk, *secrets.vault.gate, *secrets.filter.parts().seen,
               [&core = core.core] { return core.isAgentAtScreen() || ShellRun::worksScreen(); },
               [this](const auto& ask, bool mayBeAgents) { return fillOwner.refusal(ask, mayBeAgents); },
               [post = ground.post] { post(vaultChanged()); }, logLine}),
      fields({desktop.reader, desktop.input, *secrets.vault.store, secrets.filter, *secrets.vault.gate, logLine}),
      opening("plim.fill", [this, &ground, &browser = desktop.browser] { open(ground, browser); }) {}

void HostFill::open(const Ground& ground, HostBrowser& browser) {
  if (!ServiceCommands::isThisProcess()) return;
  if (!holdsLine()) {
    return logLine(
        "autofill: this service was loaded without AutoFill's line; it answers after plim starts again (plim-host "
        "service restart)");
  }
  try {
    line = std::make_unique<PlimFill::FillLineListener>(
        PlimFill::FillLineListener::Answers{
            [this](const auto& ask, bool inPage) { return answers.answer(ask, inPage); },
            [&browser, &ground](int64_t after) {
              ground.post(browserFills());
              return browser.hands.after(after, ground.policy.chromeHandsWait);
            },
            [&browser](const std::string& report) { browser.persons.settle(report); }},
        [](const std::string& problem) { logLine("autofill: " + problem); });
  } catch (const std::exception& error) {
    return logLine(std::string("autofill: ") + error.what());
  }
  logLine("autofill: the computer's AutoFill asks on " + std::string(HostService::fillLine));
  ground.post(fillLineOpened());
  ChromeHelper::setUp(System::companion("plim-chrome").parent_path(), Base::homeFolder());
}

}  // namespace plim_host
