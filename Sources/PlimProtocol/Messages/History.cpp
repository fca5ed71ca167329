#include "PlimProtocol/Messages/History.h"

namespace PlimProtocol {
namespace {

constexpr std::string_view unsaid = "–";

template <class Word>
void readWord(Word& word, const Base::JSON& json) {
  if (!json.string()) Base::Records::wrongKind("text", json);
  word = Base::fromText<Word>(*json.string()).value_or(Word::unknown);
}

}  // namespace

#define PLIM_LENIENT(Word)                                                                                       \
  Base::JSON recordToJSON(const Word& word, const Base::JSONForm&) { return Base::JSON(Base::textOf(word)); }    \
  void recordFromJSON(Word& word, const Base::JSON& json, const Base::JSONForm&) { return readWord(word, json); }
PLIM_LENIENT(HistoryFilter)
PLIM_LENIENT(HistoryDoor)
PLIM_LENIENT(HistoryKind)
PLIM_LENIENT(HistoryMarkKind)
PLIM_LENIENT(HistoryStepKind)
#undef PLIM_LENIENT

std::string titleOf(HistoryFilter filter, PlimWords::Lang lang) {
  using PlimWords::phrase;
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
    case HistoryFilter::unknown:
      break;
  }
  return std::string(unsaid);
}

std::string said(HistoryDoor door, PlimWords::Lang lang) {
  if (door == HistoryDoor::unknown) return std::string(unsaid);
  return say(door == HistoryDoor::mac ? PlimWords::phrase("이 Mac") : PlimWords::phrase("원격"), lang);
}

BASE_FIELDS(HistoryAsk) {
  field("watch", it.watch);
  field("filter", it.filter);
  field("query", it.query);
  field("entry", it.entry);
}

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

BASE_FIELDS(HistoryCount) {
  field("filter", it.filter);
  field("count", it.count);
}

BASE_FIELDS(HistoryCard) {
  field("at", it.at);
  field("asked", it.asked);
  field("how", it.how);
  field("mark", it.mark);
  field("device", it.device);
}

BASE_FIELDS(HistoryStep) {
  field("times", it.times);
  field("kind", it.kind);
  field("said", it.said);
  field("subject", it.subject);
  field("code", it.code);
  field("mark", it.mark);
  field("card", it.card);
}

BASE_FIELDS(HistoryChapter) {
  field("said", it.said);
  field("steps", it.steps);
}

BASE_FIELDS(HistoryPin) {
  field("x", it.x);
  field("y", it.y);
}

BASE_FIELDS(HistoryComment) {
  field("text", it.text);
  field("line", it.line);
  field("picture", it.picture);
  field("pin", it.pin);
  field("answer", it.answer);
  field("answeredAt", it.answeredAt);
  field("answerTitle", it.answerTitle);
}

BASE_FIELDS(HistoryPart) {
  field("title", it.title);
  field("text", it.text);
}

BASE_FIELDS(HistoryNeed) {
  field("parts", it.parts);
  field("answer", it.answer);
  field("answeredAt", it.answeredAt);
  field("answerTitle", it.answerTitle);
}

BASE_FIELDS(HistoryDetail) {
  field("entry", it.entry);
  field("whoLine", it.whoLine);
  field("count", it.count);
  field("chapters", it.chapters);
  field("card", it.card);
  field("comment", it.comment);
  field("need", it.need);
  field("note", it.note);
}

BASE_FIELDS(HistoryView) {
  field("entries", it.entries);
  field("detail", it.detail);
  field("counts", it.counts);
  field("unanswered", it.unanswered);
  field("empty", it.empty);
  field("ask", it.ask);
}

}  // namespace PlimProtocol
