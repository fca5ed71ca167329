#include "PlimProtocol/History/HistoryView.h"

namespace PlimProtocol {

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
