#include "PlimMCP/VaultInputService/VaultInputCards.h"

#include "Base/Text/Text.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Approval/CardWords.h"
#include "PlimMCP/Approval/PhoneConfirmer.h"

namespace PlimMCP {
namespace {

using Code = VaultInputError::Code;
using PlimCore::VaultSite;
using PlimWords::Phrase;
using PlimWords::phrase;

constexpr int64_t save = 1;  // the other button declines

Phrase collectionsText(const VaultInputScope& scope) {
  if (scope.collections.empty()) return phrase("모음 없음");
  return phrase("%@", "• " + Base::joined(scope.collections, "\n• "));
}

Phrase placeText(const PlimCore::VaultPlace& place) {
  if (const std::string* app = place.bundleID()) return phrase("앱: %@", *app);
  const std::string origin = place.site()->origin.text();
  return place.site()->match == VaultSite::Match::host ? phrase("이 호스트와 포트: %@", origin)
                                                       : phrase("같은 사이트의 모든 호스트: %@", origin);
}

Phrase placesText(const VaultInputScope& scope) {
  if (scope.places.empty()) return phrase("사용 장소 제한 없음");
  Phrase text = placeText(scope.places.front());
  for (size_t at = 1; at < scope.places.size(); at++) text = phrase("%@\n%@", text, placeText(scope.places[at]));
  return text;
}

Phrase agentsText(const VaultInputScope& scope) {
  return scope.agents == PlimCore::VaultAgents::local ? phrase("이 Mac의 에이전트만, 각 열쇠의 허용 범위 안에서")
                                                      : phrase("로컬·원격 에이전트, 각 열쇠의 허용 범위 안에서");
}

PhoneCard cardOf(const VaultInputCard& card) {
  return {.text = card.text,
          .buttons = {phrase("거절"), phrase("새 값 저장")},
          .note = phrase(
              "값은 이 금고에만 저장하고 화면에 넣지 않아요. 저장은 사용 허락이 아니며, 나중에 쓸 때 다시 권한을 "
              "확인해요. 에이전트에게 값은 보내지 않아요."),
          .said = card.said};
}

VaultInputDecision decisionOf(std::optional<PhoneConfirmer::Tap> tap) {
  if (tap && tap->button == save) return {std::move(tap->text).value_or("")};
  if (tap) return {VaultInputDecision::Declined()};
  return {VaultInputDecision::Expired()};
}

}  // namespace

VaultInputCard VaultInputCard::of(const About& about, const PlimCore::SecretFilter& filter,
                                  const PlimCore::ToolPolicy& policy) {
  const VaultInputRequest::Ask* ask = about.input.ask();
  const VaultInputScope* scope = ask ? ask->change.newValue() : nullptr;
  if (!scope) throw VaultInputError(Code::unsupported);
  if (*scope != about.scope) throw VaultInputError(Code::scopeChanged);
  if (about.owner.empty() || about.requester.empty() || about.storeTitle.key.empty()) {
    throw VaultInputError(Code::badArguments);
  }
  return {.input = about.input,
          .owner = about.owner,
          .text = phrase(
              "%@ (열쇠 %@)의 새 비밀 값 저장 요청\n금고: %@\n이름: %@\n종류: 값\n모음:\n%@\n사용 장소:\n%@\n접근: %@\n"
              "같은 이름이 있으면 저장하지 않아요.",
              CardWords::straight(about.requester), about.owner, about.storeTitle, about.scope.name,
              collectionsText(about.scope), placesText(about.scope), agentsText(about.scope)),
          .said = AgentCardText::said(ask->why, filter, policy.agentWhyChars)};
}

VaultInputDecision VaultInputCards::ask(const std::string& operationID, const VaultInputCard& card) {
  const VaultInputDecision expired{VaultInputDecision::Expired()};
  const std::stop_token caller = Base::currentStop();
  Base::Monitor::Hold hold(monitor_);
  if (caller.stop_requested()) ended_.insert(operationID);
  if (ended_.contains(operationID)) return expired;
  const auto [found, isFirst] = pending_.try_emplace(operationID);
  if (isFirst) found->second = std::make_shared<Pending>(Pending{card});
  const std::shared_ptr<Pending> pending = found->second;
  if (pending->card != card) return expired;

  const std::stop_callback withCaller(caller, [&] { pending->stop.request_stop(); });
  if (isFirst) {
    VaultInputDecision decision = hold.away([&] {
      const auto stopping = Base::stoppingWith(pending->stop.get_token());
      return decisionOf(confirmer_.askSecureInput(cardOf(card), wait_));
    });
    pending->decision = pending->stop.stop_requested() ? expired : std::move(decision);
    ended_.insert(operationID);
    pending_.erase(operationID);
    hold.changed();
  } else {
    hold.wait([&] { return pending->decision.has_value(); }, {});
  }
  return *pending->decision;
}

void VaultInputCards::withdraw(const std::string& operationID) {
  Base::Monitor::Hold hold(monitor_);
  ended_.insert(operationID);
  const auto found = pending_.find(operationID);
  if (found == pending_.end()) return;
  const std::shared_ptr<Pending> pending = found->second;
  pending->stop.request_stop();
  hold.wait([&] { return pending->decision.has_value(); }, {});
}

}  // namespace PlimMCP
