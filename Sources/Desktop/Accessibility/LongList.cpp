#include "Desktop/Accessibility/LongList.h"

#include <atspi/atspi-constants.h>
#include <glib.h>

#include <algorithm>
#include <memory>
#include <set>
#include <unordered_set>

#include "Desktop/Accessibility/Names.h"
#include "Desktop/Accessibility/Values.h"

namespace Desktop::LongList {

namespace {

/// Asks for the elements at these places, in their order.
void take(Conversation& conversation, const Element& list, const std::set<int64_t>& places, Done done) {
  struct Taken {
    std::vector<Element> elements;
    size_t open = 0;
  };
  auto taken = std::make_shared<Taken>();
  taken->open = places.size();
  if (places.empty()) return done({});
  auto whole = std::make_shared<Done>(std::move(done));
  for (int64_t each : places) {
    conversation.ask(list, Bus::getChildAtIndex, g_variant_new("(i)", static_cast<int32_t>(each)),
                     [taken, whole](Code, GVariant* values) {
                       if (auto child = Values::element(values)) taken->elements.push_back(std::move(*child));
                       if (--taken->open == 0) (*whole)(std::move(taken->elements));
                     });
  }
}

std::set<int64_t> between(int64_t from, int64_t to) {
  std::set<int64_t> all;
  for (int64_t i = from; i < to; i++) all.insert(all.end(), i);
  return all;
}

/// Asks at many places of the list what lies there, and takes all from the first to the last of it. A list that still
/// scrolls meanwhile is asked again.
class Sight : public std::enable_shared_from_this<Sight> {
 public:
  Sight(Conversation& conversation, const Element& list, uint32_t role, Done done)
      : conversation_(conversation), list_(list), isBox_(role == ATSPI_ROLE_LIST_BOX), done_(std::move(done)) {}

  void begin() {
    next_ = &Sight::look;
    conversation_.ask(list_, Bus::getExtents, g_variant_new("(u)", conversation_.coordinates(list_)),
                      part([](Sight& sight, GVariant* values) { sight.frame_ = Values::frame(values); }));
    if (isBox_) return askAround();
    conversation_.get(list_, Bus::columns, part([](Sight& sight, GVariant* values) {
                        sight.columns_ = std::max<int64_t>(Values::number(values).value_or(1), 1);
                      }));
  }

 private:
  using Take = void (*)(Sight& sight, GVariant* values);

  Conversation::Answer part(Take take) {
    open_++;
    return [sight = shared_from_this(), take](Code, GVariant* values) {
      take(*sight, values);
      if (--sight->open_ == 0) sight->goOn();
    };
  }

  /// A box of rows is as high as all of them, and lies in what shows a part of it.
  void askAround() {
    conversation_.get(list_, Bus::parent, part([](Sight& sight, GVariant* values) {
                        const std::optional<Element> around = Values::element(values);
                        if (!around) return;
                        sight.conversation_.ask(*around, Bus::getExtents,
                                                g_variant_new("(u)", sight.conversation_.coordinates(*around)),
                                                sight.part([](Sight& sight, GVariant* values) {
                                                  if (auto frame = Values::frame(values)) sight.frame_ = frame;
                                                }));
                      }));
  }

  void goOn() {
    while (open_ == 0 && next_) (this->*std::exchange(next_, nullptr))();
    if (open_ > 0 || !done_) return;
    take(conversation_, list_, wanted_, [sight = shared_from_this()](std::vector<Element> elements) {
      sight->taken_ = std::move(elements);
      sight->lookAgain();
    });
  }

  /// What lies in the middle now is among what was taken, unless the list went on.
  void lookAgain() {
    if (!frame_ || places_.empty() || ++looks_ == 5) return finish();
    const Point middle = frame_->center();
    conversation_.ask(list_, Bus::getAccessibleAtPoint,
                      g_variant_new("(iiu)", static_cast<int>(middle.x), static_cast<int>(middle.y),
                                    conversation_.coordinates(list_)),
                      [sight = shared_from_this()](Code, GVariant* values) {
                        const std::optional<Element> there = Values::element(values);
                        if (!there || *there == sight->list_) return sight->finish();
                        sight->conversation_.ask(*there, Bus::getIndexInParent, nullptr,
                                                 [sight](Code, GVariant* values) {
                                                   const std::optional<int64_t> place = Values::number(values);
                                                   if (!place || *place < 0 || sight->wanted_.contains(*place))
                                                     return sight->finish();
                                                   sight->there_.clear();
                                                   sight->places_.clear();
                                                   sight->begin();
                                                 });
                      });
  }

  void finish() { std::exchange(done_, nullptr)(std::move(taken_)); }

  void look() {
    if (!frame_) return;  // nothing of it shows
    next_ = &Sight::findPlaces;
    constexpr int down = 12;
    const int across = isBox_ ? 1 : 6;  // it looks through all of its rows for each answer
    for (int i = 0; i < across * down; i++) {
      auto x = static_cast<int>(frame_->x + frame_->width * (i % across + 0.5) / across);
      auto y = static_cast<int>(frame_->y + frame_->height * (i / across + 0.5) / down);
      conversation_.ask(list_, Bus::getAccessibleAtPoint,
                        g_variant_new("(iiu)", x, y, conversation_.coordinates(list_)),
                        part([](Sight& sight, GVariant* values) {
                          if (auto there = Values::element(values)) sight.there_.insert(std::move(*there));
                        }));
    }
  }

  void findPlaces() {
    next_ = &Sight::choose;
    there_.erase(list_);
    for (const Element& each : there_) {
      conversation_.ask(each, Bus::getIndexInParent, nullptr, part([](Sight& sight, GVariant* values) {
                          if (auto place = Values::number(values); place && *place >= 0) sight.places_.insert(*place);
                        }));
    }
  }

  void choose() {
    if (!places_.empty() && columns_ > most / 8) return chooseOfSheet();
    // The headers are the first of a table; of a list that tells nothing, its beginning has to do.
    wanted_ = between(0, (places_.empty() ? most / 8 : columns_) + 1);
    if (places_.empty()) return;
    int64_t first = *places_.begin(), last = *places_.rbegin();
    int64_t around = 3 * columns_ + (last - first) / 8;
    for (int64_t i = std::max<int64_t>(first - around, 0); i <= last + around; i++) {
      if (std::ssize(wanted_) < most) wanted_.insert(i);
    }
  }

  /// Spreadsheets have thousands of columns, of which a few show.
  void chooseOfSheet() {
    int64_t left = columns_, right = 0;
    for (int64_t each : places_) {
      left = std::min(left, each % columns_);
      right = std::max(right, each % columns_);
    }
    const int64_t top = *places_.begin() / columns_, bottom = *places_.rbegin() / columns_;
    const int64_t across = (right - left) / 4 + 1, down = (bottom - top) / 8 + 1;
    for (int64_t row = std::max<int64_t>(top - down, 0); row <= bottom + down; row++) {
      for (int64_t column = std::max<int64_t>(left - across, 0); column <= right + across; column++) {
        if (std::ssize(wanted_) < 2 * most) wanted_.insert(row * columns_ + column);
      }
    }
  }

  Conversation& conversation_;
  const Element list_;
  const bool isBox_;
  Done done_;
  std::optional<Rectangle> frame_;
  int64_t columns_ = 1;
  std::unordered_set<Element> there_;
  std::set<int64_t> places_;  ///< of what is there, among the list's elements
  std::set<int64_t> wanted_;
  std::vector<Element> taken_;
  int looks_ = 0;
  int open_ = 0;
  void (Sight::*next_)() = nullptr;
};

/// Narrows down where the area begins and ends, with a few places at a time.
class Area : public std::enable_shared_from_this<Area> {
 public:
  Area(Conversation& conversation, const Element& list, int64_t count, const Rectangle& area, Done done)
      : conversation_(conversation), list_(list), area_(area), to_(count), done_(std::move(done)) {}

  void narrow() {
    if (to_ - from_ <= most / 4 || step_ == 1) {
      const int64_t around = most / 40;
      const int64_t first = std::max<int64_t>(from_ - around, 0);
      return take(conversation_, list_, between(first, std::min(to_ + around, first + 4 * most)), std::move(done_));
    }
    step_ = std::max<int64_t>((to_ - from_) / 50, 1);
    std::set<int64_t> places;
    for (int64_t i = from_; i < to_; i += step_) places.insert(i);
    take(conversation_, list_, places,
         [area = shared_from_this()](std::vector<Element> marks) { area->askFrames(marks); });
  }

 private:
  void askFrames(const std::vector<Element>& marks) {
    frames_.assign(marks.size(), std::nullopt);
    open_ = marks.size();
    if (marks.empty()) return std::exchange(done_, nullptr)({});
    for (size_t i = 0; i < marks.size(); i++) {
      conversation_.ask(marks[i], Bus::getExtents, g_variant_new("(u)", conversation_.coordinates(marks[i])),
                        [area = shared_from_this(), i](Code, GVariant* values) {
                          area->frames_[i] = Values::frame(values);
                          if (--area->open_ == 0) area->cut();
                        });
    }
  }

  void cut() {
    const int64_t from = from_, to = to_;
    for (size_t i = 0; i < frames_.size(); i++) {
      const int64_t place = from + static_cast<int64_t>(i) * step_;
      if (!frames_[i]) continue;
      if (frames_[i]->bottom() <= area_.y) from_ = place;
      if (frames_[i]->y >= area_.bottom()) {
        to_ = place;
        break;
      }
    }
    if (from_ == from && to_ == to) step_ = 1;
    narrow();
  }

  Conversation& conversation_;
  const Element list_;
  const Rectangle area_;
  int64_t from_ = 0, to_;  ///< the elements in the area are among these
  int64_t step_ = 0;
  Done done_;
  std::vector<std::optional<Rectangle>> frames_;
  size_t open_ = 0;
};

}  // namespace

bool mayBe(uint32_t role, const Habits& habits) {
  if (habits.isBrowser) {
    constexpr AtspiRole small[] = {ATSPI_ROLE_STATIC,      ATSPI_ROLE_LINK,      ATSPI_ROLE_HEADING,
                                   ATSPI_ROLE_PUSH_BUTTON, ATSPI_ROLE_IMAGE,     ATSPI_ROLE_TABLE_ROW,
                                   ATSPI_ROLE_TABLE_CELL,  ATSPI_ROLE_LIST_ITEM, ATSPI_ROLE_PAGE_TAB};
    return std::ranges::find(small, role) == std::end(small);
  }
  constexpr AtspiRole roles[] = {ATSPI_ROLE_TABLE, ATSPI_ROLE_TREE,     ATSPI_ROLE_TREE_TABLE,
                                 ATSPI_ROLE_LIST,  ATSPI_ROLE_LIST_BOX, ATSPI_ROLE_LAYERED_PANE};
  return std::ranges::find(roles, role) != std::end(roles);
}

void readInSight(Conversation& conversation, const Element& list, uint32_t role, Done done) {
  std::make_shared<Sight>(conversation, list, role, std::move(done))->begin();
}

void readRange(Conversation& conversation, const Element& list, int64_t from, int64_t to, Done done) {
  take(conversation, list, between(from, to), std::move(done));
}

void readInArea(Conversation& conversation, const Element& list, int64_t count, const Rectangle& area, Done done) {
  std::make_shared<Area>(conversation, list, count, area, std::move(done))->narrow();
}

}  // namespace Desktop::LongList
