#include "Desktop/Input/OwnPresses.h"

#include <atomic>
#include <deque>
#include <map>
#include <utility>

#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"

namespace Desktop::OwnPresses {
namespace {

constexpr double latest = 5;  // seconds after which the display will not tell of a press any more

struct Presses {
  std::deque<double> untold;  ///< when those were sent that the display has still to tell of
  bool held = false;
  bool forPerson = false;
};

double now() { return Base::monotonicClock().now(); }

struct Book {
  Base::Monitor lock;
  std::map<std::pair<Kind, uint8_t>, Presses> presses GUARDED_BY(lock);
};

Book& book() {
  static Book book;
  return book;
}

std::atomic<double> moved = -latest;

}  // namespace

void note(Kind kind, uint8_t code, bool down) {
  Base::Monitor::Hold hold(book().lock);
  Presses& its = book().presses[{kind, code}];
  its.held = down;
  its.forPerson = forPerson.get() != nullptr;
  while (!its.untold.empty() && its.untold.front() < now() - latest) its.untold.pop_front();
  if (down) its.untold.push_back(now());
}

bool take(Kind kind, uint8_t code) {
  Base::Monitor::Hold hold(book().lock);
  const auto its = book().presses.find({kind, code});
  if (its == book().presses.end()) return false;
  std::deque<double>& untold = its->second.untold;
  while (!untold.empty() && untold.front() < now() - latest) untold.pop_front();
  if (untold.empty()) return its->second.held;
  untold.pop_front();
  return true;
}

bool holds(Kind kind, uint8_t code) {
  Base::Monitor::Hold hold(book().lock);
  const auto its = book().presses.find({kind, code});
  return its != book().presses.end() && its->second.held && !its->second.forPerson;
}

void noteMove() { moved = now(); }
bool hasMoved() { return now() < moved + 1; }

}  // namespace Desktop::OwnPresses
