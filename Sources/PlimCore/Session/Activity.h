#pragma once

#include <cstdint>
#include <initializer_list>
#include <limits>
#include <memory>
#include <optional>
#include <string>
#include <variant>

#include "Base/Time/Clock.h"

namespace PlimCore {

/// What somebody does at this computer.
enum class Deed {
  // The person, with their hands.
  writes,    ///< a key that works in a text
  confirms,  ///< Return, which starts programs too
  picks,     ///< a click, a shortcut, a touch on their phone: it may bring another window to the front
  moves,     ///< the pointer, or holds something down
  chooses,   ///< from a list of windows, which shows until they let go of a key
  uses,      ///< a window, with any of these but `moves`
  presses,   ///< a key or button of this computer's own devices, as no program does
  returns,   ///< to work after a rest
  // Agents.
  works,  ///< in an application of the screen
  runs,   ///< a shell command; its place is the moment that the windows tell which it asks for
  takes,  ///< the keyboard from the person, through an application
  opens,  ///< a window, by a command
};

/// For how long a deed tells something about what happens after it, in seconds.
struct ActivitySpans {
  double click = 0.5;     ///< until a window is in front that the person chose
  double aim = 1;         ///< in which the person clicks on what was there before a window came up
  double launch = 1;      ///< until a program runs that their click or Return starts, however long its window takes
  double start = 3;       ///< until its window shows
  double lateStart = 10;  ///< the same where it waited for something, as in a line of commands
  double firstKey = 1;    ///< until an agent's step sends its first key
  double step = 1;        ///< until one has brought up what it does at once, as a menu
  double cover = 3;       ///< the same for a step behind the person, whose window that may cover
  double command = 3;     ///< until a program has shown what an agent's command asked it for
  double agent = 120;     ///< in which an application may still bring up something for an agent that worked there
  double effect = 10;     ///< in which what an agent did may have its effect, as when an editor saves by itself
  double unheard = 0.1;   ///< until this program hears of a press of which the display server knows
  double forgotten = 60;  ///< without their hands, and a menu that they opened is nobody's any more
  double tick = 0.02;     ///< by which two clocks may differ
};
inline constexpr ActivitySpans activitySpans;

/// Who did what last, and where: the one book of it, with one clock. Any thread.
class Activity {
 public:
  static constexpr double never = -std::numeric_limits<double>::infinity();

  /// An application, or the number of a window or moment.
  using Place = std::variant<std::monostate, std::string, uint32_t>;

  explicit Activity(const Base::Clock& clock = Base::monotonicClock());
  ~Activity();

  double now() const { return clock_.now(); }
  void note(Deed what, const Place& where = {}) { note(what, where, now()); }
  void note(Deed what, const Place& where, double at);
  /// It goes on until what this gives is gone, which may outlive the book.
  [[nodiscard]] std::shared_ptr<const void> begin(Deed what, const Place& where = {});

  /// When one of these was done last, which is now while it goes on; in any place unless one is named.
  double last(std::initializer_list<Deed> which, const Place& where = {}) const;
  /// When the last of them began.
  double begun(std::initializer_list<Deed> which, const Place& where = {}) const;

 private:
  struct Book;
  const Base::Clock& clock_;
  const std::shared_ptr<Book> book_;
};

}  // namespace PlimCore
