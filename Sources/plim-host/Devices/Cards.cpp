#include "plim-host/Devices/Cards.h"

#include <fmt/format.h>

#include <algorithm>

#include "PlimCore/Person/PersonCardID.h"
#include "PlimCore/Person/PromptDesk.h"
#include "PlimCore/Records/CardAnswers.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimCore/Vault/VaultGate.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Reader/Prompts.h"
#include "PlimLink/QUICLink.h"
#include "PlimMCP/Approval/PhoneConfirmer.h"
#include "PlimMCP/SignIn/SignIn.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Devices/ConfirmCards.h"
#include "plim-host/Devices/Pushes.h"
#include "plim-host/Devices/ScreenUnlock.h"
#include "plim-host/Devices/SignInCards.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Loop/PlimCard.h"

namespace plim_host {
namespace {

using PlimCore::PersonCardID;
using PlimCore::PromptCard;
using PlimCore::PromptDesk;
using PlimProtocol::MessageKind;
using PlimProtocol::PromptChoice;
using PlimProtocol::JSONWire::encode;
using PlimWords::Lang;

PlimProtocol::PromptShown shown(const Host& host, const PromptCard& card, Lang lang) {
  std::optional<PlimWords::Phrase> note;
  if (card.note) {
    note = PromptDesk::notTaken();
  } else if (host.desk.open.at(card.id).isAgents) {
    note = PlimWords::phrase(
        "컴퓨터가 묻는 게 아니에요. 에이전트가 실행한 프로그램이 묻고, 적는 것은 그 프로그램이 받아요.");
  }
  return {.id = card.id,
          .app = card.app,
          .text = card.text,
          .buttons = card.buttons,
          .note = note ? std::optional(say(*note, lang)) : std::nullopt,
          .field = PlimProtocol::onlyTrue(card.field)};
}

void gone(const Host& host, int64_t id) {
  host.broadcast(MessageKind::promptGone, encode(PlimProtocol::PromptGone{id}));
}

void promptChosen(Host& host, const PromptChoice& choice, const std::string& who) {
  const std::optional<PromptDesk::Press> press = host.desk.choose(choice.id, choice.button);
  if (!press) return;
  gone(host, choice.id);
  host.core.noteHumanInput();
  const std::string name = fmt::format("prompt {}: ", choice.id), label = '"' + press->label + '"';
  logLine(name + who + " chose " + label + (choice.text ? " with a typed password" : ""));
  if (host.answered) {
    host.answered->record({PlimCore::CardAsk::Prompt{press->prompt.app, press->prompt.text}},
                          PlimCore::CardAnswer::Ending::picked, PlimWords::Phrase{"%@", {press->label}}, who);
  }
  host.work.start([&reader = host.reader, press = *press, text = choice.text, line = name + label] {
    const bool pressed = plim_host::press(reader, press.label, text, press.prompt);
    logLine(line + (pressed ? " pressed" : " not pressed, the prompt or button is gone or refused it"));
  });
}

bool holds(const std::vector<int64_t>& buttons, int64_t button) {
  return std::ranges::find(buttons, button) != buttons.end();
}

/// As logs name the desk's cards.
std::string nameOf(const PersonCardID& id) {
  const bool isSignIn = std::holds_alternative<PersonCardID::SignIn>(id.value);
  return fmt::format("{} {}", isSignIn ? "sign-in" : "confirm", -id.wire());
}

/// An answer to one of the desk's cards.
void answered(Host& host, const PersonCardID& id, const PromptChoice& choice, const std::string& who,
              const std::optional<std::string>& key) {
  const auto card = std::ranges::find(host.cards, choice.id, &PlimCard::id);
  if (card == host.cards.end()) return;
  const int64_t number = -choice.id;
  const std::string name = nameOf(id);
  logLine(fmt::format("{}: {} chose button {}", name, who, choice.button));
  if (choice.text.value_or("").empty() && holds(card->typed, choice.button)) {
    return host.confirmer.desk().renew(number);
  }
  if (holds(card->vault, choice.button) && !host.vault.gate->isOpen()) {
    // To a card from before the vault was locked nobody has proved who they are.
    if (!card->locked) return host.confirmer.desk().renew(number);
    logLine(fmt::format("vault: opened by {} with {}", who, name));
    host.vault.gate->open();
  }
  takeCard(host, choice.id);
  host.confirmer.desk().answer(number, choice.button, choice.text, who, key);
}

/// Wakes the phones that are away.
void wakePhones(Host& host, const PlimMCP::PhoneCard& card) { pushConfirm(host, card); }
void wakePhones(Host& host, const PlimMCP::SignInCard& card) {
  logLine(fmt::format("sign-in {} asked from {}", card.id, card.asker));
  if (!host.signIn) return;
  const int64_t pushed = card.isQuiet ? 0 : pushSignIn(host, card, card.life.value_or(host.policy.mcpSignInAskLife));
  host.signIn->reaches().set(card.id, {static_cast<int64_t>(connectedKeys(host).size()), pushed, true});
}

void wakeLater(Host& host, PlimMCP::PhoneCard card, const std::string& device, double age) {
  card.life -= age;
  pushConfirm(host, card, device);
}
void wakeLater(Host& host, const PlimMCP::SignInCard& card, const std::string& device, double age) {
  if (!card.isQuiet) pushSignIn(host, card, card.life.value_or(host.policy.mcpSignInAskLife) - age, device);
}

}  // namespace

void putCard(Host& host, PlimCard card) {
  host.cards.push_back(std::move(card));
  host.broadcast(MessageKind::promptShown, [&](Lang lang) { return encode(host.cards.back().make(lang)); });
}

std::optional<PlimCard> takeCard(Host& host, int64_t id) {
  const auto found = std::ranges::find(host.cards, id, &PlimCard::id);
  if (found == host.cards.end()) return std::nullopt;
  PlimCard card = std::move(*found);
  host.cards.erase(found);
  gone(host, id);
  return card;
}

Event cardAsked(PlimMCP::DeskCard card) {
  return {"cardAsked", [card = std::move(card)](Host& host) {
            std::visit(
                [&](const auto& it) {
                  PlimCard shown = shownCard(host, it);
                  shown.wake = [it](Host& host, const std::string& device, double age) {
                    wakeLater(host, it, device, age);
                  };
                  putCard(host, std::move(shown));
                  wakePhones(host, it);
                },
                card);
          }};
}

Event cardGone(int64_t number) {
  return {"cardGone", [number](Host& host) {
            if (!takeCard(host, -number)) return;
            logLine(nameOf(PersonCardID::of(-number)) + ": card taken away, not answered on a device");
          }};
}

Event vaultLocked() {
  return {"vaultLocked", [](Host& host) {
            for (const PlimCard& card : host.cards) {
              if (!card.vault.empty() && !card.locked) host.confirmer.desk().renew(-card.id);
            }
          }};
}

void sendCards(const Host& host, const Client& client) {
  const auto send = [&](const PlimProtocol::PromptShown& card) { client.send(MessageKind::promptShown, encode(card)); };
  for (const PromptCard& card : host.desk.cards) send(shown(host, card, client.language));
  const double now = Base::monotonicClock().now();
  for (const PlimCard& card : host.cards) send(card.make(client.language).aged(now - card.at));
}

void wakeForMissed(Host& host, const Client& gone) {
  if (!gone.key || !gone.link) return;
  const double now = Base::monotonicClock().now(), silence = gone.link->silence();
  for (const PlimCard& card : host.cards) {
    const double age = now - card.at;
    if (card.wake && age < silence) card.wake(host, *gone.key, age);
  }
}

bool isUp(const Host& host, int64_t card) {
  return std::ranges::count(host.cards, card, &PlimCard::id) ||
         std::ranges::count(host.desk.cards, card, &PromptCard::id);
}

void cardChosen(Host& host, const PromptChoice& choice, const std::string& who, const std::optional<std::string>& key) {
  const PersonCardID id = PersonCardID::of(choice.id);
  if (std::get_if<PersonCardID::Prompt>(&id.value)) return promptChosen(host, choice, who);
  if (std::get_if<PersonCardID::Unlock>(&id.value)) return unlockChosen(host, who);
  answered(host, id, choice, who, key);
}

Event promptsRead(std::vector<PlimCore::PersonPrompt> prompts) {
  return {"prompts", [prompts = std::move(prompts)](Host& host) {
            lookAtLock(host);
            for (const PromptDesk::Effect& effect : host.desk.read(prompts)) {
              if (const auto* closed = std::get_if<PromptDesk::Gone>(&effect)) {
                gone(host, closed->id);
                continue;
              }
              const PromptCard& card = std::get<PromptDesk::Show>(effect).card;
              logLine(fmt::format("prompt {} shown: {}, {} buttons{}", card.id, card.app, card.buttons.size(),
                                  card.note ? ", tells only" : ""));
              host.broadcast(MessageKind::promptShown, [&](Lang lang) { return encode(shown(host, card, lang)); });
            }
          }};
}

}  // namespace plim_host
