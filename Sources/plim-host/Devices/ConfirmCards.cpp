#include "plim-host/Devices/ConfirmCards.h"

#include <algorithm>
#include <map>

#include "Base/Text/Text.h"
#include "Base/Time/Clock.h"
#include "Base/UnlessEmpty.h"
#include "Desktop/Apps/Apps.h"
#include "PlimCore/Browser/BlockRule.h"
#include "PlimCore/Person/PersonCardID.h"
#include "PlimCore/Records/AgentWords.h"
#include "PlimCore/Vault/VaultGate.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostDesktop.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Loop/PlimCard.h"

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

/// The name by which the person knows an application.
std::optional<std::string> nameOf(std::string_view id, Desktop::Apps& apps) {
  if (id.find('.') == id.npos) return std::nullopt;
  if (const std::optional<Desktop::App> app = apps.withId(id)) return app->name;
  const std::vector<Desktop::App> installed = apps.installed();
  const auto app = std::ranges::find(installed, id, &Desktop::App::id);
  return app == installed.end() ? std::nullopt : std::optional(app->name);
}

/// The text with names where it is an id, or a list of ids and sites.
std::string withNames(const std::string& text, Desktop::Apps& apps) {
  const size_t window = text.find(" (");  // its title may follow
  const auto shown = window == text.npos ? std::nullopt : nameOf(std::string_view(text).substr(0, window), apps);
  if (shown) return *shown + text.substr(window);
  std::vector<std::string> parts;
  bool isNamed = false;
  for (std::string_view each : Base::split(text, ',')) {
    if (!parts.empty() && each.starts_with(' ')) each.remove_prefix(1);
    if (each.find_first_of(" /\n") != each.npos) return text;
    const std::optional<std::string> name = nameOf(each, apps);
    isNamed |= name.has_value();
    parts.push_back(name.value_or(std::string(each)));
  }
  return isNamed ? Base::joined(parts, ", ") : text;
}

/// Calls applications by their names. What the agent wrote stays as it is.
Phrase withNames(Phrase text, const PhoneCard& card, Desktop::Apps& apps) {
  for (Phrase::Value& each : text.values) {
    if (auto* inner = std::get_if<Phrase>(&each.value)) {
      *inner = withNames(std::move(*inner), card, apps);
    } else if (auto& given = std::get<std::string>(each.value); given != card.command && given != card.said) {
      given = withNames(given, apps);
    }
  }
  return text;
}

/// What speaks of the phone that shows the card, and what the panel says instead.
const std::map<std::string, std::string>& saidHere() {
  static const std::map<std::string, std::string> texts = {
      {"누르면 이 폰이 Face ID(또는 Touch ID)로 확인해요.", ""},
      {"고르면 이 폰의 Face ID를 물어요. 패스키는 에이전트에게 보이지 않아요.", "패스키는 에이전트에게 보이지 않아요."},
      {"가려진 값은 Mac에서 실행 직전에 넣어요. 에이전트와 이 폰은 값을 보지 못해요.",
       "가려진 값은 실행 직전에 넣어요. 에이전트는 값을 보지 못해요."},
      {"허용하면 plim가 지금 열린 그 창의 암호 칸에 값을 넣고 버튼을 눌러요. 에이전트와 이 폰은 값을 보지 못해요. "
       "무슨 창인지 모르면 거절해 주세요.",
       "허용하면 plim가 지금 열린 그 창의 암호 칸에 값을 넣고 버튼을 눌러요. 에이전트는 값을 보지 못해요. "
       "무슨 창인지 모르면 거절해 주세요."},
      {"Mac 앞에 없으면 폰에서 Mac 화면을 열어 해도 돼요. 다 하면 %@를 눌러 주세요.", "다 하면 %@를 눌러 주세요."},
      {"위 그림에서 직접 해 주세요. 누르는 대로 에이전트 탭에 눌려요. 다 하면 %@를 눌러 주세요.",
       "다 하면 %@를 눌러 주세요."},
      {"Mac 화면에 띄운 Chrome 창이 폰 화면에 나와요. 그 화면에서 직접 누르면 Mac 마우스로 눌려요. 다 하면 %@를 눌러 "
       "주세요.",
       ""},
      {"승인하면 이 폰의 Face ID를 묻고, Mac의 Touch ID 창은 닫혀요. 하지 않은 일이면 거절해 주세요.",
       "하지 않은 일이면 거절해 주세요."},
      {"번호가 폰에 안 떠 있으면 내가 한 일이 아니니 거절해요",
       "번호가 그 컴퓨터에 떠 있지 않으면 내가 한 일이 아니니 거절해 주세요"}};
  return texts;
}

/// A text for the panel, where the command and the agent's account of it stand apart.
Phrase forHere(Phrase text, const PhoneCard& card) {
  if (const auto other = saidHere().find(text.key); other != saidHere().end()) text.key = other->second;
  for (Phrase::Value& each : text.values) {
    if (auto* given = std::get_if<std::string>(&each.value)) {
      if (*given == card.command) given->clear();
      continue;
    }
    Phrase& inner = std::get<Phrase>(each.value);
    const bool isAccount = card.said && inner.values == std::vector<Phrase::Value>{*card.said};
    const bool isAsker = inner == phrase("에이전트가") || inner == phrase("원격 에이전트가");
    const std::string who = isAsker ? PlimCore::AgentWords::asker(card.who.value_or(""), Lang::ko) : "";
    if (isAccount) {
      inner = {};
    } else if (isAsker && who != say(phrase("에이전트"), Lang::ko)) {
      inner = phrase("%@이(가)", who);
    } else {
      inner = forHere(std::move(inner), card);
    }
  }
  return text;
}

PlimCard::Here forHere(const PhoneCard& card, const Host& host) {
  PlimCard::Here here{.text = forHere(card.text, card),
                      .note = forHere(card.note.value_or(Phrase()), card),
                      .said = card.said.value_or("")};
  const std::vector<Phrase::Value>& about = card.text.values;
  const auto* site = card.tab && !about.empty() ? std::get_if<std::string>(&about[0].value) : nullptr;
  if (!site) return here;
  // A tab that was handed over has a window of its own on this desktop, and the card says what that one says.
  here.note = phrase("%@\n%@", phrase("에이전트 탭 · %@", *site), here.note);
  const auto* wish = about.size() > 1 ? std::get_if<std::string>(&about[1].value) : nullptr;
  if (!wish || wish->empty()) return here;
  here.said = Base::trimmed(*wish);
  const Phrase asker = phrase("%@의 부탁이에요", PlimCore::AgentWords::asker(card.who.value_or(""), host.language));
  const bool isAll = card.text.key == PlimCore::BlockRule::question({}).key;
  here.text = isAll ? asker : phrase("%@\n%@", asker, Phrase{card.text.key, {*site, ""}});
  return here;
}

}  // namespace

PlimCard shownCard(const Host& host, const PhoneCard& asked) {
  PhoneCard card = asked;
  card.text = withNames(std::move(card.text), card, *host.desktop.apps);
  const bool locked = !card.vault.empty() && !host.vault.gate->isOpen();
  return {.id = PersonCardID::confirm(card.id).wire(),
          .make = [=](Lang lang) { return shown(card, locked ? card.vault : std::vector<int64_t>(), lang); },
          .at = Base::monotonicClock().now(),
          .vault = card.vault,
          .locked = locked,
          .typed = card.typed(),
          .here = forHere(card, host)};
}

}  // namespace plim_host
