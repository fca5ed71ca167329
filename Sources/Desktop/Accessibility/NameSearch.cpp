#include "Desktop/Accessibility/NameSearch.h"

#include <atspi/atspi-constants.h>
#include <gio/gio.h>

#include <algorithm>
#include <map>
#include <unordered_set>

#include "Base/Text/Text.h"
#include "Base/Time/Clock.h"
#include "Desktop/Accessibility/LongList.h"
#include "Desktop/Accessibility/Names.h"
#include "Desktop/Accessibility/Reading.h"
#include "Desktop/Accessibility/Values.h"
#include "Desktop/Accessibility/Walk.h"

namespace Desktop {

namespace {

class NameSearch {
 public:
  NameSearch(Conversation& conversation, std::string_view text, size_t most)
      : conversation_(conversation), text_(text), most_(most) {}

  Matches in(const std::vector<Element>& from, double until) {
    for (size_t i = 0; i < from.size(); i++) coming_[{static_cast<uint32_t>(i)}] = {from[i]};
    do {
      askMore();
    } while (found_.size() < most_ && conversation_.step(until));
    Matches matches{.whole = !endless_ && coming_.empty() && conversation_.answered() &&
                             Base::monotonicClock().now() < until};
    conversation_.abandon();
    for (auto& [way, element] : found_) {
      if (matches.elements.size() < most_) matches.elements.push_back(std::move(element));
    }
    return matches;
  }

 private:
  /// The cells of a spreadsheet are more than can be looked through.
  static constexpr int64_t mostInList = 50'000;

  struct Coming {
    Element element;
    int64_t from = 0, count = 0;  ///< of a long list, its next elements in place of itself
  };

  void askMore() {
    while (!coming_.empty() && open_ < Conversation::most) {
      auto next = coming_.extract(coming_.begin());
      const Way& way = next.key();
      const Coming& it = next.mapped();
      it.count > 0 ? askRest(it, way) : ask(it.element, way);
    }
  }

  void ask(const Element& element, const Way& way) {
    if (!seen_.insert(element).second) return;
    open_++;
    conversation_.get(element, Bus::name, [this, element, way](Code, GVariant* values) {
      if (Base::containsIgnoringCase(Values::text(values), text_)) keepIfShown(element, way);
    });
    conversation_.get(element, Bus::childCount, [this, element, way](Code, GVariant* values) {
      open_--;
      const int64_t count = Values::number(values).value_or(0);
      if (count > mostInList) {
        endless_ = true;
      } else if (count > LongList::most) {
        coming_[below(way, 0)] = {element, 0, count};
      } else if (count > 0) {
        isShallow(way) ? askChildrenIfShown(element, way) : askChildren(element, way);
      }
    });
  }

  /// Tabs lie near the top of a window. Below that it would only cost time to look whether each part shows.
  static bool isShallow(const Way& way) {
    constexpr size_t levels = 12;
    return way.size() < 2 * levels;
  }
  void askChildrenIfShown(const Element& parent, const Way& way) {
    open_++;
    read(conversation_, parent, Detail::glance, [this, way](Reading& reading) {
      open_--;
      if (way.size() > 1 && (!reading.shown || (reading.isHiddenPage && !isInPage(way)))) return;
      if (reading.role == ATSPI_ROLE_DOCUMENT_WEB) pages_.push_back(way);
      askChildren(reading.element, way);
    });
  }

  bool isInPage(const Way& way) const {
    return std::ranges::any_of(pages_, [&](const Way& page) {
      return page.size() < way.size() && std::equal(page.begin(), page.end(), way.begin());
    });
  }

  void askChildren(const Element& parent, const Way& way) {
    open_++;
    conversation_.ask(parent, Bus::getChildren, nullptr, [this, way](Code, GVariant* values) {
      open_--;
      take(Values::elements(values), way, 0);
    });
  }

  /// The next part of a long list, and behind it what is left.
  void askRest(const Coming& list, const Way& way) {
    constexpr int64_t part = 200;
    const int64_t to = std::min(list.from + part, list.count);
    const Way parent(way.begin(), way.end() - 1);
    if (to < list.count) coming_[below(parent, to)] = {list.element, to, list.count};
    open_++;
    LongList::readRange(conversation_, list.element, list.from, to,
                        [this, parent, from = list.from](std::vector<Element> children) {
                          open_--;
                          take(std::move(children), parent, from);
                        });
  }

  void take(std::vector<Element> children, const Way& parent, int64_t from) {
    for (Element& each : children) coming_[below(below(parent, from++), 0)] = {std::move(each)};
  }

  static Way below(Way way, int64_t place) {
    way.push_back(static_cast<uint32_t>(place));
    return way;
  }

  void keepIfShown(const Element& element, const Way& way) {
    read(conversation_, element, Detail::glance, [this, way](Reading& reading) {
      // Rows that are scrolled out of sight have a place and do not show.
      if (reading.shown || reading.properties.frame) found_.emplace(way, reading.element);
    });
  }

  Conversation& conversation_;
  const std::string_view text_;
  const size_t most_;
  std::map<Way, Coming> coming_;
  std::unordered_set<Element> seen_;
  std::map<Way, Element> found_;
  std::vector<Way> pages_;
  size_t open_ = 0;       ///< elements that are being asked
  bool endless_ = false;  ///< a list was left out
};

}  // namespace

Matches searchNames(Conversation& conversation, const std::vector<Element>& from, std::string_view text, size_t most,
                    double seconds) {
  return NameSearch(conversation, text, most).in(from, Base::monotonicClock().now() + seconds);
}

}  // namespace Desktop
