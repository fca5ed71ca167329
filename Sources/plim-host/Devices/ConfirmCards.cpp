#include "plim-host/Devices/ConfirmCards.h"

#include "Base/Time/Clock.h"
#include "Base/UnlessEmpty.h"
#include "PlimCore/Person/PersonCardID.h"
#include "PlimCore/Vault/VaultGate.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostVault.h"

namespace plim_host {
namespace {

using PlimCore::CardField;
using PlimCore::PersonCardID;
using PlimMCP::PhoneCard;
using PlimProtocol::onlyTrue;
using PlimWords::Lang;

PlimProtocol::PromptShown shown(const PhoneCard& card, const std::vector<int64_t>& opens, Lang lang) {
  const std::optional<PlimWords::Phrase> note =
      opens.empty() ? card.note : PlimWords::phrase("금고가 잠겨 있어요. 고르면 이 폰의 Face ID로 금고를 열어요.");
  const std::optional<CardField>& takes = card.takes;
  std::vector<std::string> buttons;
  for (const PlimWords::Phrase& each : card.buttons) buttons.push_back(say(each, lang));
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

}  // namespace

PlimCard shownCard(const Host& host, const PhoneCard& card) {
  const bool locked = !card.vault.empty() && !host.vault.gate->isOpen();
  return {.id = PersonCardID::confirm(card.id).wire(),
          .make = [=](Lang lang) { return shown(card, locked ? card.vault : std::vector<int64_t>(), lang); },
          .at = Base::monotonicClock().now(),
          .vault = card.vault,
          .locked = locked,
          .here = {.who = card.who.value_or(""), .note = card.noteHere}};
}

}  // namespace plim_host
