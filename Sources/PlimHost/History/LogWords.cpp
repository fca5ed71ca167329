#include "PlimHost/History/LogWords.h"

#include "Base/Text/Text.h"
#include "Base/Time/LocalDate.h"
#include "PlimCore/Person/PromptCard.h"
#include "PlimHost/History/OwnPanel.h"
#include "PlimMCP/Approval/CardWords.h"

namespace plim_host::LogWords {
namespace {

using PlimCore::AgentDeed;
using PlimCore::CardAnswer;
using PlimCore::CardAsk;
using PlimWords::Lang;
using PlimWords::phrase;

constexpr std::string_view between = " · ";

std::string answered(const std::optional<std::string>& answer, Lang lang) {
  return say(answer ? phrase("답: %@", shortened(*answer)) : phrase("답을 기다려요"), lang);
}

}  // namespace

std::string shortened(std::string_view written, size_t limit) {
  const std::string text = PlimMCP::CardWords::straight(std::string(written));
  const std::vector<std::string_view> lines = Base::split(text, '\n');
  const std::string_view first = lines.empty() ? std::string_view() : lines.front();
  if (Base::characters(first) <= limit && first.size() >= Base::trimmed(text).size()) return std::string(first);
  return std::string(Base::first(first, limit)) + "…";
}

std::string time(double at) { return Base::localMinute({at}); }

std::string who(const std::optional<PlimCore::AgentDoor>& door, const std::optional<std::string>& client, Lang lang) {
  const auto words = !door                                 ? phrase("사람")
                     : *door == PlimCore::AgentDoor::local ? phrase("이 Mac 에이전트")
                                                           : phrase("원격으로 온 에이전트");
  return say(words, lang) + (client ? " (" + PlimMCP::CardWords::straight(*client) + ")" : "");
}

std::string title(const PlimCore::AgentAsk& ask, Lang lang) {
  return ask.said(lang) + (ask.subject ? ": " + shortened(*ask.subject) : "");
}

std::string title(const CardAsk& asked, Lang lang) {
  if (const PlimCore::AgentAsk* ask = asked.agent()) return title(*ask, lang);
  if (auto* it = std::get_if<CardAsk::Question>(&asked.value)) return shortened(say(it->text, lang));
  if (auto* it = std::get_if<CardAsk::SignIn>(&asked.value)) return say(phrase("%@에서 연결", it->asker), lang);
  if (auto* it = std::get_if<CardAsk::AgentKey>(&asked.value)) return say(phrase("에이전트 열쇠: %@", it->agent), lang);
  if (auto* it = std::get_if<CardAsk::Handoff>(&asked.value)) {
    return say(phrase("옮기기: %@ → %@ (%@)", it->from, it->to, it->by), lang);
  }
  const auto& prompt = std::get<CardAsk::Prompt>(asked.value);
  return PlimCore::PromptCard::appTitle(prompt.app, lang) + ": " + shortened(prompt.text);
}

std::string outcome(AgentDeed::Outcome outcome, Lang lang) {
  switch (outcome) {
    case AgentDeed::Outcome::done:
      return say(phrase("했어요"), lang);
    case AgentDeed::Outcome::read:
      return say(phrase("읽었어요"), lang);
    case AgentDeed::Outcome::failed:
      return say(phrase("실패했어요"), lang);
    case AgentDeed::Outcome::declined:
      return say(phrase("승인받지 못했어요"), lang);
    case AgentDeed::Outcome::refused:
      return say(phrase("규칙에 막혔어요"), lang);
    case AgentDeed::Outcome::waited:
      return say(phrase("기다렸어요"), lang);
    case AgentDeed::Outcome::asking:
      return say(phrase("승인을 기다렸어요"), lang);
  }
  return {};
}

std::string ending(const CardAnswer& card, Lang lang) {
  switch (card.ending) {
    case CardAnswer::Ending::yes:
      return say(phrase("허용했어요"), lang);
    case CardAnswer::Ending::always:
      return say(phrase("항상 허용했어요"), lang);
    case CardAnswer::Ending::no:
      return say(phrase("거절했어요"), lang);
    case CardAnswer::Ending::timedOut:
      return say(phrase("답 없이 시간이 지났어요"), lang);
    case CardAnswer::Ending::picked:
      return say(phrase("'%@' 골랐어요", card.button ? say(*card.button, lang) : "?"), lang);
  }
  return {};
}

std::string where(const std::string& device, Lang lang) {
  return device == ownPanel ? say(phrase("plim 패널"), lang) : device;
}

std::string line(const PlimCore::PinComment& comment, Lang lang) {
  std::vector<std::string> parts = {time(comment.at)};
  if (comment.appName) parts.push_back(*comment.appName);
  parts.push_back(answered(comment.answer, lang));
  return Base::joined(parts, between);
}

std::string line(const PlimCore::PlimNeed& need, Lang lang) {
  const std::vector<std::string> parts = {time(need.at), who(need.door, need.client, lang),
                                          answered(need.answer, lang)};
  return Base::joined(parts, between);
}

std::string line(const CardAnswer& card, Lang lang) {
  std::vector<std::string> parts = {time(card.at)};
  if (const PlimCore::AgentAsk* ask = card.asked.agent()) parts.push_back(who(ask->door, ask->client, lang));
  if (card.auto_.value_or(false)) {
    parts.push_back(say(phrase("자동 승인"), lang));
  } else if (card.device) {
    parts.push_back(where(*card.device, lang));
  }
  parts.push_back(ending(card, lang));
  return Base::joined(parts, between);
}

std::string line(const AgentDeed& deed, Lang lang) {
  std::vector<std::string> parts = {time(deed.at), who(deed.ask.door, deed.ask.client, lang),
                                    outcome(deed.outcome, lang)};
  if (deed.summary) parts.push_back("“" + shortened(*deed.summary) + "”");
  return Base::joined(parts, between);
}

}  // namespace plim_host::LogWords
