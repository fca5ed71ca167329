#include "Base/Text/Text.h"
#include "PlimCore/Person/PinPicture.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/History/HistoryBook.h"
#include "PlimHost/History/LogWords.h"
#include "PlimMCP/Approval/CardWords.h"

namespace plim_host::HistoryBook {
namespace {

using PlimMCP::CardWords::straight;
using PlimProtocol::HistoryCard;
using PlimProtocol::HistoryDetail;
using PlimProtocol::HistoryStep;

constexpr size_t longestSubject = 300;

std::string whoLine(PlimCore::AgentDoor door, const std::optional<std::string>& client, PlimWords::Lang lang) {
  return LogWords::who(door, {}, lang) + (client ? " · " + straight(*client) : "");
}

HistoryCard cardOf(const PlimCore::CardAnswer& answer, std::optional<std::string> asked, PlimWords::Lang lang) {
  const auto how =
      answer.auto_.value_or(false) ? PlimWords::phrase("자동 승인 (카드 없이)") : PlimWords::phrase("승인 카드");
  const auto device = answer.device ? std::optional(LogWords::where(*answer.device, lang)) : std::nullopt;
  return {answer.at, std::move(asked), say(how, lang), markOf(answer, lang), device};
}

/// Both have the same words.
template <class To, class From>
To sameWord(From from, To otherwise) {
  return Base::fromText<To>(Base::textOf(from)).value_or(otherwise);
}

HistoryStep stepOf(const PlimCore::RunStep& step, PlimWords::Lang lang) {
  const PlimCore::AgentDeed& deed = step.deed;
  HistoryStep shown;
  shown.times = step.times;
  shown.kind = sameWord(PlimCore::deedKind(deed.ask.name), HistoryStep::Kind::other);
  shown.said = deed.ask.said(lang);
  if (deed.ask.subject) shown.subject = LogWords::shortened(*deed.ask.subject, longestSubject);
  shown.code = shown.kind == HistoryStep::Kind::command;
  shown.mark = {sameWord(deed.outcome, HistoryMark::Kind::unknown), LogWords::outcome(deed.outcome, lang)};
  if (step.card) shown.card = cardOf(*step.card, {}, lang);
  return shown;
}

void fill(HistoryDetail& detail, const PlimCore::AgentRun& run, const Reader& reader) {
  detail.whoLine = whoLine(run.door, run.client, reader.lang);
  detail.count = say(PlimWords::phrase("동작 %@", run.deeds.size()), reader.lang);
  detail.chapters.emplace();
  for (const PlimCore::RunChapter& chapter : run.chapters()) {
    PlimProtocol::HistoryChapter shown{chapter.said, {}};
    for (const PlimCore::RunStep& step : chapter.steps) shown.steps.push_back(stepOf(step, reader.lang));
    detail.chapters->push_back(std::move(shown));
  }
  detail.note = say(PlimWords::phrase("입력한 글자와 넣은 값은 남기지 않아요"), reader.lang);
}

void fill(HistoryDetail& detail, const PlimCore::CardAnswer& card, const Reader& reader) {
  if (const PlimCore::AgentAsk* ask = card.asked.agent()) detail.whoLine = whoLine(ask->door, ask->client, reader.lang);
  detail.card = cardOf(card, LogWords::title(card.asked, reader.lang), reader.lang);
}

void fill(HistoryDetail& detail, const PlimCore::PinComment& comment, const Reader& reader) {
  PlimProtocol::HistoryComment& shown = detail.comment.emplace();
  shown.text = comment.text;
  shown.line = placeOf(comment).value_or("");
  std::optional<std::string> picture = comment.picture ? reader.picture(*comment.picture) : std::nullopt;
  if (picture) {
    const auto size = PlimCore::PinMark::sizeOfPNG(*picture);
    const auto place = size ? PlimCore::PinMark::place(comment, *size, reader.policy) : std::nullopt;
    if (place) shown.pin = {place->x, place->y};
    shown.picture = {std::move(*picture)};
  }
  if (comment.answer) shown.answer = straight(*comment.answer);
  shown.answeredAt = comment.answeredAt;
  shown.answerTitle =
      say(comment.answer ? PlimWords::phrase("에이전트의 답") : PlimWords::phrase("답을 기다려요"), reader.lang);
}

void fill(HistoryDetail& detail, const PlimCore::PlimNeed& need, const Reader& reader) {
  using PlimWords::phrase;
  detail.whoLine = whoLine(need.door, need.client, reader.lang);
  detail.need = {
      {{say(phrase("필요한 것"), reader.lang), straight(need.need)},
       {say(phrase("하던 일"), reader.lang), straight(need.doing)},
       {say(phrase("막힌 곳"), reader.lang), straight(need.blocked)}},
      need.answer,
      need.answeredAt,
      say(need.answer ? phrase("plim 개발 쪽의 답") : phrase("답을 기다려요. plim 개발 쪽이 읽고 답하면 여기에 붙어요"),
          reader.lang)};
}

}  // namespace

HistoryDetail detail(const Item& item, const Reader& reader) {
  HistoryDetail detail;
  detail.entry = entry(item, reader);
  std::visit([&](const auto& it) { fill(detail, it, reader); }, item);
  return detail;
}

}  // namespace plim_host::HistoryBook
