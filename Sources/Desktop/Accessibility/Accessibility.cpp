#include "Desktop/Accessibility/Accessibility.h"

#include <atspi/atspi-constants.h>
#include <gio/gio.h>
#include <unistd.h>

#include <set>

#include "Desktop/Accessibility/Actions.h"
#include "Desktop/Accessibility/BoxNames.h"
#include "Desktop/Accessibility/Concealing.h"
#include "Desktop/Accessibility/Dialogs.h"
#include "Desktop/Accessibility/Fields.h"
#include "Desktop/Accessibility/Hands.h"
#include "Desktop/Accessibility/Lookup.h"
#include "Desktop/Accessibility/Menus.h"
#include "Desktop/Accessibility/NameSearch.h"
#include "Desktop/Accessibility/Names.h"
#include "Desktop/Accessibility/OldNames.h"
#include "Desktop/Accessibility/Places.h"
#include "Desktop/Accessibility/Reading.h"
#include "Desktop/Accessibility/Turns.h"
#include "Desktop/Accessibility/Values.h"
#include "Desktop/Accessibility/Walk.h"

namespace Desktop {

namespace {

/// Each call is a conversation of its own with what the folder's other files know to ask.
class BusAccessibility : public Accessibility {
 public:
  BusAccessibility(double timeout, Windows& windows) : lines_(timeout), windows_(windows) {}

  bool trusted() override { return lines_.isThere(); }
  bool isTold(const std::function<void()>& look) override {
    const uint64_t before = Conversation::unanswered();
    look();
    return Conversation::unanswered() == before;
  }

  std::optional<Element> application(int32_t pid) override {
    if (pid == getpid()) return std::nullopt;
    return talk<std::optional<Element>>({}, [&](Conversation& with) { return Lookup::application(with, pid); });
  }
  std::optional<int32_t> pid(const Element& element) override {
    return talk<std::optional<int32_t>>({}, [&](Conversation& with) { return Lookup::pidOf(with, element); });
  }
  Reply<std::vector<Element>> windows(const Element& application) override {
    Reply<std::vector<Element>> all = elements([&](Conversation& with) { return Lookup::windows(with, application); });
    const auto menus =
        talk(std::vector<Element>(), [&](Conversation& with) { return Places(with, windows_).openMenus(application); });
    std::ranges::copy_if(menus, std::back_inserter(all.value),
                         [&](const Element& each) { return std::ranges::count(all.value, each) == 0; });
    // Some are listed that show only now and then, such as the choices under an address bar.
    bool mayBeHidden = all.value.size() > 1 &&
                       talk(false, [&](Conversation& with) { return habitsOf(with, application).listsOtherWindows; });
    if (mayBeHidden) {
      const std::vector<Properties> read = this->read(all.value);
      const std::vector<std::optional<uint32_t>> numbers = windowNumbers(all.value);
      size_t at = 0;
      std::erase_if(all.value, [&](const Element&) {
        const size_t i = at++;
        return read[i].answered && read[i].title.empty() && !numbers[i];
      });
    }
    return all;
  }
  Reply<std::optional<Element>> focusedWindow(const Element& application) override {
    return talk(nobody, [&](Conversation& with) { return Lookup::focusedWindow(with, application); });
  }
  Reply<std::optional<Element>> focused(const Element& application) override {
    return talk(nobody, [&](Conversation& with) { return Lookup::focused(with, application); });
  }
  Focus focus(const Element& application) override {
    bool mayBeHidden = false;
    Focus focus = talk(Focus{.code = Code::gone}, [&](Conversation& with) {
      Places places(with, windows_);
      places.ask({application});
      Concealing::checkWatched(with, application.program());
      Focus found = Lookup::focus(with, application);
      if (found.element && !found.element->properties.concealed) {
        const Element its = found.element->element;
        Concealing::follow(with, its);
        if (with.line().hidden().concealed(its))
          found.element->properties = Lookup::read(with, its, Detail::full).properties;
      }
      for (std::optional<Focus::Part>* part : {&found.window, &found.element}) {
        if (!*part) continue;
        auto& frame = (*part)->properties.frame;
        frame = places.onScreen((*part)->element, frame);
      }
      mayBeHidden = found.windows > 1 && habitsOf(with, application).listsOtherWindows;
      found.answered = with.answered();
      return found;
    });
    if (mayBeHidden) focus.windows = windows(application).value.size();
    return focus;
  }
  Reply<std::optional<Element>> menuBar(const Element& of) override {
    return talk(nobody, [&](Conversation& with) { return Desktop::menuBar(with, of); });
  }
  void conceal(const Element& element) override {
    talk(false, [&](Conversation& with) {
      Concealing::conceal(with, element);
      return true;
    });
  }
  void watch(const Element& element, std::function<bool(const std::string& text)> isOpen, double until) override {
    if (const auto line = lines_.get()) line->hidden().watch(element, {std::move(isOpen), until});
  }
  void concealCopies(int32_t pid, double from, double to) override {
    if (const auto line = lines_.get()) line->hidden().noteCopying({pid, from, to});
  }
  bool concealed(int32_t pid, double at) override {
    return talk(false, [&](Conversation& with) { return Concealing::hadIn(with, pid, at); });
  }
  bool isActing(const Element& window) override {
    return talk(false, [&](Conversation& with) { return Desktop::isActing(with, window); });
  }
  Element windowAround(const Element& element) override {
    return talk(element, [&](Conversation& with) { return Desktop::windowAround(with, element); });
  }
  bool isInClosedWindow(const Element& element) override {
    return talk(false, [&](Conversation& with) { return Desktop::isInClosedWindow(with, element); });
  }
  std::optional<uint32_t> windowNumber(const Element& window) override { return windowNumbers({window}).front(); }
  std::vector<std::optional<uint32_t>> windowNumbers(const std::vector<Element>& windows) override {
    std::vector<std::optional<uint32_t>> all(windows.size());
    return talk(all, [&](Conversation& with) {
      Places places(with, windows_);
      for (size_t i = 0; i < windows.size(); i++) all[i] = places.windowOf(windows[i]);
      return all;
    });
  }

  Code renewNames(const Element& inside, bool sparesMany) override {
    return talk(Code::noAttribute, [&](Conversation& with) { return Desktop::renewNames(with, inside, sparesMany); });
  }
  std::vector<Properties> read(const std::vector<Element>& elements) override {
    const std::vector<Properties> none(elements.size(), Properties{.code = Code::gone});
    return talk(none, [&](Conversation& with) {
      Places places(with, windows_);
      places.ask(elements);
      std::vector<Properties> all = readWith(with, elements);
      for (size_t i = 0; i < elements.size(); i++) {
        all[i].frame = places.onScreen(elements[i], all[i].frame);
        all[i].answered = with.answered(elements[i].program());
      }
      return all;
    });
  }
  std::vector<Properties> readContents(const std::vector<Element>& elements) override {
    const std::vector<Properties> none(elements.size(), Properties{.code = Code::gone});
    return talk(none, [&](Conversation& with) {
      std::vector<Properties> all = readWith(with, elements);
      for (size_t i = 0; i < elements.size(); i++) {
        all[i].frame.reset();
        all[i].answered = with.answered(elements[i].program());
      }
      return all;
    });
  }
  Tree walk(const std::vector<Element>& from, const Walk& limits) override {
    return talk(Tree(), [&](Conversation& with) {
      std::vector<Root> roots;
      Places places(with, windows_);
      follow(with, from);
      for (const Element& each : from) {
        const bool isPlain = limits.contentsOnly && !habitsOf(with, each).hiddenHasNoPlace;
        roots.push_back(isPlain ? Root{each, Ground()} : Root{each, places.groundOf(each), places.popupsOf(each)});
      }
      Turns::Turn turn(turns_);
      with.onSlow([&] { turn.giveAway(); });
      Tree tree = Desktop::walk(with, roots, limits);
      for (Tree::Node& each : tree.nodes) {
        if (each.level > 1 || limits.contentsOnly) continue;
        if (!each.properties.frame) each.properties.frame = places.onScreen(each.element, {});
      }
      return tree;
    });
  }
  Reply<std::vector<Element>> children(const Element& element) override {
    return elements([&](Conversation& with) { return Lookup::children(with, element); });
  }
  Reply<std::optional<Element>> parent(const Element& element) override {
    return talk(nobody, [&](Conversation& with) { return Lookup::parent(with, element); });
  }
  Reply<std::optional<Element>> at(const Element& application, Point point) override {
    return talk(nobody, [&](Conversation& with) { return Places(with, windows_).at(application, point); });
  }
  Matches search(const std::vector<Element>& from, std::string_view text, size_t most, double seconds) override {
    return talk(Matches{.whole = false}, [&](Conversation& with) {
      Turns::Turn turn(turns_);
      with.onSlow([&] { turn.giveAway(); });
      follow(with, from);
      Matches found = searchNames(with, from, text, most, seconds);
      follow(with, found.elements);
      std::erase_if(found.elements, [&](const Element& each) { return with.line().hidden().isPart(each); });
      return found;
    });
  }
  Reply<std::string> pageAddress(const Element& area) override;
  Reply<std::vector<MenuItem>> menuItems(const Element& menu) override {
    return talk<Reply<std::vector<MenuItem>>>({Code::gone, {}},
                                              [&](Conversation& with) { return Desktop::menuItems(with, menu); });
  }
  MenuItem menuItem(const Element& item) override {
    return talk<MenuItem>({.element = item}, [&](Conversation& with) { return Desktop::menuItem(with, item); });
  }

  std::vector<std::string> actions(const Element& element) override {
    return talk<std::vector<std::string>>({}, [&](Conversation& with) { return Actions::of(with, element); });
  }
  Code perform(const Element& element, std::string_view action) override {
    return talk(Code::gone, [&](Conversation& with) { return Actions::perform(with, element, action); });
  }
  bool mayGoUnheard(const Element& element) override {
    return talk(false, [&](Conversation& with) { return Actions::mayGoUnheard(with, element); });
  }
  Code choose(const Element& button, size_t choice) override {
    return talk(Code::gone, [&](Conversation& with) {
      return Hands(with, button).act(Bus::selectChild, g_variant_new("(i)", static_cast<int32_t>(choice)));
    });
  }
  Code setFocused(const Element& element, bool staysBehind) override {
    return talk(Code::gone, [&](Conversation& with) {
      const auto window = Lookup::focusedWindow(with, rootOf(element));
      const bool behind = window.code == Code::ok && !window.value;
      const bool inOther = staysBehind && window.value && Desktop::windowAround(with, element) != *window.value;
      const bool wouldRaise = (behind || inOther) && habitsOf(with, element).focusRaises;
      const Code code = wouldRaise ? Code::ok : Hands(with, element).act(Bus::grabFocus, nullptr);
      // A program behind tells only when it comes to the front.
      if (code == Code::ok && !inOther) with.line().know(element.program(), &Line::Known::focused, element);
      return code;
    });
  }
  bool placesAreRough(const Element& element) override {
    return talk(false, [&](Conversation& with) { return habitsOf(with, element).tellsRoughPlaces; });
  }
  Code reveal(const Element& element) override {
    return talk(Code::gone, [&](Conversation& with) { return Actions::reveal(with, element); });
  }

  bool canSetValue(const Element& element) override {
    const bool can = talk(
        false, [&](Conversation& with) { return Fields::editable(with, element) || Fields::isNumber(with, element); });
    return can && !isOverruled(element);
  }
  Code setValue(const Element& element, std::string_view text) override {
    return talk(Code::gone, [&](Conversation& with) { return Fields::setValue(with, element, text); });
  }
  bool isNumber(const Element& element) override {
    return talk(false, [&](Conversation& with) { return Fields::isNumber(with, element); });
  }
  bool holdsChoice(const Element& field) override {
    return talk(false, [&](Conversation& with) { return Fields::holdsChoice(with, field); });
  }
  void tryLetter(const Element& field) override {
    talk(false, [&](Conversation& with) {
      Fields::tryLetter(with, field);
      return true;
    });
  }
  bool canInsert(const Element& element) override {
    return talk(false, [&](Conversation& with) { return Fields::editable(with, element); }) && !isOverruled(element);
  }
  Code insert(const Element& element, std::string_view text) override {
    return talk(Code::gone, [&](Conversation& with) { return Fields::insert(with, element, text); });
  }
  Reply<std::optional<TextRange>> selection(const Element& element) override {
    return talk<Reply<std::optional<TextRange>>>({Code::gone, {}},
                                                 [&](Conversation& with) { return Fields::selection(with, element); });
  }
  Code select(const Element& element, TextRange range) override {
    return talk(Code::gone, [&](Conversation& with) { return Fields::select(with, element, range); });
  }
  Reply<std::optional<int64_t>> length(const Element& element) override {
    return talk<Reply<std::optional<int64_t>>>({Code::gone, {}},
                                               [&](Conversation& with) { return Fields::length(with, element); });
  }
  Reply<std::optional<Rectangle>> bounds(const Element& element, TextRange range) override {
    return talk<Reply<std::optional<Rectangle>>>({Code::gone, {}}, [&](Conversation& with) {
      auto reply = Fields::bounds(with, element, range);
      reply.value = Places(with, windows_).onScreen(element, reply.value);
      return reply;
    });
  }

  std::vector<std::string> boxNames(const Element& element) override {
    return talk(std::vector<std::string>(), [&](Conversation& with) { return Desktop::boxNames(with, element); });
  }
  bool drawsPages(const Element& element) override {
    return talk(false, [&](Conversation& with) { return habitsOf(with, element).isBrowser; });
  }
  Code exposeWeb(int32_t pid) override {
    // The service is on since the first call; a browser builds its tree once somebody reads there.
    auto root = application(pid);
    if (!root) return trusted() ? Code::noAttribute : Code::gone;
    return walk({*root}, {.levels = 12, .elements = 200}).nodes.empty() ? Code::noAnswer : Code::ok;
  }

 private:
  static inline const Reply<std::optional<Element>> nobody{Code::gone, std::nullopt};

  /// Whether it is in a dialog behind that takes what is chosen in its list, whatever the field says.
  bool isOverruled(const Element& field) {
    const auto dialog = talk(std::optional<Element>(), [&](Conversation& with) {
      std::optional<Element> each = habitsOf(with, field).prefersChosenFile ? std::optional(field) : std::nullopt;
      for (int level = 0; each && level < 30; level++) {
        const Reading its = Lookup::read(with, *each, Detail::glance);
        if (its.states.has(ATSPI_STATE_ACTIVE)) break;
        if (its.role == ATSPI_ROLE_DIALOG) return each;
        each = Lookup::parent(with, *each).value;
      }
      return std::optional<Element>();
    });
    const std::string name = dialog ? read(std::vector{field}).front().value.value_or("") : "";
    if (name.empty()) return false;
    const Tree all = walk({*dialog}, {.elements = 1000});
    for (const Tree::Node& each : all.nodes) {
      if (each.properties.selected && each.properties.label() == name) return true;
    }
    return false;
  }

  /// To be called before anything of the elements is told.
  static void follow(Conversation& with, const std::vector<Element>& elements) {
    std::set<std::string> programs;
    for (const Element& each : elements) {
      if (each && programs.insert(each.program()).second) Concealing::checkWatched(with, each.program());
    }
    for (const Element& each : elements) {
      if (each) Concealing::follow(with, each);
    }
  }

  /// Their frames are as their programs count.
  static std::vector<Properties> readWith(Conversation& with, const std::vector<Element>& elements) {
    std::vector<Properties> all(elements.size(), Properties{.code = Code::gone});
    follow(with, elements);
    for (size_t i = 0; i < elements.size(); i++) {
      if (!elements[i]) continue;
      Desktop::read(with, elements[i], Detail::full,
                    [&all, i](Reading& reading) { all[i] = std::move(reading.properties); });
    }
    with.finish();
    return all;
  }

  /// Does a piece of work that talks to programs, or gives `without` where there is no bus.
  template <class T, class Work>
  T talk(T without, Work&& work) {
    auto line = lines_.get();
    if (!line) return without;
    Conversation conversation(line);
    return work(conversation);
  }

  template <class Find>
  Reply<std::vector<Element>> elements(Find&& find) {
    return talk<Reply<std::vector<Element>>>({Code::gone, {}}, [&](Conversation& with) {
      const Reply<std::vector<Reading>> found = find(with);
      Reply<std::vector<Element>> reply{found.code, {}};
      for (const Reading& each : found.value) reply.value.push_back(each.element);
      return reply;
    });
  }

  Lines lines_;
  Turns turns_;
  Windows& windows_;
};

Reply<std::string> BusAccessibility::pageAddress(const Element& area) {
  return talk<Reply<std::string>>({Code::gone, ""}, [&](Conversation& with) {
    Reply<std::string> reply;
    for (const char* name : {"URI", "DocURL"}) {
      with.ask(area, Bus::getAttributeValue, g_variant_new("(s)", name), [&](Code code, GVariant* values) {
        reply.code = code;
        reply.value = Values::text(values);
      });
      with.finish();
      if (!reply.value.empty()) break;
    }
    return reply;
  });
}

}  // namespace

const std::string& Properties::label() const {
  if (!title.empty()) return title;
  return description.empty() ? placeholder : description;
}

Properties Accessibility::read(const Element& element) { return read(std::vector{element}).front(); }
Properties Accessibility::readContents(const Element& element) { return readContents(std::vector{element}).front(); }

std::unique_ptr<Accessibility> makeAccessibility(double timeout, Windows& windows) {
  return std::make_unique<BusAccessibility>(timeout, windows);
}

}  // namespace Desktop
