#include "plim-host/Devices/SignInCards.h"

#include "Base/Text/Text.h"
#include "PlimCore/Person/PersonCardID.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/VaultGate.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Loop/PlimCard.h"

namespace plim_host {
namespace {

using PlimCore::PersonCardID;
using PlimMCP::SignInCard;
using PlimMCP::AgentKeys::Reach;
using PlimProtocol::PromptShown;
using PlimWords::Lang;
using PlimWords::phrase;
using PlimWords::Phrase;
using Move = PlimMCP::Handoff::Card::Move;

constexpr int64_t approve = 1;

Phrase allNames() { return phrase("모든 이름 보기(값은 못 봐요)"); }

std::string orNone(const std::vector<std::string>& parts, std::string_view between, Lang lang) {
  return parts.empty() ? say(phrase("없음"), lang) : Base::joined(parts, between);
}

std::string said(const Reach& reach, Lang lang) {
  std::vector<std::string> parts;
  const auto add = [&](const Phrase& title, const std::vector<std::string>& names) {
    if (!names.empty()) parts.push_back(say(title, lang) + " " + Base::joined(names, ", "));
  };
  add(phrase("모음"), reach.collections);
  add(phrase("항목"), reach.items);
  if (reach.names) parts.push_back(say(allNames(), lang));
  return orNone(parts, " · ", lang);
}

/// The same without headings, for within a sentence.
std::string listed(const Reach& reach, Lang lang) {
  std::vector<std::string> names = reach.collections;
  names.insert(names.end(), reach.items.begin(), reach.items.end());
  if (reach.names) names.push_back(say(allNames(), lang));
  return orNone(names, ", ", lang);
}

Phrase said(const PlimMCP::Handoff::Source& source, Lang lang) {
  using Source = PlimMCP::Handoff::Source;
  if (const auto* vault = std::get_if<Source::Vault>(&source.value)) return phrase("금고 항목 %@", vault->name);
  if (const auto* key = std::get_if<Source::AgentKey>(&source.value)) {
    return phrase("에이전트 %@의 새 열쇠(쓸 수 있는 금고 이름: %@)", key->agent, listed(key->reach, lang));
  }
  return phrase("키체인 항목 %@", std::get<PlimMCP::Handoff::Address>(source.value).text());
}

Phrase said(const PlimMCP::Handoff::Place& place) {
  using Place = PlimMCP::Handoff::Place;
  if (const auto* address = std::get_if<PlimMCP::Handoff::Address>(&place.value)) {
    return phrase("키체인 %@", address->text());
  }
  const auto& [item, collection] = std::get<Place::Vault>(place.value);
  return phrase("금고의 %@", collection ? *collection + "/" + item : item);
}

Phrase said(const Move& move, const std::string& asker, Lang lang) {
  const bool takesFromKeychain = std::holds_alternative<PlimMCP::Handoff::Address>(move.source.value);
  const auto sentence = [&](bool counts, const Phrase& text) { return counts ? say(text, lang) : ""; };
  return phrase(
      "%@이(가) %@을(를) %@(으)로 옮기려고 해요. 값은 화면에 나오지 않아요.%@%@%@ 지금 직접 옮기는 중일 때만 승인해 "
      "주세요.",
      asker, said(move.source, lang), said(move.to), sentence(move.replace, phrase(" 이미 있는 항목을 덮어써요.")),
      sentence(takesFromKeychain, phrase(" 금고에 넣은 뒤 키체인의 사본은 지워요.")),
      sentence(move.note.has_value(),
               phrase(" 요청한 쪽이 적은 설명(plim가 확인한 것이 아니에요): %@", move.note.value_or(""))));
}

Phrase textOf(const SignInCard& card, Lang lang) {
  if (card.handoff) {
    if (const Move* move = std::get_if<Move>(&card.handoff->value)) {
      const Phrase text = said(*move, card.asker, lang);
      if (move->keptFor.empty()) return text;
      return phrase("%@\n%@", text, phrase("이 값은 %@에 쓰려고 둔 거예요.", Base::joined(move->keptFor, ", ")));
    }
    const auto& [groups, to] = std::get<PlimMCP::Handoff::Card::Key>(card.handoff->value);
    return phrase(
        "%@ 프로그램이 금고 값을 키체인으로 옮길 수 있는 열쇠를 받으려고 해요. 쓸 수 있는 키체인 그룹: %@. 열쇠는 "
        "화면에 나오지 않고 키체인 %@에 바로 써요. 지금 직접 설정하는 중일 때만 승인해 주세요.",
        card.asker, Base::joined(groups, ", "), to.text());
  }
  if (card.reach) {
    return phrase(
        "에이전트 %@이(가) plim 열쇠를 받으려고 해요. 이 열쇠를 가지면 밖에서도 이 컴퓨터를 쓸 수 있어요. 쓸 수 있는 "
        "금고 이름: %@. 지금 직접 만드는 중일 때만 승인해 주세요.",
        card.asker, said(*card.reach, lang));
  }
  if (card.takesNumber) {
    return phrase(
        "여러 곳에서 이 컴퓨터에 연결하려고 해요. 지금 직접 연결하는 중이면 브라우저에 보이는 번호를 넣어 주세요. "
        "아니면 거절해 주세요.");
  }
  return phrase("%@에서 이 Mac에 연결하려고 해요. 지금 직접 연결하는 중이고 브라우저의 번호와 같을 때만 승인해 주세요.",
                card.asker);
}

PromptShown shown(const SignInCard& card, double life, bool locked, Lang lang) {
  PromptShown shown{.id = PersonCardID::signIn(card.id).wire(),
                    .app = "plim",
                    .text = say(textOf(card, lang), lang),
                    .buttons = {say(phrase("거절"), lang), say(phrase("승인"), lang)},
                    .life = life,
                    .answers = {{{"no", 0}, {"yes", approve}}},
                    .primary = approve};
  if (card.takesNumber) {
    shown.oneTimeCode = true;
  } else if (!card.handoff && !card.reach) {
    shown.note = say(phrase("브라우저의 번호 %@", card.number), lang);
    shown.code = card.number;
  }
  if (locked) {
    shown.note = say(phrase("금고가 잠겨 있어요. 승인하면 이 폰의 Face ID로 금고를 열어요."), lang);
    shown.opens = {approve};
  }
  return shown;
}

bool takesFromVault(const SignInCard& card) {
  const Move* move = card.handoff ? std::get_if<Move>(&card.handoff->value) : nullptr;
  return move && std::holds_alternative<PlimMCP::Handoff::Source::Vault>(move->source.value);
}

}  // namespace

PlimCard shownCard(const Host& host, const SignInCard& card) {
  const double life = card.life.value_or(host.policy.mcpSignInAskLife);
  const std::vector<int64_t> vault = takesFromVault(card) ? std::vector<int64_t>{approve} : std::vector<int64_t>();
  const bool locked = !vault.empty() && !host.vault.gate->isOpen();
  return {.id = PersonCardID::signIn(card.id).wire(),
          .make = [=](Lang lang) { return shown(card, life, locked, lang); },
          .at = Base::monotonicClock().now(),
          .vault = vault,
          .locked = locked,
          .typed = card.takesNumber ? std::vector<int64_t>{approve} : std::vector<int64_t>(),
          .here = PlimCard::Here{textOf(card, host.language),
                                 card.number.empty() ? Phrase() : phrase("브라우저의 번호 %@", card.number)}};
}

}  // namespace plim_host
