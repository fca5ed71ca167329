#include "Desktop/Accessibility/Walk.h"

#include <atspi/atspi-constants.h>
#include <gio/gio.h>

#include <algorithm>
#include <iterator>
#include <set>
#include <unordered_map>
#include <unordered_set>

#include "Base/Time/Clock.h"
#include "Desktop/Accessibility/LongList.h"
#include "Desktop/Accessibility/Names.h"
#include "Desktop/Accessibility/Popovers.h"
#include "Desktop/Accessibility/Reading.h"
#include "Desktop/Accessibility/Values.h"

namespace Desktop {

namespace {

/// Finds the place behind which no element can be among the first so many any more.
class Horizon {
 public:
  explicit Horizon(size_t most) : most_(most) {}

  bool beyond(const Way& way) const { return ways_.size() >= most_ && (most_ == 0 || way > *last_); }
  void add(const Way& way) {
    ways_.insert(way);
    if (most_ == 0) return;
    if (ways_.size() == most_) last_ = std::prev(ways_.end());
    if (ways_.size() > most_ && way < *last_) --last_;
  }
  void remove(const Way& way) {
    auto place = ways_.find(way);
    if (ways_.size() > most_ && most_ > 0 && way <= *last_) ++last_;
    ways_.erase(place);
    if (ways_.size() == most_ && most_ > 0) last_ = std::prev(ways_.end());
  }

 private:
  const size_t most_;
  std::set<Way> ways_;
  std::set<Way>::iterator last_;  // the one at place `most_`, once there are as many
};

/// Reads ahead in many elements at once, always those first that come first in the tree, and puts them in order at the
/// end.
class Walker {
 public:
  Walker(Conversation& conversation, const Walk& limits)
      : conversation_(conversation),
        limits_(limits),
        end_(Base::monotonicClock().now() + limits.seconds),
        horizon_(limits.elements) {}

  Tree walk(const std::vector<Root>& roots) {
    for (uint32_t i = 0; i < roots.size(); i++) {
      popups_[roots[i].element.program()] = roots[i].popups;
      found(roots[i].element, {i}, {roots[i].ground});
    }
    do {
      startReading();
    } while (conversation_.step(end_));
    leaveOutPagesBehind();
    for (const Root& root : roots) add(root.element, 1);
    tree_.answered = conversation_.answered();
    return std::move(tree_);
  }

 private:
  /// What an element has from those around it.
  struct Around {
    std::optional<Ground> ground;
    Laid holder = {};
    bool inPage = false;
    bool inScrolled = false;  // an area of GTK 3 that scrolls
    bool isOpen = false;      // a pop-up button of Firefox with its list, the items of which do not say that they show
    bool inOpen = false;      // that list
    bool inMenu = false;
  };
  struct Coming {
    Element element;
    Around around;
  };

  void found(const Element& element, Way way, const Around& around) {
    if (!seen_.insert(element).second) return;
    coming_[element.program()].emplace(std::move(way), Coming{element, around});
  }

  void startReading() {
    for (auto& [program, coming] : coming_) {
      while (!coming.empty() && conversation_.open(program) < Conversation::most) {
        auto first = coming.begin();
        if (first->first.size() > 1 && horizon_.beyond(first->first)) break;
        auto next = coming.extract(first);
        horizon_.add(next.key());
        const Detail detail = limits_.contentsOnly ? Detail::contents : Detail::walk;
        read(conversation_, next.mapped().element, next.mapped().around.inOpen ? Detail::full : detail,
             [this, way = next.key(), around = next.mapped().around](Reading& reading) { came(reading, way, around); });
      }
    }
  }

  void came(Reading& reading, const Way& way, Around around) {
    auto& frame = reading.properties.frame;
    const std::vector<Rectangle>& popups = popups_[reading.element.program()];
    const Habits& habits = conversation_.habits(reading.element);
    if (frame && habits.tellsPlacesInWindow) {
      const Rectangle& holder = around.holder.frame;
      const Laid its{*frame, {frame->x - holder.x, frame->y - holder.y}, reading.isPopover};
      if (way.size() > 1 && around.ground) around.ground = groundIn(its, around.holder, *around.ground, popups, habits);
      around.holder = its;
    }
    if (habits.pagesCountPixels && around.ground && reading.properties.role == "AXWebArea") {
      around.ground = around.ground->ofPages();
    }
    if (frame && reading.shown && !reading.isPopover && habits.tellsPagesBehind) {
      told_.emplace(reading.element, *frame);
    }
    if (frame) frame = around.ground ? std::optional(around.ground->onScreen(*frame)) : std::nullopt;
    reading.shown &= around.inPage || !reading.isHiddenPage;
    reading.shown |= around.inOpen;
    if (around.inMenu && habits.itemsTellNothing) {
      reading.shown &= frame && std::ranges::any_of(popups, [&](const Rectangle& each) { return each.meets(*frame); });
    }
    around.inMenu = reading.properties.role == "AXMenu";
    around.inOpen = around.isOpen;
    around.isOpen =
        reading.role == ATSPI_ROLE_COMBO_BOX && isPage(reading.element) && reading.states.has(ATSPI_STATE_EXPANDED);
    around.inPage |= reading.properties.role == "AXWebArea";
    around.inScrolled |= reading.role == ATSPI_ROLE_VIEWPORT;
    if (around.inScrolled) scrolled_.insert(reading.element);
    const Element element = reading.element;
    const bool shown = way.size() == 1 || belongs(reading);
    if (!shown) horizon_.remove(way);
    readings_.emplace(element, std::move(reading));
    if (!shown || way.size() >= limits_.levels) return;
    if (readings_.at(element).unread == 0) return foundIn(element, way, around);
    readLongList(element, around.ground, [this, element, way, around](std::vector<Element> children) {
      Reading& list = readings_.at(element);
      list.unread -= std::min(list.unread, std::ssize(children));
      list.children = std::move(children);
      foundIn(element, way, around);
    });
  }

  void foundIn(const Element& parent, const Way& way, const Around& around) {
    const std::vector<Element>& children = readings_.at(parent).children;
    size_t count = std::min(children.size(), limits_.childrenEach);
    for (uint32_t i = 0; i < count; i++) {
      Way further = way;
      further.push_back(i);
      found(children[i], std::move(further), around);
    }
  }

  void readLongList(const Element& list, const std::optional<Ground>& ground, LongList::Done done) {
    if (!isPage(list)) return LongList::readInSight(conversation_, list, readings_.at(list).role, std::move(done));
    const int64_t count = readings_.at(list).unread;
    if (limits_.meeting && ground) {
      return LongList::readInArea(conversation_, list, count, ground->within(*limits_.meeting), std::move(done));
    }
    const size_t most = std::min(limits_.elements, limits_.childrenEach);
    LongList::readRange(conversation_, list, 0, static_cast<int64_t>(std::min(most, static_cast<size_t>(count))),
                        std::move(done));
  }
  /// A browser has the elements of its pages ready, in sight or not.
  bool isPage(const Element& element) const { return conversation_.habits(element).isBrowser; }

  /// Some programs tell of a page that another one took the place of as if it still showed. Asked what lies in the
  /// middle of it, only the page in front knows something.
  void leaveOutPagesBehind() {
    struct Page {
      Element element;
      bool isInFront = true;  // until the program says otherwise
    };
    std::vector<std::vector<Page>> piles;
    if (limits_.contentsOnly) return;
    for (const auto& [element, parent] : readings_) {
      std::vector<Page> pile;
      for (const Element& each : parent.children) {
        if (lieOnEachOther(parent.children, each)) pile.push_back({each});
      }
      if (!pile.empty()) piles.push_back(std::move(pile));
    }
    for (std::vector<Page>& pile : piles) {
      for (Page& page : pile) {
        const Point middle = told_.at(page.element).center();
        conversation_.ask(page.element, Bus::getAccessibleAtPoint,
                          g_variant_new("(iiu)", int(middle.x), int(middle.y), conversation_.coordinates(page.element)),
                          [&page](Code code, GVariant* values) {
                            page.isInFront = code != Code::ok || Values::element(values).has_value();
                          });
      }
    }
    while (conversation_.step(end_)) {
    }
    for (const std::vector<Page>& pile : piles) {
      if (std::ranges::none_of(pile, &Page::isInFront)) continue;  // none can be pressed now
      for (const Page& each : pile) {
        Reading& reading = readings_.at(each.element);
        // A text or picture over others may let all presses through.
        const bool isLoose = reading.properties.role == "AXStaticText" || reading.properties.role == "AXImage";
        reading.shown &= each.isInFront || isLoose;
      }
    }
  }
  /// Whether one of these takes the place of another.
  bool lieOnEachOther(const std::vector<Element>& all, const Element& one) const {
    constexpr size_t mostPages = 16;
    const auto its = told_.find(one);
    if (its == told_.end() || all.size() > mostPages) return false;
    return std::ranges::any_of(all, [&](const Element& each) {
      const auto other = told_.find(each);
      if (other == told_.end() || each == one) return false;
      const Rectangle both = its->second.common(other->second);
      const auto area = [](const Rectangle& of) { return of.width * of.height; };
      return 2 * area(both) > std::min(area(its->second), area(other->second));
    });
  }

  bool belongs(const Reading& reading) const {
    const auto& frame = reading.properties.frame;
    return reading.shown && !(limits_.meeting && frame && !frame->meets(*limits_.meeting));
  }

  /// Whether a person does not see it although it says that it is visible. Around what shows of a long list a little
  /// more was read.
  bool isHidden(const Reading& parent, const Properties& around, const Reading& child, bool hasRoomForAll) {
    const Properties& it = child.properties;
    if (parent.unread > 0 && !isPage(parent.element) && around.frame)
      return !it.frame || !it.frame->meets(*around.frame);
    const Habits& habits = conversation_.habits(child.element);
    const bool isList = around.role == "AXPopUpButton" && it.role == "AXMenu";
    if (isList && habits.listsChoiceTwice && !parent.states.has(ATSPI_STATE_EXPANDED)) return true;
    if (around.role == "AXMenu" && habits.listsClosedBoxes && !child.states.has(ATSPI_STATE_SHOWING)) return true;
    if (habits.movesPanelsAway && around.role == "AXWindow" && around.frame && it.frame) {
      return !it.frame->meets(*around.frame);
    }
    if (it.frame || (!around.frame && parent.role != ATSPI_ROLE_PAGE_TAB)) return false;
    if (habits.scrolledHasPlace) return true;
    if (it.role == "AXList" && (around.role == "AXPopUpButton" || around.role == "AXComboBox")) return true;
    // Items of a list have no place when they are scrolled out of sight, nor have the tabs of pages when only one page
    // is open. The parts of a cell have no width where a row does not show them. What scrolls an area loses its own
    // place once it is scrolled by more than its height.
    bool mayHaveNone = (it.role == "AXCell" && around.role != "AXCell") || it.role == "AXRow" ||
                       child.role == ATSPI_ROLE_PAGE_TAB || child.role == ATSPI_ROLE_VIEWPORT;
    if (hasRoomForAll && child.area > 0) return false;
    return !mayHaveNone && habits.hiddenHasNoPlace;
  }

  /// Whether parts of an area that have no place are scrolled out of sight. All of it lie side by side then, while
  /// pages that are shown in turn would take more room together than there is.
  bool hasRoomForAll(const Reading& parent) const {
    if (limits_.meeting || !scrolled_.contains(parent.element)) return false;
    double taken = 0;
    for (const Element& each : parent.children) {
      auto known = readings_.find(each);
      if (known != readings_.end() && known->second.shown) taken += known->second.area;
    }
    return taken <= parent.area;
  }

  /// Whether a row has its place beyond the frame of its list, which shows. Hidden rows have none.
  static bool isAway(const Reading& list, const Properties& around, const Reading& child) {
    const auto& frame = child.properties.frame;
    const bool isList = around.role == "AXTable" || around.role == "AXOutline" || around.role == "AXList";
    return isList && list.shown && !child.shown && frame && around.frame && !frame->meets(*around.frame);
  }

  /// What is listed as it was put in goes from the top down, and within a row from left to right, so that a caption
  /// stands before its field.
  void sortAsRead(Reading& parent, const Properties& around) {
    std::vector<Element>& children = parent.children;
    if (around.role != "AXGroup" || children.size() < 2 || children.size() > limits_.childrenEach ||
        !conversation_.habits(children.front()).listsBackwards) {
      return;
    }
    struct Part {
      Element element;
      Rectangle frame;
    };
    std::vector<Part> parts;
    std::vector<Element> before, behind;  // have no place: they are not shown, or scrolled out of sight
    if (runsBackwards(parent)) std::ranges::reverse(children);
    for (Element& each : children) {
      if (auto its = placeOf(each)) {
        parts.push_back({std::move(each), *its});
      } else {
        (parts.empty() ? before : behind).push_back(std::move(each));
      }
    }
    std::ranges::stable_sort(parts, {}, [](const Part& each) { return each.frame.y; });
    children = std::move(before);
    for (auto row = parts.begin(); row != parts.end();) {
      double middle = row->frame.center().y;
      auto end = row;
      for (; end != parts.end() && end->frame.y < middle; ++end) middle = std::min(middle, end->frame.center().y);
      std::stable_sort(row, end, [](const Part& a, const Part& b) { return a.frame.x < b.frame.x; });
      for (; row != end; ++row) children.push_back(std::move(row->element));
    }
    std::ranges::move(behind, std::back_inserter(children));
  }
  std::optional<Rectangle> placeOf(const Element& element) const {
    auto known = readings_.find(element);
    return known == readings_.end() ? std::nullopt : known->second.properties.frame;
  }
  /// Whether a box or table lists the last first.
  bool runsBackwards(const Reading& parent) const {
    std::vector<Rectangle> places;
    for (const Element& each : parent.children) {
      if (auto its = placeOf(each)) places.push_back(*its);
    }
    if (places.size() < 2) return parent.role == ATSPI_ROLE_PANEL;  // as tables do
    const Rectangle &first = places.front(), &last = places.back();
    return last.bottom() <= first.center().y || (last.y < first.center().y && last.x < first.x);
  }

  /// Chromium tells the words of one that it shows as dots.
  void hideKeptPassword(const std::vector<Element>& parts) {
    for (size_t i = 1; i < parts.size(); i++) {
      const auto eye = readings_.find(parts[i]), text = readings_.find(parts[i - 1]);
      if (eye == readings_.end() || !eye->second.isEye || text == readings_.end()) continue;
      Properties& its = text->second.properties;
      if (its.role != "AXStaticText") continue;
      its.plainRole = std::exchange(its.role, "AXSecureTextField");
      its.value = std::exchange(its.title, "");
      its.concealed = true;
    }
  }

  /// Puts an element and all below it into the tree.
  void add(const Element& element, size_t level) {
    if (!added_.insert(element).second) {
      tree_.repeats++;
      return;
    }
    auto found = readings_.find(element);
    if (found == readings_.end()) {
      tree_.cut = true;
      return;
    }
    Reading& reading = found->second;
    size_t place = tree_.nodes.size();
    tree_.nodes.push_back(
        {element, std::move(reading.properties), level, reading.children.size() + static_cast<size_t>(reading.unread)});
    tree_.cut |= reading.unread > 0 && !limits_.meeting && reading.children.size() < limits_.childrenEach;
    if (level >= limits_.levels) {
      tree_.cut |= !reading.children.empty();
      return;
    }
    sortAsRead(reading, tree_.nodes[place].properties);
    hideKeptPassword(reading.children);
    size_t count = std::min(reading.children.size(), limits_.childrenEach);
    const bool hasRoom = hasRoomForAll(reading);
    std::set<double> rows, columns;  // out of sight, by their places
    for (size_t i = 0; i < count; i++) {
      const Element& child = reading.children[i];
      auto known = readings_.find(child);
      bool left = known != readings_.end() && !added_.contains(child) &&
                  (!belongs(known->second) || isHidden(reading, tree_.nodes[place].properties, known->second, hasRoom));
      if (left) {
        tree_.nodes[place].children--;
        const Properties& around = tree_.nodes[place].properties;
        if (!limits_.meeting && isAway(reading, around, known->second)) {
          const Rectangle &frame = *known->second.properties.frame, &shown = *around.frame;
          const bool isBeside = frame.y < shown.bottom() && frame.bottom() > shown.y;
          isBeside ? columns.insert(frame.x) : rows.insert(frame.y);
        }
        continue;
      }
      if (!added_.contains(child) && tree_.nodes.size() >= limits_.elements) {
        tree_.cut = true;
        break;
      }
      add(child, level + 1);
    }
    tree_.nodes[place].rowsAway = rows.size();
    tree_.nodes[place].columnsAway = columns.size();
  }

  Conversation& conversation_;
  const Walk& limits_;
  const double end_;
  Horizon horizon_;
  std::unordered_set<Element> seen_;
  std::map<std::string, std::map<Way, Coming>> coming_;   // by program
  std::map<std::string, std::vector<Rectangle>> popups_;  // by program
  std::unordered_map<Element, Reading> readings_;
  std::unordered_map<Element, Rectangle> told_;  // in programs that tell of pages behind, as they count
  std::unordered_set<Element> added_;
  std::unordered_set<Element> scrolled_;  // areas of GTK 3 that scroll, and what lies in them
  Tree tree_;
};

}  // namespace

Tree walk(Conversation& conversation, const std::vector<Root>& from, const Walk& limits) {
  return Walker(conversation, limits).walk(from);
}

}  // namespace Desktop
