#pragma once

#include <atomic>
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "Desktop/Accessibility/Element.h"
#include "Desktop/Accessibility/OpenAct.h"
#include "Desktop/Accessibility/Wire.h"

namespace Desktop {

/// The toolkits that programs are made with, as far as their answers differ.
enum class Toolkit { other, gtk3, gtk4, qt, java, chromium, gecko };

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

  /// The element that last said it got the keyboard focus, or was given it.
  std::optional<Element> lastFocused(const std::string& program) const;
  void setLastFocused(const Element& element);

  /// The dialog of the program that was last found though the program does not list it.
  std::optional<Element> unlisted(const std::string& program) const;
  void setUnlisted(const Element& dialog);

  /// Which of its parts a list or sheet last called the active one.
  std::optional<Element> activeIn(const Element& list) const;

  /// What last said that it shows, and did not hide since; the newest first.
  std::vector<Element> lastShown(const std::string& program) const;

  /// An element that reads as a password field. Times are of the monotonic clock.
  struct Concealed {
    double since = 0;
    std::optional<double> goneAt = {};  ///< when it was found gone
    /// Where it lies. A program may make the element anew, as when a password is shown.
    std::optional<std::pair<Element, size_t>> place = {};
    bool isPart = false;    ///< of a text that is concealed, so that its name tells of it too
    bool hasParts = false;  ///< other elements lie in it
  };
  using AllConcealed = std::unordered_map<Element, Concealed>;
  bool concealed(const Element& element) const;
  bool isPart(const Element& concealed) const;
  void conceal(const Element& element, Concealed how);
  /// To be told what lies in an element: what was made anew in place of a concealed one is concealed too.
  void noteChildren(const Element& parent, const std::vector<Element>& children);
  void noteGone(const Element& concealed);
  AllConcealed concealedIn(const std::string& program) const;
  std::vector<std::string> concealing() const;  ///< the programs that have any

  /// A field for a password, of which agents read nothing later either, when it shows what it holds. Unlike with what
  /// is concealed nothing else in its program is hidden for it. `place`: as that of `Concealed`.
  void notePassword(const Element& element, std::optional<std::pair<Element, size_t>> place);
  bool wasPassword(const Element& element) const;

  /// A text that is concealed once it has changed in some way, up to a time of the monotonic clock.
  struct Watched {
    std::function<bool(const std::string& text)> isOpen;
    double until = 0;
  };
  void watch(const Element& element, Watched how);
  std::vector<std::pair<Element, Watched>> watchedIn(const std::string& program) const;

  /// A time in which a process copied what is concealed, though it stood where it can be read.
  struct Copying {
    int32_t pid = 0;
    double from = 0, to = 0;
  };
  void noteCopying(Copying copying);
  bool copied(int32_t pid, double at) const;

  // Facts that never change, kept once they are known.
  std::optional<int32_t> pid(const std::string& program) const;
  void setPid(const std::string& program, int32_t pid);
  std::optional<Toolkit> toolkit(const std::string& program) const;
  void setToolkit(const std::string& program, Toolkit toolkit, bool isGTK2 = false);
  /// GTK 2 counts as GTK 3, and differs in little.
  bool isGTK2(const std::string& program) const;
  /// Where the program can be reached past the bus; empty when it cannot.
  std::optional<std::string> address(const std::string& program) const;
  void setAddress(const std::string& program, std::string address);

 private:
  /// The question to a silent program of which the answer will show that it is back.
  struct Unanswered {
    std::unique_ptr<Wire> wire;
    uint32_t question = 0;
    double waited = 0;  ///< when somebody last gave up waiting for it
  };
  struct Known {
    std::optional<int32_t> pid;
    std::optional<Toolkit> toolkit;
    bool isGTK2 = false;
    std::optional<std::string> address;
    std::optional<Element> focused, unlisted = {};
    std::optional<std::pair<Element, Element>> active = {};  // a list or sheet, and a part of it
    std::deque<Element> shown = {};
    AllConcealed concealed = {};
    std::unordered_map<Element, std::optional<std::pair<Element, size_t>>> passwords = {};  // with their places
    std::unordered_map<Element, Watched> watched = {};
  };

  Line(std::string address, std::unique_ptr<Wire> ears, double timeout);
  void listen(Wire& ears);
  void hear(const Message& message);
  void noteShown(const Element& element, bool shows);
  void noteActive(const Element& list, const Element& part);

  const std::string address_;
  const double timeout_;
  std::atomic<bool> alive_ = true;
  mutable Base::Monitor monitor_;
  std::vector<std::unique_ptr<Wire>> idle_ GUARDED_BY(monitor_);
  std::map<std::string, Unanswered> silent_ GUARDED_BY(monitor_);  // by program
  std::map<std::string, Known> known_ GUARDED_BY(monitor_);
  std::vector<OpenAct> openActs_ GUARDED_BY(monitor_);
  std::deque<Copying> copying_ GUARDED_BY(monitor_);  // the newest last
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
