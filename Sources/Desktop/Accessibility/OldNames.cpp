#include "Desktop/Accessibility/OldNames.h"

#include <atspi/atspi-constants.h>
#include <gio/gio.h>
#include <libintl.h>
#include <locale.h>

#include <algorithm>

#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"
#include "Desktop/Accessibility/Hands.h"
#include "Desktop/Accessibility/Lookup.h"
#include "Desktop/Accessibility/Names.h"
#include "Desktop/Accessibility/Places.h"
#include "Desktop/Accessibility/Values.h"
#include "System/Processes/Programs.h"

namespace Desktop {

namespace {

/// Five thousand files take a second.
constexpr double longest = 30;

/// What the program writes in the person's language, as far as this process knows that.
std::string written(const char* text) {
  const locale_t persons = newlocale(LC_ALL_MASK, "", nullptr);
  if (!persons) return text;
  const locale_t before = uselocale(persons);
  std::string its = dgettext("thunar", text);
  uselocale(before);
  freelocale(persons);
  return its;
}

std::string reloadHere() {
  std::string name = written("_Reload");
  // The letter to press stands behind names in other scripts: "다시 읽기(_R)".
  const size_t letter = name.find("(_");
  if (letter != name.npos) return name.substr(0, letter);
  std::erase(name, '_');
  return name;
}

struct Part {
  Element element;
  uint32_t role = 0;
  States states;
  std::string name;
};

std::vector<Part> partsOf(Conversation& with, const std::vector<Element>& all) {
  std::vector<Part> parts;
  for (const Element& each : all) {
    with.ask(each, Bus::getChildren, nullptr, [&](Code, GVariant* values) {
      for (Element& child : Values::elements(values)) parts.push_back({std::move(child)});
    });
  }
  with.finish();
  for (Part& each : parts) {
    with.ask(each.element, Bus::getRole, nullptr,
             [&](Code, GVariant* values) { each.role = uint32_t(Values::number(values).value_or(0)); });
    with.ask(each.element, Bus::getState, nullptr,
             [&](Code, GVariant* values) { each.states = Values::states(values); });
    with.get(each.element, Bus::name, [&](Code, GVariant* values) { each.name = Values::text(values); });
  }
  with.finish();
  return parts;
}

/// What of a window it takes to have its files looked at again.
struct FileWindow {
  std::optional<Element> reload;  ///< a button that is there also where the toolbar does not show it
  std::vector<Element> bars;      ///< that scroll the list
  std::optional<Element> list;    ///< with columns; icons are named right
  std::optional<Element> status;  ///< the bar that tells what is in the folder
};

FileWindow look(Conversation& with, const Element& window) {
  constexpr uint32_t holding[] = {ATSPI_ROLE_PANEL,         ATSPI_ROLE_FILLER,   ATSPI_ROLE_TOOL_BAR,
                                  ATSPI_ROLE_SPLIT_PANE,    ATSPI_ROLE_PAGE_TAB, ATSPI_ROLE_PAGE_TAB_LIST,
                                  ATSPI_ROLE_DIRECTORY_PANE};
  constexpr int mostLevels = 15;
  const std::string reload = reloadHere();
  FileWindow found;
  std::vector<Element> level = {window};
  for (int i = 0; i < mostLevels && !level.empty(); i++) {
    std::vector<Element> next;
    for (const Part& each : partsOf(with, level)) {
      const bool isButton = each.role == ATSPI_ROLE_PUSH_BUTTON;
      if (isButton && (each.name == reload || each.name == "Reload")) found.reload = each.element;
      if (each.role == ATSPI_ROLE_STATUS_BAR) found.status = each.element;
      if (std::ranges::count(holding, each.role) == 0) continue;
      if (each.role != ATSPI_ROLE_DIRECTORY_PANE) {
        next.push_back(each.element);
      } else if (each.states.has(ATSPI_STATE_SHOWING)) {
        for (const Part& part : partsOf(with, {each.element})) {
          if (part.role == ATSPI_ROLE_SCROLL_BAR) found.bars.push_back(part.element);
          if (part.role == ATSPI_ROLE_TABLE || part.role == ATSPI_ROLE_TREE_TABLE) found.list = part.element;
        }
      }
    }
    level = std::move(next);
  }
  return found;
}

int64_t selectedIn(Conversation& with, const Element& list) {
  int64_t count = 0;
  with.get(list, Bus::selectedRows, [&](Code, GVariant* value) { count = Values::number(value).value_or(0); });
  with.finish();
  return count;
}

std::vector<double> valuesOf(Conversation& with, const std::vector<Element>& bars) {
  std::vector<double> all(bars.size());
  for (size_t i = 0; i < bars.size(); i++) {
    with.get(bars[i], Bus::currentValue,
             [&all, i](Code, GVariant* value) { all[i] = Values::real(value).value_or(0); });
  }
  with.finish();
  return all;
}

/// A folder that the person came back to jumps to where they left it, a moment after it was read.
void keepPlace(Conversation& with, const std::vector<Element>& bars, const std::vector<double>& before) {
  constexpr int looks = 3;
  for (int look = 0; look < looks && Base::pause(Base::monotonicClock(), 0.015); look++) {
    const std::vector<double> now = valuesOf(with, bars);
    for (size_t i = 0; i < bars.size(); i++) {
      if (now[i] == before[i]) continue;
      Hands(with, bars[i])
          .act(Bus::set, g_variant_new("(ssv)", Bus::currentValue.interface, Bus::currentValue.name,
                                       g_variant_new_double(before[i])));
    }
  }
}

/// Hears when the program has looked at all files. For one use: what its end of the bus listens to ends with it.
class FileNews {
 public:
  FileNews(Line& line, const Element& window) : window_(window), wire_(line.wire()) {
    if (!wire_) return;
    const double end = Base::monotonicClock().now() + line.timeout();
    const std::string rule =
        "type='signal',interface='org.a11y.atspi.Event.Object',member='VisibleDataChanged',sender='" +
        window.program() + "'";
    wire_->ask("org.freedesktop.DBus", "/org/freedesktop/DBus", {"org.freedesktop.DBus", "AddMatch"},
               g_variant_new("(s)", rule.c_str()), end);
    wire_->ask("org.a11y.atspi.Registry", "/org/a11y/atspi/registry", {"org.a11y.atspi.Registry", "RegisterEvent"},
               g_variant_new("(sas)", "object:visible-data-changed", nullptr), end);
    // Once it answers here it knows that somebody listens.
    wire_->ask(window.program().c_str(), window.path().c_str(), Bus::getState, nullptr, end);
  }

  /// It sets its window's title then. Newer versions do not, and are through once all has been quiet for a moment and
  /// they do not say that they load.
  bool await(double until, const std::function<bool()>& isLoading) {
    constexpr double moment = 0.15;
    while (wire_ && wire_->alive() && !Base::currentStop().stop_requested()) {
      const double now = Base::monotonicClock().now();
      if (now >= until) break;
      const Message message = wire_->receive(std::min(until, now + moment));
      if (!message && !isLoading()) return true;
      if (message && message.answers() == 0 && message.path() && message.path() == window_.path()) return true;
    }
    return false;
  }

 private:
  const Element window_;
  std::unique_ptr<Wire> wire_;
};

bool isThunar(Conversation& with, const Element& element) {
  const std::optional<int32_t> pid = Lookup::pidOf(with, element);
  return pid && System::programOf(*pid).filename() == "thunar";
}

}  // namespace

Code renewNames(Conversation& with, const Element& inside, bool sparesMany) {
  if (!isThunar(with, inside)) return Code::noAttribute;
  const Element window = windowAround(with, inside);
  const FileWindow its = look(with, window);
  if (!its.list || !its.reload) return with.answered() ? Code::noAttribute : Code::noAnswer;
  if (sparesMany && selectedIn(with, *its.list) > 1) return Code::noAttribute;
  const std::vector<double> places = valuesOf(with, its.bars);
  FileNews news(with.line(), window);
  const Code code = Hands(with, *its.reload).act(Bus::doAction, g_variant_new("(i)", 0));
  if (code != Code::ok) return code;
  const std::string loading = written("Loading folder contents...");
  const auto isLoading = [&] {
    std::string says;
    if (its.status) with.get(*its.status, Bus::name, [&](Code, GVariant* values) { says = Values::text(values); });
    with.finish();
    return says == loading || says == "Loading folder contents...";
  };
  if (!news.await(Base::monotonicClock().now() + longest, isLoading)) return Code::noAnswer;
  keepPlace(with, its.bars, places);
  return Code::ok;
}

}  // namespace Desktop
