#include "plim-host/Host/HostFill.h"

#include "PlimCore/Vault/SwitchStore.h"
#include "PlimHost/Fill/ChromeHelper.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Service/HostService.h"
#include "PlimHost/Service/ServiceCommands.h"
#include "System/Processes/Programs.h"
#include "plim-host/Host/AgentDesktop.h"
#include "plim-host/Host/HostSecrets.h"
#include "plim-host/Host/PersonAnswers.h"
#include "plim-host/Options/VaultNews.h"

namespace plim_host {
namespace {

constexpr size_t handsKept = 64;

bool holdsLine() {
  try {
    return HostService::holdsFillLine(ServiceCommands::launchctl({"print", ServiceCommands::target()}));
  } catch (const ServiceCommands::Failed&) {
    return false;
  }
}

}  // namespace

HostFill::HostFill(const Ground& ground, HostSecrets& secrets, PersonAnswers& person, AgentDesktop& desktop,
                   PlimWords::Lang language)
    : hands(handsKept, ground.clock),
      chrome(hands, ground.clock),
      owner(check, windows),
      fillOwner({owner, person.confirmer, ground.policy, ground.clock, language}),
      desk(*secrets.vault.store, secrets.filter, secrets.filter, keys),
      answers({desk, *secrets.vault.gate, [this](const auto& ask) { return fillOwner.refusal(ask); },
               [post = ground.post] { post(vaultCheckDue()); }, logLine}),
      fields({desktop.reader, desktop.input, *secrets.vault.store, secrets.filter, *secrets.vault.gate, logLine}),
      opening("plim.fill", [this, &ground] { open(ground); }) {}

void HostFill::open(const Ground& ground) {
  if (!ServiceCommands::isThisProcess()) return;
  if (!holdsLine()) {
    return logLine(
        "autofill: this service was loaded without AutoFill's line; it answers after plim starts again (plim-host "
        "service restart)");
  }
  try {
    line = std::make_unique<PlimFill::FillLineListener>(
        PlimFill::FillLineListener::Answers{
            [this](const auto& ask) { return answers.answer(ask); },
            [this, &ground](int64_t after) { return hands.after(after, ground.policy.chromeHandsWait); },
            [this](const std::string& report) { chrome.settle(report); }},
        [](const std::string& problem) { logLine("autofill: " + problem); });
  } catch (const std::exception& error) {
    return logLine(std::string("autofill: ") + error.what());
  }
  logLine("autofill: the Mac's AutoFill asks on " + std::string(HostService::fillLine));
  ChromeHelper::setUp(System::companion("plim-chrome").parent_path(), Base::homeFolder());
}

}  // namespace plim_host
