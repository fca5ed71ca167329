#include "plim-host/Host/HostBrowser.h"

#include "PlimCore/Browser/BlockRule.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimHost/Browser/BrowserFile.h"
#include "PlimHost/Log/Log.h"
#include "plim-host/Host/PersonAnswers.h"
#include "plim-host/Loop/HostDesktop.h"
#include "plim-host/Start/CommandLine.h"

namespace plim_host {
namespace {

using PlimCore::AskChoice;

constexpr size_t handsKept = 64;

PlimBrowserEngine::BrowserPerson person(const Launch& launch, PlimMCP::PhoneConfirmer& confirmer) {
  const bool ownChrome =
      !launch.agentApps || launch.agentApps->contains(std::string(PlimCore::PlimBrowser::personsChrome));
  auto ask = [&confirmer](const PlimWords::Phrase& question, const std::vector<AskChoice>& choices,
                          double wait) -> std::optional<AskChoice> {
    const std::vector<AskChoice> ordered = PlimCore::BlockCard::order(choices);
    PlimMCP::PhoneCard card{.text = question, .auto_ = PlimCore::AutoApprove::block(ordered)};
    for (const AskChoice& each : ordered) card.buttons.push_back(PlimCore::title(each));
    const auto tap = confirmer.ask(std::move(card), wait);
    const bool fits = tap && tap->button >= 0 && static_cast<size_t>(tap->button) < ordered.size();
    return fits ? std::optional(ordered[static_cast<size_t>(tap->button)]) : std::nullopt;
  };
  // The person's rules are read each time: a change counts from the next block on.
  return {.way =
              [ownChrome](const PlimCore::Block& block) {
                return PlimCore::BlockRule::way(block, BrowserFile::load(), ownChrome);
              },
          .ask = ask};
}

}  // namespace

HostBrowser::HostBrowser(const Ground& ground, PersonAnswers& answers, HostDesktop& desktop)
    : hands(handsKept, ground.clock),
      persons(hands, ground.clock),
      chrome(*desktop.apps, *desktop.windows, ground.policy),
      painter(*desktop.text),
      browser({.host = chrome,
               .painter = painter,
               .policy = ground.policy,
               .folder = ground.folder,
               .person = person(ground.launch, answers.confirmer),
               .log = [](const std::string& line) { logLine("browser: " + line); }}) {}

}  // namespace plim_host
