#include "PlimCore/Session/Activity.h"

#include <algorithm>
#include <deque>

#include "Base/Threads/Monitor.h"

namespace PlimCore {

struct Activity::Book {
  struct Entry {
    Deed what;
    Place where;
    double began = never, ended = never;
    int underWay = 0;

    bool is(std::initializer_list<Deed> which, const Place& in) const {
      return std::ranges::count(which, what) > 0 && (in == Place() || in == where);
    }
  };

  /// The one of that kind in that place. The oldest of its kind makes room for it: commands, of which an agent runs
  /// hundreds, do not push out where the person worked.
  Entry& entry(Deed what, const Place& where) HOLDING(monitor) {
    constexpr ptrdiff_t most = 500;
    const auto its = [&](const Entry& each) { return each.what == what && each.where == where; };
    if (const auto found = std::ranges::find_if(entries, its); found != entries.end()) return *found;
    if (std::ranges::count(entries, what, &Entry::what) >= most) {
      const auto age = [&](const Entry& each) { return each.what != what || each.underWay > 0 ? -never : each.ended; };
      entries.erase(std::ranges::min_element(entries, {}, age));
    }
    return entries.emplace_back(what, where);
  }

  Base::Monitor monitor;
  std::deque<Entry> entries GUARDED_BY(monitor);
};

Activity::Activity(const Base::Clock& clock) : clock_(clock), book_(std::make_shared<Book>()) {}
Activity::~Activity() = default;

void Activity::note(Deed what, const Place& where, double at) {
  Base::Monitor::Hold hold(book_->monitor);
  Book::Entry& entry = book_->entry(what, where);
  entry.began = entry.ended = at;
}

std::shared_ptr<const void> Activity::begin(Deed what, const Place& where) {
  note(what, where);
  Base::Monitor::Hold hold(book_->monitor);
  book_->entry(what, where).underWay++;
  const auto end = [book = book_, what, where, &clock = clock_](const void*) {
    Base::Monitor::Hold ending(book->monitor);
    Book::Entry& entry = book->entry(what, where);
    entry.underWay--;
    entry.ended = clock.now();
  };
  return std::shared_ptr<const void>(book_.get(), end);
}

double Activity::last(std::initializer_list<Deed> which, const Place& where) const {
  double last = never;
  Base::Monitor::Hold hold(book_->monitor);
  for (const Book::Entry& each : book_->entries) {
    if (each.is(which, where)) last = std::max(last, each.underWay > 0 ? now() : each.ended);
  }
  return last;
}

double Activity::begun(std::initializer_list<Deed> which, const Place& where) const {
  double last = never;
  Base::Monitor::Hold hold(book_->monitor);
  for (const Book::Entry& each : book_->entries) {
    if (each.is(which, where)) last = std::max(last, each.began);
  }
  return last;
}

}  // namespace PlimCore
