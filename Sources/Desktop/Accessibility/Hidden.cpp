#include "Desktop/Accessibility/Hidden.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "Base/Time/Clock.h"

namespace Desktop {

/// Null for what is not concealed, or gone.
const Hidden::Concealed* Hidden::find(const Element& concealed) const {
  const auto book = books_.find(concealed.program());
  if (book == books_.end()) return nullptr;
  const auto its = book->second.concealed.find(concealed);
  return its == book->second.concealed.end() || its->second.goneAt ? nullptr : &its->second;
}

bool Hidden::concealed(const Element& element) const {
  Base::Monitor::Hold hold(monitor_);
  return find(element) != nullptr;
}

bool Hidden::isPart(const Element& concealed) const {
  Base::Monitor::Hold hold(monitor_);
  const Concealed* its = find(concealed);
  return its && its->isPart;
}

void Hidden::conceal(const Element& element, Concealed how) {
  Base::Monitor::Hold hold(monitor_);
  const auto [known, isNew] = books_[element.program()].concealed.try_emplace(element);
  Concealed& its = known->second;
  how.since = isNew || its.goneAt ? Base::monotonicClock().now() : its.since;
  how.hasParts |= its.hasParts;
  if (!how.place) how.place = its.place;
  its = std::move(how);
}

void Hidden::noteGone(const Element& concealed) {
  Base::Monitor::Hold hold(monitor_);
  books_[concealed.program()].concealed[concealed].goneAt = Base::monotonicClock().now();
}

Hidden::AllConcealed Hidden::concealedIn(const std::string& program) const {
  Base::Monitor::Hold hold(monitor_);
  const auto book = books_.find(program);
  return book == books_.end() ? AllConcealed() : book->second.concealed;
}

std::vector<std::string> Hidden::concealing() const {
  Base::Monitor::Hold hold(monitor_);
  std::vector<std::string> programs;
  for (const auto& [program, book] : books_) {
    if (!book.concealed.empty()) programs.push_back(program);
  }
  return programs;
}

void Hidden::notePassword(const Element& element, std::optional<Place> place) {
  constexpr size_t most = 1000;
  Base::Monitor::Hold hold(monitor_);
  auto& all = books_[element.program()].passwords;
  if (all.size() >= most) all.clear();
  auto& its = all[element];
  if (place) its = std::move(place);
}

bool Hidden::wasPassword(const Element& element) const {
  Base::Monitor::Hold hold(monitor_);
  const auto book = books_.find(element.program());
  return book != books_.end() && book->second.passwords.contains(element);
}

void Hidden::noteDots(const Element& field, bool showsDots) {
  Base::Monitor::Hold hold(monitor_);
  auto& dotted = books_[field.program()].dotted;
  showsDots ? void(dotted.insert(field)) : void(dotted.erase(field));
}

bool Hidden::showsDots(const Element& field) const {
  Base::Monitor::Hold hold(monitor_);
  const auto book = books_.find(field.program());
  return book != books_.end() && book->second.dotted.contains(field);
}

void Hidden::noteChildren(const Element& parent, const std::vector<Element>& children) {
  const auto isAnew = [&](const Element& element, const std::optional<Place>& place) {
    return place && place->parent == parent && place->number < children.size() &&
           std::ranges::count(children, element) == 0;
  };
  std::vector<Concealed> concealed;
  {
    Base::Monitor::Hold hold(monitor_);
    const auto known = books_.find(parent.program());
    if (known == books_.end()) return;
    for (const auto& [element, its] : known->second.concealed) {
      if (isAnew(element, its.place) && !find(children[its.place->number]))
        concealed.push_back({.place = its.place, .hasParts = its.hasParts});
    }
    std::vector<Place> passwords;
    for (const auto& [element, place] : known->second.passwords) {
      if (isAnew(element, place)) passwords.push_back(*place);
    }
    for (const Place& each : passwords) known->second.passwords.try_emplace(children[each.number], each);
  }
  for (Concealed& each : concealed) conceal(children[each.place->number], each);
}

void Hidden::watch(const Element& element, Watched how) {
  Base::Monitor::Hold hold(monitor_);
  books_[element.program()].watched[element] = std::move(how);
}

std::vector<std::pair<Element, Hidden::Watched>> Hidden::watchedIn(const std::string& program) const {
  const double now = Base::monotonicClock().now();
  std::vector<std::pair<Element, Watched>> all;
  Base::Monitor::Hold hold(monitor_);
  const auto book = books_.find(program);
  if (book == books_.end()) return all;
  std::ranges::copy_if(book->second.watched, std::back_inserter(all),
                       [&](const auto& each) { return each.second.until > now; });
  return all;
}

void Hidden::leave(const std::string& program, int32_t pid) {
  double since = std::numeric_limits<double>::infinity();
  for (const auto& [element, its] : concealedIn(program)) since = std::min(since, its.since);
  if (std::isfinite(since)) noteCopying({pid, since, Base::monotonicClock().now()});
  Base::Monitor::Hold hold(monitor_);
  books_.erase(program);
}

void Hidden::noteCopying(Copying copying) {
  constexpr size_t most = 10'000;
  Base::Monitor::Hold hold(monitor_);
  for (Copying& each : copying_) {
    if (each.pid == copying.pid) each.to = std::min(each.to, copying.from);
  }
  if (copying.to <= copying.from) return;
  copying_.push_back(copying);
  if (copying_.size() > most) copying_.pop_front();
}

bool Hidden::copied(int32_t pid, double at) const {
  Base::Monitor::Hold hold(monitor_);
  return std::ranges::any_of(copying_,
                             [&](const Copying& each) { return each.pid == pid && each.from <= at && at <= each.to; });
}

}  // namespace Desktop
