#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimWords/Phrase.h"

/// What agents did and what the person was asked, as devices read it. Times are seconds since 1970. Texts are said in the
/// reader's language. A word that a newer side wrote reads as `unknown`.
namespace PlimProtocol {

enum class HistoryFilter { cards, blocked, comments, needs, unanswered, unknown };
constexpr auto textsOf(HistoryFilter) {
  using enum HistoryFilter;
  return Base::texts<HistoryFilter>({{cards, "cards"},
                                     {blocked, "blocked"},
                                     {comments, "comments"},
                                     {needs, "needs"},
                                     {unanswered, "unanswered"},
                                     {unknown, "unknown"}});
}
/// Those that are offered, in their order.
inline constexpr std::array historyChips = {HistoryFilter::cards, HistoryFilter::blocked, HistoryFilter::comments,
                                            HistoryFilter::needs};
std::string titleOf(HistoryFilter filter, PlimWords::Lang lang);

enum class HistoryDoor { mac, remote, unknown };
constexpr auto textsOf(HistoryDoor) {
  return Base::texts<HistoryDoor>(
      {{HistoryDoor::mac, "mac"}, {HistoryDoor::remote, "remote"}, {HistoryDoor::unknown, "unknown"}});
}
std::string said(HistoryDoor door, PlimWords::Lang lang);

enum class HistoryKind { run, card, comment, need, unknown };
constexpr auto textsOf(HistoryKind) {
  using enum HistoryKind;
  return Base::texts<HistoryKind>(
      {{run, "run"}, {card, "card"}, {comment, "comment"}, {need, "need"}, {unknown, "unknown"}});
}

/// How something ended, or how it stands.
enum class HistoryMarkKind {
  allowed,
  declined,
  timedOut,
  failed,
  refused,
  read,
  done,
  waited,
  asking,
  live,
  unanswered,
  answered,
  unknown,
  autoApproved
};
constexpr auto textsOf(HistoryMarkKind) {
  using enum HistoryMarkKind;
  return Base::texts<HistoryMarkKind>({{allowed, "allowed"},
                                       {declined, "declined"},
                                       {timedOut, "timedOut"},
                                       {failed, "failed"},
                                       {refused, "refused"},
                                       {read, "read"},
                                       {done, "done"},
                                       {waited, "waited"},
                                       {asking, "asking"},
                                       {live, "live"},
                                       {unanswered, "unanswered"},
                                       {answered, "answered"},
                                       {unknown, "unknown"},
                                       {autoApproved, "auto_approved"}});
}

enum class HistoryStepKind { read, command, app, link, pointer, typing, file, vault, other, unknown };
constexpr auto textsOf(HistoryStepKind) {
  using enum HistoryStepKind;
  return Base::texts<HistoryStepKind>({{read, "read"},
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

BASE_JSON(HistoryFilter);
BASE_JSON(HistoryDoor);
BASE_JSON(HistoryKind);
BASE_JSON(HistoryMarkKind);
BASE_JSON(HistoryStepKind);

/// What a device wants to see.
struct HistoryAsk {
  bool watch = false;  ///< now and after each change; false ends it
  std::optional<HistoryFilter> filter;
  std::optional<std::string> query;
  std::optional<std::string> entry;  ///< the one to open
  bool operator==(const HistoryAsk&) const = default;
};
BASE_JSON(HistoryAsk);

struct HistoryMark {
  HistoryMarkKind kind = HistoryMarkKind::unknown;
  std::string said;
  bool operator==(const HistoryMark&) const = default;
};
BASE_JSON(HistoryMark);

struct HistoryEntry {
  std::string id;
  HistoryKind kind = HistoryKind::unknown;
  double at = 0;
  std::optional<double> until;  ///< of a run
  std::optional<bool> live;     ///< of a run: it goes on
  std::optional<std::string> who;
  std::optional<HistoryDoor> door;
  std::string title;
  std::optional<std::string> line;
  std::vector<HistoryMark> marks;
  bool operator==(const HistoryEntry&) const = default;
};
BASE_JSON(HistoryEntry);

struct HistoryCount {
  HistoryFilter filter = HistoryFilter::unknown;
  int64_t count = 0;
  bool operator==(const HistoryCount&) const = default;
};
BASE_JSON(HistoryCount);

struct HistoryCard {
  double at = 0;
  std::optional<std::string> asked;
  std::string how;
  HistoryMark mark;
  std::optional<std::string> device;
  bool operator==(const HistoryCard&) const = default;
};
BASE_JSON(HistoryCard);

struct HistoryStep {
  std::vector<double> times;  ///< several when it was done again at once
  HistoryStepKind kind = HistoryStepKind::unknown;
  std::string said;
  std::optional<std::string> subject;
  bool code = false;  ///< the subject is a command
  HistoryMark mark;
  std::optional<HistoryCard> card;
  bool operator==(const HistoryStep&) const = default;
};
BASE_JSON(HistoryStep);

struct HistoryChapter {
  std::optional<std::string> said;
  std::vector<HistoryStep> steps;
  bool operator==(const HistoryChapter&) const = default;
};
BASE_JSON(HistoryChapter);

/// As shares of the picture's width and height.
struct HistoryPin {
  double x = 0, y = 0;
  bool operator==(const HistoryPin&) const = default;
};
BASE_JSON(HistoryPin);

struct HistoryComment {
  std::string text;
  std::string line;  ///< where it was left
  std::optional<Base::Data> picture;
  std::optional<HistoryPin> pin;
  std::optional<std::string> answer;
  std::optional<double> answeredAt;
  std::string answerTitle;
  bool operator==(const HistoryComment&) const = default;
};
BASE_JSON(HistoryComment);

struct HistoryPart {
  std::string title, text;
  bool operator==(const HistoryPart&) const = default;
};
BASE_JSON(HistoryPart);

struct HistoryNeed {
  std::vector<HistoryPart> parts;
  std::optional<std::string> answer;
  std::optional<double> answeredAt;
  std::string answerTitle;
  bool operator==(const HistoryNeed&) const = default;
};
BASE_JSON(HistoryNeed);

/// One entry, opened. It has chapters, a card, a comment or a need, by its kind.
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

struct HistoryView {
  std::vector<HistoryEntry> entries;  ///< newest first
  std::optional<HistoryDetail> detail;
  std::vector<HistoryCount> counts;  ///< of the whole history, one for each chip
  std::optional<std::string> unanswered;
  std::string empty;  ///< what to say when there are no entries
  HistoryAsk ask;     ///< that this answers
  bool operator==(const HistoryView&) const = default;
};
BASE_JSON(HistoryView);

}  // namespace PlimProtocol
