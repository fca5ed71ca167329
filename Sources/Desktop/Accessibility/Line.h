#pragma once

#include <atomic>
#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <type_traits>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "Desktop/Accessibility/Element.h"
#include "Desktop/Accessibility/Habits.h"
#include "Desktop/Accessibility/Hidden.h"
#include "Desktop/Accessibility/OpenAct.h"
#include "Desktop/Accessibility/Wire.h"

namespace Desktop {

/// The way to the accessibility bus, with what is known of the programs there. Any thread.
class Line {
 public:
  /// Null where there is no such bus. `timeout`: seconds that a program may take to answer.
  static std::shared_ptr<Line> open(double timeout);
  ~Line();

  bool alive() const { return alive_; }
  double timeout() const { return timeout_; }

  /// A wire for one conversation; null when the bus is gone. `giveBack` it when nothing is under way on it any more.
  std::unique_ptr<Wire> wire();
  void giveBack(std::unique_ptr<Wire> wire);

  /// Whether the program let the time limit pass and has not answered since.
  bool silent(const std::string& program);
  /// Whether a silent program may be waited for again: for as long as somebody has just waited in vain, nobody does.
  bool mayBeTried(const std::string& program) const;
  /// Notes that it did, and asks it something of which the answer takes that back.
  void fellSilent(const std::string& program);
  /// Notes that a silent program answers again.
  void spoke(const std::string& program);

  /// Acts that programs may still be within. Those left at the end of the line are let go.
  void keep(OpenAct act);
  std::vector<OpenAct> takeOpenActs();

  /// What is known of a program.
  struct Known {
    // Facts that never change.
    std::optional<int32_t> pid;
    const Habits* habits = nullptr;      ///< those of its toolkit
    std::optional<std::string> address;  ///< where it can be reached past the bus; empty when it cannot

    std::optional<Element> focused;   ///< what last said that it got the keyboard, or was given it
    std::optional<Element> unlisted;  ///< the dialog that was last found though the program does not list it
    /// A list or sheet, and which of its parts it last called the active one.
    std::optional<std::pair<Element, Element>> active;
    std::deque<Element> shown;  ///< what last said that it shows, and did not hide since; the newest first
  };
  /// One of these; what is not known is empty.
  template <class Fact>
  Fact known(const std::string& program, Fact Known::*fact) const {
    Base::Monitor::Hold hold(monitor_);
    const auto its = known_.find(program);
    return its == known_.end() ? Fact() : its->second.*fact;
  }
  template <class Fact>
  void know(const std::string& program, Fact Known::*fact, std::type_identity_t<Fact> now) {
    Base::Monitor::Hold hold(monitor_);
    known_[program].*fact = std::move(now);
  }

  Hidden& hidden() { return hidden_; }

 private:
  /// The question to a silent program of which the answer will show that it is back.
  struct Unanswered {
    std::unique_ptr<Wire> wire;
    uint32_t question = 0;
    double waited = 0;  ///< when somebody last gave up waiting for it
  };

  Line(std::string address, std::unique_ptr<Wire> ears, double timeout);
  void listen(Wire& ears);
  void hear(const Message& message);
  void noteShown(const Element& element, bool shows);
  void forget(const std::string& program);

  const std::string address_;
  const double timeout_;
  std::atomic<bool> alive_ = true;
  mutable Base::Monitor monitor_;
  std::vector<std::unique_ptr<Wire>> idle_ GUARDED_BY(monitor_);
  std::map<std::string, Unanswered> silent_ GUARDED_BY(monitor_);  // by program
  std::map<std::string, Known> known_ GUARDED_BY(monitor_);
  std::vector<OpenAct> openActs_ GUARDED_BY(monitor_);
  Hidden hidden_;
  Base::Task ears_;
};

/// Keeps the line: made at first use, and anew when it broke. Tried at most once a second.
class Lines {
 public:
  explicit Lines(double timeout) : timeout_(timeout) {}
  /// Null where there is no accessibility bus.
  std::shared_ptr<Line> get();
  /// Whether there was one the last time. Only the first question waits; while there is none, each has it looked for.
  bool isThere();

 private:
  const double timeout_;
  std::atomic<bool> isKnown_ = false, isLooking_ = false;
  Base::Monitor noting_;                            // never held for long
  std::shared_ptr<Line> last_ GUARDED_BY(noting_);  // that was opened
  Base::Monitor monitor_;
  std::shared_ptr<Line> line_ GUARDED_BY(monitor_);
  std::optional<double> failed_ GUARDED_BY(monitor_);  // when, on the monotonic clock
  Base::Task looking_;                                 // set by whoever sets isLooking_
};

}  // namespace Desktop
