#include "PlimHost/History/HistoryBook.h"

#include <algorithm>
#include <cmath>

#include "Base/ByKind.h"
#include "Base/Text/Text.h"
#include "Base/UnlessEmpty.h"
#include "PlimCore/Records/AgentWords.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/History/LogWords.h"
#include "PlimMCP/Approval/CardWords.h"

namespace plim_host::HistoryBook {
namespace {

using Base::ByKind;
using PlimCore::AgentDeed;
using PlimCore::AgentRun;
using PlimCore::CardAnswer;
using PlimCore::DeedKind;
using PlimCore::PinComment;
using PlimCore::PlimNeed;
using PlimProtocol::HistoryAsk;
using PlimProtocol::HistoryDoor;
using PlimProtocol::HistoryEntry;
using PlimProtocol::HistoryFilter;
using PlimProtocol::HistoryMark;
using PlimWords::Lang;
using PlimWords::phrase;
using Ending = CardAnswer::Ending;

double timeOf(const Item& item) {
  return std::visit(ByKind{[](const AgentRun& run) { return run.end(); }, [](const auto& it) { return it.at; }}, item);
}

std::string milliseconds(double at) { return std::to_string(std::llround(at * 1000)); }

bool isBlocked(const CardAnswer& card) { return card.ending == Ending::no || card.ending == Ending::timedOut; }
bool isAnswered(const PinComment& comment) { return comment.state == PinComment::State::answered; }
bool isAnswered(const PlimNeed& need) { return need.state == PlimNeed::State::closed; }
bool isByRule(const CardAnswer& card) { return card.auto_.value_or(false); }

void addNew(std::vector<std::string>& texts, std::string text) {
  if (std::ranges::find(texts, text) == texts.end()) texts.push_back(std::move(text));
}

std::string titleOf(const AgentRun& run, Lang lang) {
  std::vector<std::string> texts;
  for (const AgentDeed& deed : run.deeds) {
    if (deed.summary) addNew(texts, LogWords::shortened(*deed.summary));
  }
  if (texts.empty()) {
    for (const AgentDeed& deed : run.deeds) addNew(texts, deed.ask.said(lang));
  }
  return Base::joined(texts, ", ");
}

PlimWords::Phrase wordOf(DeedKind kind) {
  switch (kind) {
    case DeedKind::read:
      return phrase("읽기");
    case DeedKind::command:
      return phrase("명령");
    case DeedKind::app:
      return phrase("앱");
    case DeedKind::link:
      return phrase("링크");
    case DeedKind::pointer:
      return phrase("클릭");
    case DeedKind::typing:
      return phrase("입력");
    case DeedKind::file:
      return phrase("파일");
    case DeedKind::vault:
      return phrase("금고");
    case DeedKind::other:
      break;
  }
  return phrase("기타");
}

std::string tallyOf(const AgentRun& run, Lang lang) {
  std::map<DeedKind, size_t> counts;  // in the order of the kinds
  for (const AgentDeed& deed : run.deeds) counts[PlimCore::deedKind(deed.ask.name)]++;
  std::vector<std::string> parts;
  for (const auto& [kind, count] : counts) parts.push_back(say(wordOf(kind), lang) + " " + std::to_string(count));
  return Base::joined(parts, " · ");
}

std::vector<HistoryMark> marksOf(const AgentRun& run, bool live, Lang lang) {
  std::vector<HistoryMark> marks;
  if (live) marks.push_back({HistoryMark::Kind::live, say(phrase("지금 하는 중"), lang)});
  if (live && run.deeds.back().outcome == AgentDeed::Outcome::asking) {
    marks.push_back({HistoryMark::Kind::asking, say(phrase("승인 기다리는 중"), lang)});
  }
  auto add = [&](HistoryMark::Kind kind, const char* counted, auto count) {
    if (count > 0) marks.push_back({kind, say(PlimWords::Phrase{counted, {count}}, lang)});
  };
  auto cards = [&](auto which) { return std::ranges::count_if(run.cards, which); };
  auto deeds = [&](AgentDeed::Outcome outcome) { return std::ranges::count(run.deeds, outcome, &AgentDeed::outcome); };
  add(HistoryMark::Kind::autoApproved, "자동 승인 %@", cards(isByRule));
  add(HistoryMark::Kind::allowed, "승인 %@",
      cards([](const CardAnswer& card) { return !isByRule(card) && !isBlocked(card); }));
  add(HistoryMark::Kind::declined, "거절 %@", cards([](const auto& card) { return card.ending == Ending::no; }));
  add(HistoryMark::Kind::timedOut, "답 없이 지남 %@",
      cards([](const auto& card) { return card.ending == Ending::timedOut; }));
  add(HistoryMark::Kind::failed, "실패 %@", deeds(AgentDeed::Outcome::failed));
  add(HistoryMark::Kind::refused, "막힘 %@", deeds(AgentDeed::Outcome::refused));
  return marks;
}

HistoryMark answerMark(bool isAnswered, Lang lang) {
  if (isAnswered) return {HistoryMark::Kind::answered, say(phrase("답했어요"), lang)};
  return {HistoryMark::Kind::unanswered, say(phrase("답을 기다려요"), lang)};
}

void setAgent(HistoryEntry& entry, PlimCore::AgentDoor door, const std::optional<std::string>& client, Lang lang) {
  entry.who = PlimMCP::CardWords::straight(PlimCore::AgentWords::name(client.value_or(""), lang));
  entry.door = door == PlimCore::AgentDoor::local ? HistoryDoor::mac : HistoryDoor::remote;
}

void fill(HistoryEntry& entry, const AgentRun& run, const Reader& reader) {
  entry.kind = HistoryEntry::Kind::run;
  entry.at = run.start();
  entry.until = run.end();
  // The clock may have been ahead when it was noted.
  entry.live = run.end() <= reader.now && reader.policy.historyLive >= reader.now - run.end();
  setAgent(entry, run.door, run.client, reader.lang);
  entry.title = titleOf(run, reader.lang);
  entry.line = tallyOf(run, reader.lang);
  entry.marks = marksOf(run, *entry.live, reader.lang);
}

void fill(HistoryEntry& entry, const CardAnswer& card, const Reader& reader) {
  entry.kind = HistoryEntry::Kind::card;
  entry.at = card.at;
  if (const PlimCore::AgentAsk* ask = card.asked.agent()) setAgent(entry, ask->door, ask->client, reader.lang);
  entry.title = LogWords::title(card.asked, reader.lang);
  if (isByRule(card)) {
    entry.line = say(phrase("카드 없이 자동 승인"), reader.lang);
  } else if (card.device) {
    entry.line = say(phrase("%@에서", LogWords::where(*card.device, reader.lang)), reader.lang);
  }
  entry.marks = {markOf(card, reader.lang)};
}

void fill(HistoryEntry& entry, const PinComment& comment, const Reader& reader) {
  entry.kind = HistoryEntry::Kind::comment;
  entry.at = comment.at;
  entry.title = LogWords::shortened(comment.text);
  entry.line = placeOf(comment);
  entry.marks = {answerMark(isAnswered(comment), reader.lang)};
}

void fill(HistoryEntry& entry, const PlimNeed& need, const Reader& reader) {
  entry.kind = HistoryEntry::Kind::need;
  entry.at = need.at;
  setAgent(entry, need.door, need.client, reader.lang);
  entry.title = LogWords::shortened(need.need);
  entry.line = LogWords::shortened(need.doing);
  entry.marks = {answerMark(isAnswered(need), reader.lang)};
}

/// The query is in lower case.
bool holds(const Item& item, const std::string& query, Lang lang) {
  auto has = [&](std::string_view text) { return Base::lower(text).find(query) != std::string::npos; };
  auto hasAny = [&](const std::optional<std::string>& text) { return text && has(*text); };
  const std::string byRule = say(phrase("자동 승인"), lang);
  return std::visit(ByKind{[&](const AgentRun& run) {
                             return std::ranges::any_of(run.deeds,
                                                        [&](const AgentDeed& deed) {
                                                          return has(deed.ask.said(lang)) || hasAny(deed.ask.subject) ||
                                                                 hasAny(deed.summary);
                                                        }) ||
                                    has(PlimCore::AgentWords::name(run.client.value_or(""), lang)) ||
                                    (std::ranges::any_of(run.cards, isByRule) && has(byRule));
                           },
                           [&](const CardAnswer& card) {
                             return has(LogWords::title(card.asked, lang)) || (isByRule(card) && has(byRule));
                           },
                           [&](const PinComment& comment) {
                             return has(comment.text) || hasAny(comment.answer) || hasAny(comment.appName);
                           },
                           [&](const PlimNeed& need) {
                             return has(need.need) || has(need.doing) || has(need.blocked) || hasAny(need.answer);
                           }},
                    item);
}

std::optional<std::string> unanswered(const Logs& logs, Lang lang) {
  std::vector<std::string> parts;
  auto open = [](const auto& all) {
    return std::ranges::count_if(all, [](const auto& it) { return !isAnswered(it); });
  };
  if (const auto count = open(logs.comments)) parts.push_back(say(phrase("코멘트 %@", count), lang));
  if (const auto count = open(logs.needs)) parts.push_back(say(phrase("개선 요청 %@", count), lang));
  return Base::unlessEmpty(Base::joined(parts, ", "));
}

PlimWords::Phrase nothing(const HistoryAsk& ask, const std::string& query) {
  if (!query.empty()) return phrase("'%@'에 맞는 내역이 없어요", query);
  switch (ask.filter.value_or(HistoryFilter::unknown)) {
    case HistoryFilter::cards:
      return phrase("에이전트나 연결이 승인을 물으면 어떻게 답했는지 여기에 남아요");
    case HistoryFilter::blocked:
      return phrase("실패하거나 막힌 일이 없어요");
    case HistoryFilter::comments:
      return phrase("메뉴 막대의 코멘트 남기기로 화면의 한 곳을 짚어 남기면, 에이전트가 읽고 여기에 답해요");
    case HistoryFilter::needs:
      return phrase("에이전트가 plim에 막히거나 없는 기능이 필요하면 여기에 남기고, plim 개발 쪽이 읽고 답해요");
    case HistoryFilter::unanswered:
      return phrase("답을 기다리는 것이 없어요");
    case HistoryFilter::unknown:
      break;
  }
  return phrase("에이전트가 이 Mac을 읽거나 움직이면 여기에 남아요. 입력한 글자와 값은 남기지 않아요");
}

}  // namespace

std::vector<Item> items(const Logs& logs, const PlimCore::Policy& policy) {
  PlimCore::AgentRuns::Cut cut = PlimCore::AgentRuns::runs(logs.deeds, logs.cards, policy.historyRunGap);
  std::vector<Item> items;
  auto add = [&](auto& all) { items.insert(items.end(), all.begin(), all.end()); };
  add(cut.runs);
  add(cut.loose);
  add(logs.comments);
  add(logs.needs);
  std::ranges::stable_sort(items, std::ranges::greater(), timeOf);
  return items;
}

std::string idOf(const Item& item) {
  return std::visit(ByKind{[](const AgentRun& run) { return run.id(); },
                           [](const CardAnswer& card) { return "card." + milliseconds(card.at); },
                           [](const PinComment& comment) { return "comment." + comment.id; },
                           [](const PlimNeed& need) { return "need." + need.id; }},
                    item);
}

std::set<HistoryFilter> filtersOf(const Item& item) {
  using enum HistoryFilter;
  using Filters = std::set<HistoryFilter>;
  return std::visit(
      ByKind{[](const AgentRun& run) {
               Filters its;
               if (!run.cards.empty()) its.insert(cards);
               if (std::ranges::any_of(run.deeds, &AgentDeed::blocked) || std::ranges::any_of(run.cards, isBlocked)) {
                 its.insert(blocked);
               }
               return its;
             },
             [](const CardAnswer& card) {
               return isBlocked(card) ? Filters{cards, blocked} : Filters{cards};
             },
             [](const PinComment& comment) {
               return isAnswered(comment) ? Filters{comments} : Filters{comments, unanswered};
             },
             [](const PlimNeed& need) {
               return isAnswered(need) ? Filters{needs} : Filters{needs, unanswered};
             }},
      item);
}

HistoryMark markOf(const CardAnswer& card, Lang lang) {
  if (isByRule(card)) {
    const bool picked = card.ending == Ending::picked && card.button;
    return {HistoryMark::Kind::autoApproved, picked
                                                 ? say(phrase("'%@' 자동으로 골랐어요", say(*card.button, lang)), lang)
                                                 : say(phrase("자동 승인했어요"), lang)};
  }
  HistoryMark::Kind kind = HistoryMark::Kind::allowed;
  if (card.ending == Ending::no) kind = HistoryMark::Kind::declined;
  if (card.ending == Ending::timedOut) kind = HistoryMark::Kind::timedOut;
  if (card.ending == Ending::picked) kind = HistoryMark::Kind::done;
  return {kind, LogWords::ending(card, lang)};
}

std::optional<std::string> placeOf(const PinComment& comment) {
  std::vector<std::string> parts;
  for (const auto* part : {&comment.appName, &comment.device, &comment.screen}) {
    if (*part) parts.push_back(**part);
  }
  return Base::unlessEmpty(Base::joined(parts, " · "));
}

HistoryEntry entry(const Item& item, const Reader& reader) {
  HistoryEntry entry;
  entry.id = idOf(item);
  std::visit([&](const auto& it) { fill(entry, it, reader); }, item);
  return entry;
}

PlimProtocol::HistoryView view(const Logs& logs, const HistoryAsk& ask, const Reader& reader) {
  const std::vector<Item> all = items(logs, reader.policy);
  const std::string query = Base::lower(Base::trimmed(ask.query.value_or("")));
  const auto most = static_cast<size_t>(reader.policy.historyEntriesShown);
  PlimProtocol::HistoryView view;
  std::map<HistoryFilter, int64_t> counts;
  for (const Item& item : all) {
    const std::set<HistoryFilter> filters = filtersOf(item);
    for (HistoryFilter filter : filters) counts[filter]++;
    if (ask.entry && !view.detail && idOf(item) == *ask.entry) view.detail = detail(item, reader);
    if (view.entries.size() == most || (ask.filter && !filters.contains(*ask.filter))) continue;
    if (query.empty() || holds(item, query, reader.lang)) view.entries.push_back(entry(item, reader));
  }
  for (HistoryFilter chip : PlimProtocol::historyChips) view.counts.push_back({chip, counts[chip]});
  view.unanswered = unanswered(logs, reader.lang);
  view.empty = say(nothing(ask, query), reader.lang);
  view.ask = ask;
  return view;
}

}  // namespace plim_host::HistoryBook
