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

/// Asks at many places of the list what lies there, and takes all from the first to the last of it.
class Sight : public std::enable_shared_from_this<Sight> {
 public:
  Sight(Conversation& conversation, const Element& list, std::function<void(std::vector<Element>)> done)
      : conversation_(conversation), list_(list), done_(std::move(done)) {}

  void begin() {
    next_ = &Sight::look;
    conversation_.ask(list_, Bus::getExtents, g_variant_new("(u)", ATSPI_COORD_TYPE_SCREEN),
                      part([](Sight& sight, GVariant* values) { sight.frame_ = Values::frame(values); }));
    conversation_.get(list_, Bus::columns, part([](Sight& sight, GVariant* values) {
                        sight.columns_ = std::clamp<int64_t>(Values::number(values).value_or(1), 1, most / 8);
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

  void goOn() {
    while (open_ == 0 && next_) (this->*std::exchange(next_, nullptr))();
    if (open_ == 0 && done_) std::exchange(done_, nullptr)(std::move(found_));
  }

  void look() {
    if (!frame_) return;  // nothing of it shows
    next_ = &Sight::findPlaces;
    constexpr int across = 6, down = 12;
    for (int i = 0; i < across * down; i++) {
      auto x = static_cast<int>(frame_->x + frame_->width * (i % across + 0.5) / across);
      auto y = static_cast<int>(frame_->y + frame_->height * (i / across + 0.5) / down);
      conversation_.ask(list_, Bus::getAccessibleAtPoint, g_variant_new("(iiu)", x, y, ATSPI_COORD_TYPE_SCREEN),
                        part([](Sight& sight, GVariant* values) {
                          if (auto there = Values::element(values)) sight.there_.insert(std::move(*there));
                        }));
    }
  }

  void findPlaces() {
    next_ = &Sight::take;
    there_.erase(list_);
    for (const Element& each : there_) {
      conversation_.ask(each, Bus::getIndexInParent, nullptr, part([](Sight& sight, GVariant* values) {
                          if (auto place = Values::number(values); place && *place >= 0) sight.places_.insert(*place);
                        }));
    }
  }

  void take() {
    // The headers are the first of a table; of a list that tells nothing, its beginning has to do.
    std::set<int64_t> wanted;
    for (int64_t i = 0; i <= (places_.empty() ? most / 8 : columns_); i++) wanted.insert(i);
    if (!places_.empty()) {
      int64_t first = *places_.begin(), last = *places_.rbegin();
      int64_t around = 3 * columns_ + (last - first) / 8;
      for (int64_t i = std::max<int64_t>(first - around, 0); i <= last + around; i++) {
        if (std::ssize(wanted) < most) wanted.insert(i);
      }
    }
    found_.reserve(wanted.size());
    for (int64_t each : wanted) {
      conversation_.ask(list_, Bus::getChildAtIndex, g_variant_new("(i)", static_cast<int32_t>(each)),
                        part([](Sight& sight, GVariant* values) {
                          if (auto child = Values::element(values)) sight.found_.push_back(std::move(*child));
                        }));
    }
  }

  Conversation& conversation_;
  const Element list_;
  std::function<void(std::vector<Element>)> done_;
  std::optional<Rectangle> frame_;
  int64_t columns_ = 1;
  std::unordered_set<Element> there_;
  std::set<int64_t> places_;  ///< of what is there, among the list's elements
  std::vector<Element> found_;
  int open_ = 0;
  void (Sight::*next_)() = nullptr;
};

}  // namespace

bool mayBe(uint32_t role) {
  constexpr AtspiRole roles[] = {ATSPI_ROLE_TABLE, ATSPI_ROLE_TREE, ATSPI_ROLE_TREE_TABLE, ATSPI_ROLE_LIST,
                                 ATSPI_ROLE_LAYERED_PANE};
  return std::ranges::find(roles, role) != std::end(roles);
}

void read(Conversation& conversation, const Element& list, std::function<void(std::vector<Element>)> done) {
  std::make_shared<Sight>(conversation, list, std::move(done))->begin();
}

}  // namespace Desktop::LongList
