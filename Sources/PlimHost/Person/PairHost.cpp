#include "PlimHost/Person/PairHost.h"

#include <algorithm>

#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimMCP/Approval/PhoneConfirmer.h"
#include "System/Crypto/Digest.h"
#include "System/Crypto/P256.h"

namespace plim_host::PairHost {
namespace {

using PlimWords::phrase;

std::string listed(std::vector<std::string> names) {
  std::ranges::sort(names);
  return names.empty() ? "—" : Base::joined(names, ", ");
}

}  // namespace

PlimMCP::Pairing pairing(PlimMCP::PairStore& pairs, PlimMCP::PairWindow& window, const PlimMCP::KeyBook& keys,
                         PlimMCP::PhoneConfirmer& desk, const PlimCore::Policy& policy) {
  return {.pairs = PlimMCP::Pairs(pairs),
          .window = window,
          .keys = keys,
          .sha256 = [](const std::string& bytes) { return System::sha256(bytes); },
          .verify = [](const std::string& hostKey, const std::string& message,
                       const std::string& signature) { return System::signedBy(hostKey, signature, message); },
          .random = [] { return Base::hex(Base::randomBytes(16)); },
          .ask =
              [&desk, &policy](const PlimMCP::PairCard& card) {
                auto tap = desk.ask(phoneCard(card), policy.pairCardLife);
                PlimMCP::PairAnswer said = answer(card, tap ? std::optional(tap->button) : std::nullopt);
                if (tap) said.by = tap->key;
                return said;
              }};
}

PlimMCP::PhoneCard phoneCard(const PlimMCP::PairCard& card) {
  const PlimWords::Phrase opening =
      card.isNewPair ? phrase("다른 Mac이 짝이 되려고 해요.") : phrase("짝인 Mac이 열쇠를 청해요.");
  PlimMCP::PhoneCard shown{
      .text =
          phrase("%@ %@의 에이전트 %@가 이 Mac의 열쇠를 써요. 내주는 것: 모음 %@, 항목 %@, 이름 보임 %@. 그 Mac의 폰 "
                 "카드에 뜬 번호를 골라요",
                 opening, card.macName, card.agent, listed(card.reach.collections), listed(card.reach.items),
                 card.reach.names ? "✓" : "✗"),
      .note = phrase("번호가 폰에 안 떠 있으면 내가 한 일이 아니니 거절해요")};
  for (const std::string& choice : card.choices) shown.buttons.push_back(PlimWords::phraseOf(choice));
  shown.buttons.push_back(phrase("거절"));
  return shown;
}

PlimMCP::PairAnswer answer(const PlimMCP::PairCard& card, std::optional<int64_t> button) {
  if (!button) return PlimMCP::PairAnswer::timedOut();
  const auto index = static_cast<size_t>(*button);
  return index < card.choices.size() ? PlimMCP::PairAnswer::picked(card.choices[index])
                                     : PlimMCP::PairAnswer::refused();
}

}  // namespace plim_host::PairHost
