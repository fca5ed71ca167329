#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "PlimProtocol/History/LenientValue.h"
#include "PlimWords/Phrase.h"

/// What agents did and what the person was asked, as a list that a device or the desktop shows. Times are seconds since
/// 1970, texts are in the reader's language.
namespace PlimProtocol {

/// Entries that belong together; the first four are offered to the person.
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
constexpr HistoryFilter historyChips[] = {HistoryFilter::cards, HistoryFilter::blocked, HistoryFilter::comments,
                                          HistoryFilter::needs};
std::string titleOf(HistoryFilter filter, PlimWords::Lang lang);

/// How an agent came.
enum class HistoryDoor { mac, remote, unknown };
constexpr auto textsOf(HistoryDoor) {
  return Base::texts<HistoryDoor>(
      {{HistoryDoor::mac, "mac"}, {HistoryDoor::remote, "remote"}, {HistoryDoor::unknown, "unknown"}});
}
std::string nameOf(HistoryDoor door, PlimWords::Lang lang);

/// How something went, with the words for it.
struct HistoryMark {
  enum class Kind {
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
  Kind kind = Kind::unknown;
  std::string said;
  bool operator==(const HistoryMark&) const = default;
};
constexpr auto textsOf(HistoryMark::Kind) {
  using enum HistoryMark::Kind;
  return Base::texts<HistoryMark::Kind>({{allowed, "allowed"},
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
BASE_JSON(HistoryMark);

/// One line of the list.
struct HistoryEntry {
  enum class Kind { run, card, comment, need, unknown };

  std::string id;
  Kind kind = Kind::unknown;
  double at = 0;                ///< when it began
  std::optional<double> until;  ///< a run's last deed
  std::optional<bool> live;     ///< a run that goes on
  std::optional<std::string> who;
  std::optional<HistoryDoor> door;
  std::string title;
  std::optional<std::string> line;
  std::vector<HistoryMark> marks;

  /// The mark that it goes on, and those of how it ended.
  std::optional<HistoryMark> liveMark() const;
  std::vector<HistoryMark> endMarks() const;
  /// For the entry's badge.
  std::string initial() const;
  bool operator==(const HistoryEntry&) const = default;
};
constexpr auto textsOf(HistoryEntry::Kind) {
  using enum HistoryEntry::Kind;
  return Base::texts<HistoryEntry::Kind>(
      {{run, "run"}, {card, "card"}, {comment, "comment"}, {need, "need"}, {unknown, "unknown"}});
}
BASE_JSON(HistoryEntry);

/// What a reader wants to see.
struct HistoryAsk {
  bool watch = false;  ///< now and whenever it changes
  std::optional<HistoryFilter> filter;
  std::optional<std::string> query;
  std::optional<std::string> entry;  ///< to be opened
  bool operator==(const HistoryAsk&) const = default;
};
BASE_JSON(HistoryAsk);

struct HistoryCount {
  HistoryFilter filter = HistoryFilter::unknown;
  int64_t count = 0;
  bool operator==(const HistoryCount&) const = default;
};
BASE_JSON(HistoryCount);

}  // namespace PlimProtocol
