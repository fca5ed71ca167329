#include "plim-host/Host/HostBrowser.h"

#include "PlimCore/Browser/BlockRule.h"
#include "PlimCore/Person/TypedCaptcha.h"
#include "PlimHost/Browser/BrowserFile.h"
#include "PlimHost/Files/FileDisk.h"
#include "PlimHost/Fill/ChromeHelper.h"
#include "PlimHost/Log/Log.h"
#include "plim-host/Devices/BrowserViews.h"
#include "plim-host/Host/HostSecrets.h"
#include "plim-host/Host/PersonAnswers.h"
#include "plim-host/Loop/HostDesktop.h"
#include "plim-host/Start/CommandLine.h"

namespace plim_host {
namespace {

using PlimCore::AskChoice;

constexpr size_t handsKept = 64;

/// A card about a page that is held up, and which choice each of its buttons is.
struct BlockCard {
  BlockCard(const PlimWords::Phrase& question, const std::vector<AskChoice>& all)
      : choices(PlimCore::BlockCard::order(all)),
        card({.text = question,
              .auto_ = PlimCore::AutoApprove::block(choices),
              .primary = PlimCore::BlockCard::primary(choices)}) {
    for (const AskChoice& each : choices) card.buttons.push_back(PlimCore::title(each));
  }

  PlimBrowserEngine::BrowserPerson::Typed ask(PlimMCP::PhoneConfirmer& confirmer, double wait) const {
    const auto tap = confirmer.ask(card, wait);
    if (!tap) return {};
    if (!card.hasButton(tap->button)) return {AskChoice{AskChoice::Kind::decline, {}}};
    return {choices[static_cast<size_t>(tap->button)], tap->text};
  }

  const std::vector<AskChoice> choices;
  PlimMCP::PhoneCard card;
};

PlimBrowserEngine::BrowserPerson person(const Ground& ground, PersonAnswers& answers, FileFilter& secrets) {
  const auto& apps = ground.launch.agentApps;
  const ChromeHelper::Browser* own = ChromeHelper::installed();
  const bool ownChrome = own && (!apps || apps->contains(own->app));
  return {
      // The person's rules are read each time: a change counts from the next block on.
      .way =
          [ownChrome](const PlimCore::Block& block) {
            return PlimCore::BlockRule::way(block, BrowserFile::load(), ownChrome);
          },
      .ownChrome = own ? own->app : "",
      .getsCards = [&answers] { return answers.seen.load(); },
      .ask =
          [&confirmer = answers.confirmer](const auto& question, const auto& choices, const auto& sight, double wait) {
            BlockCard it(question, choices);
            if (const auto* tab = sight ? std::get_if<PlimCore::CardSight::Tab>(&sight->value) : nullptr) {
              it.card.tab = tab->id;
              it.card.note = PlimCore::BlockRule::onCard();
            } else if (sight) {
              it.card.window = std::get<PlimCore::CardSight::Window>(sight->value).number;
              it.card.note = PlimCore::BlockRule::onScreen();
            }
            return it.ask(confirmer, wait).choice;
          },
      .askTyped =
          [&confirmer = answers.confirmer](const auto& question, const auto& choices, const auto& tab, double wait) {
            BlockCard it(question, choices);
            it.card.tab = tab;
            it.card.note = PlimCore::TypedCaptcha::note();
            it.card.takes = PlimCore::CardField::captcha();
            return it.ask(confirmer, wait);
          },
      .askText =
          [&confirmer = answers.confirmer](const auto& question, const auto& choices, const auto& suggested,
                                           double wait) {
            BlockCard it(question, choices);
            if (!suggested.empty()) {
              it.card.value = suggested;
              it.card.note = PlimCore::BlockRule::suggested();
            }
            it.card.takes = PlimCore::CardField::input(PlimCore::PersonInput::text);
            it.card.mayStayEmpty = true;
            return it.ask(confirmer, wait);
          },
      .ended =
          [&confirmer = answers.confirmer](const auto& question, const auto& choice, const std::string& by) {
            const BlockCard it(question, choice ? std::vector{*choice} : std::vector<AskChoice>());
            confirmer.endedElsewhere(it.card,
                                     choice ? std::optional(PlimMCP::CardDesk::Tap{.device = by}) : std::nullopt);
          },
      .turn = [post = ground.post](const auto& turn, const auto& asked) { post(browserTurned(turn, asked)); },
      .holdKey = [&secrets](const std::string& text) { return secrets.hold(text); },
      .typedPassword =
          [&secrets](const std::string& password, const std::string& address) {
            const auto site = PlimCore::WebOrigin::of(address);
            if (site) secrets.drop(secrets.give(password, PlimCore::SignInPlace::page(*site)));
          }};
}

/// A tab as the extension in the person's browser is told of it.
std::string told(const std::string& tab, const std::string& address, const std::string& who) {
  Base::JSON::Object it = {{"tab", tab}, {"url", address}};
  if (!who.empty()) it["who"] = who;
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
               .filter = secrets.filter,
               .policy = ground.policy,
               .folder = ground.folder,
               .person = person(ground, answers, secrets.filter),
               .log = [](const std::string& line) { logLine("browser: " + line); },
               .readFile = [&ground](const std::string& path) { return FileDisk(ground.policy).read(path); },
               .quiet = [this, &ground](std::string_view host) { return hiding(ground, host); },
               .keepPasskey = [this](const auto& passkey, const auto& key) { return passkeys.keep(passkey, key); },
               .pointed = [this](const auto& step) { hands.add(Base::toJSON(step).encoded()); },
               .told = [this](const auto& tab, const auto& address,
                              const auto& who) { hands.add(told(tab, address, who)); }}) {}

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
