#pragma once

#include <cstdint>
#include <functional>
#include <limits>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "PlimCore/Person/PersonCardID.h"
#include "PlimMCP/Approval/PhoneCard.h"
#include "PlimMCP/Approval/SignInCard.h"

namespace PlimMCP {

/// A question of an agent or of the host, or of somebody who wants to come in, to have a key or to move a secret.
using DeskCard = std::variant<PhoneCard, SignInCard>;

/// The one owner of all that the person is asked now: it counts the cards, numbers them, shows them, and ends each
/// exactly once. Any thread may call; nothing here waits.
class CardDesk {
 public:
  /// So many cards of each kind can be open at once for one asker, and in all: nobody answers more, and who asks
  /// without end keeps the others from their answers.
  static constexpr size_t mostOfOne = 10, mostInAll = 50;

  /// References outlive the desk. The functions return at once and call nothing of it.
  struct Services {
    const Base::Clock& clock;
    std::function<void(const DeskCard&)> show;  ///< puts a card before the person, wherever they can see one
    std::function<void(int64_t number)> gone;   ///< takes it away
    /// Whether somebody sees the cards that are shown: a device, or a window of this machine. Missing: always.
    std::function<bool()> isSeen = {};
    // Numbers that no earlier run has reached.
    int64_t firstConfirm = PlimCore::PersonCardID::confirmBase;
    int64_t firstSignIn = 1;
  };

  /// A pressed button. One that the card does not have counts as its no, and is `noButton` where it has none.
  struct Tap {
    static constexpr int64_t noButton = -1;

    int64_t button = 0;
    std::optional<std::string> text = {};    ///< what the person typed, on a card that takes something
    std::optional<std::string> device = {};  ///< on which they answered
    std::optional<std::string> key = {};     ///< of that device, where it is a paired one
    bool operator==(const Tap&) const = default;
  };
  struct End {
    enum class Way { answered, timedOut, withdrawn, unseen };

    int64_t id = 0;
    Way way = Way::timedOut;
    Tap tap = {};           ///< when it was answered
    bool wasShown = false;  ///< at any time

    std::optional<Tap> answer() const { return way == Way::answered ? std::optional(tap) : std::nullopt; }
  };

  /// How a card is asked.
  struct Asking {
    double life = 0;                       ///< seconds, from when it is shown
    std::string by = {};                   ///< whom the limits count; nobody when empty
    bool later = false;                    ///< it is up only once `show` is called
    bool waits = false;                    ///< it stays open while nobody sees it: a device may come
    bool elsewhere = false;                ///< it can be answered elsewhere as well, until `onlyHere`
    bool inLine = false;                   ///< one of these is up at a time, and each lives from the start
    std::optional<double> onDevices = {};  ///< for so many seconds at most it is up
    /// In the line: whether somebody waits for the answer within a request. They go first.
    std::function<bool()> isAwaited = {};
    /// Called once, on any thread, unless `forget` came before.
    std::function<void(const End&)> ended = {};
    const void* owner = nullptr;  ///< for `forget`
  };
  struct Asked {
    int64_t id = 0;    ///< the number under which it is shown first
    double until = 0;  ///< on the clock
    std::shared_ptr<const Base::Answer<End>> end;
  };

  explicit CardDesk(Services services);

  /// Throws CannotAsk when too many are open.
  Asked ask(DeskCard card, Asking how);
  void show(int64_t id);
  /// It cannot be answered elsewhere any more: it ends when nobody sees it either.
  void onlyHere(int64_t id);
  /// False when no such card is open, or was answered before. `number` is the one under which it is shown now.
  bool answer(int64_t number, int64_t button, std::optional<std::string> text = {},
              std::optional<std::string> device = {}, std::optional<std::string> key = {});
  /// The same from elsewhere, where the card stands as it was asked: it may have been renewed since.
  bool answerElsewhere(int64_t id, int64_t button, std::string by);
  bool withdraw(int64_t id);
  /// Withdraws it after so many seconds, or not any more when they are missing.
  void withdrawIn(int64_t id, std::optional<double> seconds);
  /// Takes a card away and shows it afresh: what somebody answers to it as it was does not count.
  void renew(int64_t number);
  /// Until when an open card can be answered at most, as things stand.
  std::optional<double> lastMoment(int64_t id);

  bool isSeen() const { return !services_.isSeen || services_.isSeen(); }
  /// Whether the person is asked anything, be it next.
  bool hasCards();
  /// A number that no card will have.
  int64_t spareNumber();
  /// Drops an owner's cards, and returns once nothing of them is told any more.
  void forget(const void* owner);

 private:
  static constexpr double never = std::numeric_limits<double>::infinity();

  struct Entry {
    int64_t id = 0;
    int64_t number = 0;
    DeskCard card;
    Asking how;
    std::shared_ptr<Base::Answer<End>> end;
    double until = 0;
    bool waiting = true;  ///< to be shown
    bool shown = false;
    bool wasShown = false;
    double leaves = never;     ///< when it is taken away, though it may stay open
    double withdrawn = never;  ///< when it will be
  };
  struct Over {
    Entry entry;
    End end;
  };
  using Hold = Base::Monitor::Hold;

  /// Does something to the open cards, and tells of those that ended with it once others may go on.
  template <class Work>
  auto change(Work work);
  void tell(std::vector<Over> over);
  void keepTime();

  int64_t takeNumber(bool isSignIn) HOLDING(monitor_);
  void checkRoom(const std::string& by, bool isSignIn) const HOLDING(monitor_);
  Entry* find(int64_t id) HOLDING(monitor_);
  bool endUnseen(const Entry& entry) HOLDING(monitor_);
  bool put(Entry& entry) HOLDING(monitor_);
  void takeAway(Entry& entry) HOLDING(monitor_);
  void finish(int64_t id, End::Way way, Tap tap) HOLDING(monitor_);
  void advance() HOLDING(monitor_);
  Entry* nextInLine() HOLDING(monitor_);
  bool endLate() HOLDING(monitor_);
  static bool isAwaited(const Entry& entry) { return entry.how.isAwaited && entry.how.isAwaited(); }
  static double endOf(const Entry& entry);
  double nextMoment() const HOLDING(monitor_);

  const Services services_;
  Base::Monitor monitor_;
  std::vector<Entry> open_ GUARDED_BY(monitor_);  // oldest first
  std::vector<Over> over_ GUARDED_BY(monitor_);   // not told yet
  int telling_ GUARDED_BY(monitor_) = 0;
  int64_t nextConfirm_ GUARDED_BY(monitor_), nextSignIn_ GUARDED_BY(monitor_);
  Base::Task time_;  // ends first
};

}  // namespace PlimMCP
