#include "PlimProtocol/History/HistoryEntry.h"

#include <algorithm>

#include "Base/Text/Text.h"

namespace PlimProtocol {

using PlimWords::Lang;
using PlimWords::phrase;

constexpr const char* noWords = "–";

std::string titleOf(HistoryFilter filter, Lang lang) {
  switch (filter) {
    case HistoryFilter::cards:
      return say(phrase("승인"), lang);
    case HistoryFilter::blocked:
      return say(phrase("막힌 것"), lang);
    case HistoryFilter::comments:
      return say(phrase("코멘트"), lang);
    case HistoryFilter::needs:
      return say(phrase("개선 요청"), lang);
    case HistoryFilter::unanswered:
      return say(phrase("답을 기다려요"), lang);
    default:
      return noWords;
  }
}

std::string nameOf(HistoryDoor door, Lang lang) {
  if (door == HistoryDoor::unknown) return noWords;
  return say(door == HistoryDoor::mac ? phrase("이 Mac") : phrase("원격"), lang);
}

std::optional<HistoryMark> HistoryEntry::liveMark() const {
  const auto found = std::ranges::find(marks, HistoryMark::Kind::live, &HistoryMark::kind);
  return found == marks.end() ? std::nullopt : std::optional(*found);
}

std::vector<HistoryMark> HistoryEntry::endMarks() const {
  std::vector<HistoryMark> others = marks;
  std::erase_if(others, [](const HistoryMark& each) { return each.kind == HistoryMark::Kind::live; });
  return others;
}

std::string HistoryEntry::initial() const { return Base::upper(Base::first(who.value_or(""), 1)); }

BASE_FIELDS(HistoryMark) {
  field("kind", it.kind);
  field("said", it.said);
}

BASE_FIELDS(HistoryEntry) {
  field("id", it.id);
  field("kind", it.kind);
  field("at", it.at);
  field("until", it.until);
  field("live", it.live);
  field("who", it.who);
  field("door", it.door);
  field("title", it.title);
  field("line", it.line);
  field("marks", it.marks);
}

BASE_FIELDS(HistoryAsk) {
  field("watch", it.watch);
  field("filter", it.filter);
  field("query", it.query);
  field("entry", it.entry);
}

BASE_FIELDS(HistoryCount) {
  field("filter", it.filter);
  field("count", it.count);
}

}  // namespace PlimProtocol
