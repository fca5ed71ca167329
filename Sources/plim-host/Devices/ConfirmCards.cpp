#include "plim-host/Devices/ConfirmCards.h"

#include "Base/Time/Clock.h"
#include "Base/UnlessEmpty.h"
#include "PlimCore/Person/PersonCardID.h"
#include "PlimCore/Records/AgentWords.h"
#include "PlimCore/Vault/VaultGate.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostDesktop.h"
#include "plim-host/Loop/HostVault.h"

namespace plim_host {
namespace {

using PlimCore::CardField;
using PlimCore::PersonCardID;
using PlimMCP::PhoneCard;
using PlimProtocol::onlyTrue;
using PlimWords::Lang;
using PlimWords::phrase;
using PlimWords::Phrase;

PlimProtocol::PromptShown shown(const PhoneCard& card, const std::vector<int64_t>& opens, Lang lang) {
  const std::optional<Phrase> note =
      opens.empty() ? card.note : phrase("금고가 잠겨 있어요. 고르면 이 폰의 Face ID로 금고를 열어요.");
  const std::optional<CardField>& takes = card.takes;
  std::vector<std::string> buttons;
  for (const Phrase& each : card.buttons) buttons.push_back(say(each, lang));
  return {.id = PersonCardID::confirm(card.id).wire(),
          .app = "plim",
          .text = say(card.text, lang),
          .buttons = buttons,
          .note = note ? std::optional(say(*note, lang)) : std::nullopt,
          .field = onlyTrue(takes == CardField::input(PlimCore::PersonInput::password)),
          .code = card.shown,
          .command = card.command,
          .life = card.life,
          .said = card.said,
          .answers = card.wireAnswers(),
          .value = card.value,
          .opens = Base::unlessEmpty(opens),
          .oneTimeCode = onlyTrue(takes == CardField::code()),
          .owner = Base::unlessEmpty(card.owner),
          .entry = takes ? takes->entry() : std::nullopt,
          .tab = card.tab,
          .window = card.window,
          .primary = card.doing()};
}

/// The name by which the person knows what a card calls by its id.
std::string nameOf(const std::string& text, HostDesktop& desktop) {
  const bool isId = text.find('.') != text.npos && text.find_first_of(" /\n") == text.npos;
  const std::optional<Desktop::App> app = isId ? desktop.apps->withId(text) : std::nullopt;
  return app ? app->name : text;
}

/// The text for the panel, where the command and the agent's account of it stand apart.
Phrase forHere(Phrase text, const PhoneCard& card, HostDesktop& desktop) {
  for (Phrase::Value& each : text.values) {
    if (auto* given = std::get_if<std::string>(&each.value)) {
      *given = given == card.command ? "" : nameOf(*given, desktop);
      continue;
    }
    Phrase& inner = std::get<Phrase>(each.value);
    const bool isAsker = inner == phrase("에이전트가") || inner == phrase("원격 에이전트가");
    const bool isAccount = card.said && inner.values.size() == 1 && inner.values[0] == Phrase::Value(*card.said);
    if (isAccount) {
      inner = {};
    } else if (isAsker && card.who) {
      inner = phrase("%@이(가)", PlimCore::AgentWords::name(*card.who, Lang::en));
    } else {
      inner = forHere(std::move(inner), card, desktop);
    }
  }
  return text;
}

}  // namespace

PlimCard shownCard(const Host& host, const PhoneCard& card) {
  const bool locked = !card.vault.empty() && !host.vault.gate->isOpen();
  return {.id = PersonCardID::confirm(card.id).wire(),
          .make = [=](Lang lang) { return shown(card, locked ? card.vault : std::vector<int64_t>(), lang); },
          .at = Base::monotonicClock().now(),
          .vault = card.vault,
          .locked = locked,
          .here = {.text = forHere(card.text, card, host.desktop), .note = card.noteHere}};
}

}  // namespace plim_host
