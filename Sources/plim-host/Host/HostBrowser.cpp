#include "plim-host/Host/HostBrowser.h"

#include "PlimCore/Browser/BlockRule.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimHost/Browser/BrowserFile.h"
#include "PlimHost/Log/Log.h"
#include "plim-host/Host/HostSecrets.h"
#include "plim-host/Host/PersonAnswers.h"
#include "plim-host/Loop/HostDesktop.h"
#include "plim-host/Start/CommandLine.h"

namespace plim_host {
namespace {

using PlimCore::AskChoice;

constexpr size_t handsKept = 64;

PlimBrowserEngine::BrowserPerson person(const Launch& launch, PlimMCP::PhoneConfirmer& confirmer,
                                        PlimCore::KeyFileHolder& keys) {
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
          .ask = ask,
          .holdKey = [&keys](const std::string& text) { return keys.hold(text); }};
}

/// A tab as the extension in the person's browser is told of it.
std::string opened(const std::string& tab, const std::string& address) {
  Base::JSON::Object it = {{"tab", tab}, {"url", address}};
  if (const PlimCore::Actor* who = PlimCore::Actor::current.get()) it["who"] = who->name();
  return Base::JSON{{"plimTab", std::move(it)}}.encoded();
}

}  // namespace

HostBrowser::HostBrowser(const Ground& ground, HostSecrets& secrets, PersonAnswers& answers, HostDesktop& desktop)
    : hands(handsKept, ground.clock),
      persons(hands, ground.clock),
      passkeys({secrets.filter, *secrets.vault.store, answers.confirmer, ground.policy,
                [this](const auto& passkey, const auto& key, const auto& tab) { browser.lend(passkey, key, tab); }}),
      chrome(*desktop.apps, *desktop.windows, ground.policy),
      painter(*desktop.text),
      browser({.host = chrome,
               .painter = painter,
               .policy = ground.policy,
               .folder = ground.folder,
               .person = person(ground.launch, answers.confirmer, secrets.filter),
               .log = [](const std::string& line) { logLine("browser: " + line); },
               .quiet = [this, &ground](std::string_view host) { return hiding(ground, host); },
               .keepPasskey = [this](const auto& passkey, const auto& key) { return passkeys.keep(passkey, key); },
               .pointed = [this](const auto& step) { hands.add(Base::toJSON(step).encoded()); },
               .opened = [this](const auto& tab, const auto& address) { hands.add(opened(tab, address)); }}) {}

std::string HostBrowser::hiding(const Ground& ground, std::string_view host) {
  if (!BrowserFile::load().ads) return {};
  std::call_once(listed, [&] {
    noise = std::make_unique<NoiseList>(ground.folder,
                                        NoiseList::Services{ground.policy, ground.web, ground.wall, logLine});
  });
  const auto rules = noise->rules();
  return rules ? PlimCore::ListNoise(rules).styles(host) : std::string();
}

}  // namespace plim_host
