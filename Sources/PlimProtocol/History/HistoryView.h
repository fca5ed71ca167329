#pragma once

#include "PlimProtocol/History/HistoryEntry.h"

/// The answer to whoever looks at the history, with the entry that was opened.
namespace PlimProtocol {

/// The card that a step needed, and its answer.
struct HistoryCard {
  double at = 0;
  std::optional<std::string> asked;
  std::string how;  ///< the answer came
  HistoryMark mark;
  std::optional<std::string> device;
  bool operator==(const HistoryCard&) const = default;
};
BASE_JSON(HistoryCard);

struct HistoryStep {
  enum class Kind { read, command, app, link, pointer, typing, file, vault, other, unknown };

  std::vector<double> times;  ///< several when it was done again at once
  Kind kind = Kind::unknown;
  std::string said;
  std::optional<std::string> subject;
  bool code = false;  ///< the subject is a command
  HistoryMark mark;
  std::optional<HistoryCard> card;
  bool operator==(const HistoryStep&) const = default;
};
constexpr auto textsOf(HistoryStep::Kind) {
  using enum HistoryStep::Kind;
  return Base::texts<HistoryStep::Kind>({{read, "read"},
                                         {command, "command"},
                                         {app, "app"},
                                         {link, "link"},
                                         {pointer, "pointer"},
                                         {typing, "typing"},
                                         {file, "file"},
                                         {vault, "vault"},
                                         {other, "other"},
                                         {unknown, "unknown"}});
}
BASE_JSON(HistoryStep);

struct HistoryChapter {
  std::optional<std::string> said;
  std::vector<HistoryStep> steps;
  bool operator==(const HistoryChapter&) const = default;
};
BASE_JSON(HistoryChapter);

/// A place in a picture, in its pixels.
struct HistoryPin {
  double x = 0, y = 0;
  bool operator==(const HistoryPin&) const = default;
};
BASE_JSON(HistoryPin);

struct HistoryComment {
  std::string text;
  std::string line;                   ///< where it was pinned
  std::optional<Base::Data> picture;  ///< PNG
  std::optional<HistoryPin> pin;
  std::optional<std::string> answer;
  std::optional<double> answeredAt;
  std::string answerTitle;
  bool operator==(const HistoryComment&) const = default;
};
BASE_JSON(HistoryComment);

struct HistoryPart {
  std::string title;
  std::string text;
  bool operator==(const HistoryPart&) const = default;
};
BASE_JSON(HistoryPart);

/// A request to plim's makers.
struct HistoryNeed {
  std::vector<HistoryPart> parts;
  std::optional<std::string> answer;
  std::optional<double> answeredAt;
  std::string answerTitle;
  bool operator==(const HistoryNeed&) const = default;
};
BASE_JSON(HistoryNeed);

/// Of chapters, card, comment and need it has the one for its entry.
struct HistoryDetail {
  HistoryEntry entry;
  std::optional<std::string> whoLine;
  std::optional<std::string> count;
  std::optional<std::vector<HistoryChapter>> chapters;
  std::optional<HistoryCard> card;
  std::optional<HistoryComment> comment;
  std::optional<HistoryNeed> need;
  std::optional<std::string> note;
  bool operator==(const HistoryDetail&) const = default;
};
BASE_JSON(HistoryDetail);

/// The answer to an ask, whole each time.
struct HistoryView {
  std::vector<HistoryEntry> entries;  ///< newest first
  std::optional<HistoryDetail> detail;
  std::vector<HistoryCount> counts;  ///< of all entries, whatever is asked for
  std::optional<std::string> unanswered;
  std::string empty;  ///< to be shown when there are no entries
  HistoryAsk ask;
  bool operator==(const HistoryView&) const = default;
};
BASE_JSON(HistoryView);

}  // namespace PlimProtocol
