#include "plim-host/Devices/Cards.h"

#include <fmt/format.h>

#include <algorithm>

#include "PlimCore/Person/PersonCardID.h"
#include "PlimCore/Records/CardAnswers.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Reader/Prompts.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "plim-host/Devices/ConfirmCards.h"
#include "plim-host/Devices/ScreenUnlock.h"
#include "plim-host/Devices/SignInCards.h"
#include "plim-host/Loop/Host.h"

namespace plim_host {
namespace {

using PlimCore::PersonCardID;
using PlimCore::PromptCard;
using PlimCore::PromptDesk;
using PlimProtocol::MessageKind;
using PlimProtocol::PromptChoice;
using PlimProtocol::JSONWire::encode;
using PlimWords::Lang;

PlimProtocol::PromptShown shown(const PromptCard& card, Lang lang) {
  return {.id = card.id,
          .app = card.app,
          .text = card.text,
          .buttons = card.buttons,
          .note = card.note ? std::optional(say(PromptDesk::notTaken(), lang)) : std::nullopt,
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

void sendCards(const Host& host, const Client& client) {
  const auto send = [&](const PlimProtocol::PromptShown& card) { client.send(MessageKind::promptShown, encode(card)); };
  for (const PromptCard& card : host.desk.cards) send(shown(card, client.language));
  const double now = Base::monotonicClock().now();
  for (const PlimCard& card : host.cards) send(card.make(client.language).aged(now - card.at));
}

void cardChosen(Host& host, const PromptChoice& choice, const std::string& who) {
  const PersonCardID id = PersonCardID::of(choice.id);
  if (std::get_if<PersonCardID::Prompt>(&id.value)) return promptChosen(host, choice, who);
  if (auto* confirm = std::get_if<PersonCardID::Confirm>(&id.value)) {
    return confirmChosen(host, confirm->number, choice, who);
  }
  if (auto* signIn = std::get_if<PersonCardID::SignIn>(&id.value)) {
    return signInChosen(host, signIn->number, choice, who);
  }
  unlockChosen(host, who);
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
              host.broadcast(MessageKind::promptShown, [&](Lang lang) { return encode(shown(card, lang)); });
            }
          }};
}

}  // namespace plim_host
