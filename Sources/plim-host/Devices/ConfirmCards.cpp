#include "plim-host/Devices/ConfirmCards.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/Time/Clock.h"
#include "Base/UnlessEmpty.h"
#include "PlimCore/Person/PersonCardID.h"
#include "PlimCore/Vault/VaultGate.h"
#include "PlimHost/Log/Log.h"
#include "PlimMCP/Approval/PhoneConfirmer.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "plim-host/Devices/Cards.h"
#include "plim-host/Devices/Pushes.h"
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

Event confirmAsked(PhoneCard card) {
  return {"confirmAsked", [card = std::move(card)](Host& host) {
            const std::vector<int64_t> opens = host.vault.gate->isOpen() ? std::vector<int64_t>() : card.vault;
            putCard(host, {.id = PersonCardID::confirm(card.id).wire(),
                           .make = [=](Lang lang) { return shown(card, opens, lang); },
                           .at = Base::monotonicClock().now(),
                           .opens = opens});
            pushConfirm(host, card);
          }};
}

Event confirmGone(int64_t id) {
  return {"confirmGone", [id](Host& host) { takeCard(host, PersonCardID::confirm(id).wire()); }};
}

void confirmChosen(Host& host, int64_t id, const PlimProtocol::PromptChoice& choice, const std::string& who) {
  logLine(fmt::format("confirm {}: {} chose button {}", id, who, choice.button));
  const std::optional<PlimCard> card = takeCard(host, choice.id);
  if (card && std::ranges::find(card->opens, choice.button) != card->opens.end()) {
    logLine(fmt::format("vault: opened by {} with confirm {}", who, id));
    host.vault.gate->open();
  }
  host.confirmer.answer(id, choice.button, choice.text, who);
}

}  // namespace plim_host
