#include "PlimBrowserEngine/Acting/Hands.h"

#include <algorithm>
#include <ranges>

#include "Base/Text/Text.h"
#include "PlimBrowserEngine/Acting/Keys.h"
#include "PlimBrowserEngine/Scripts/Scripts.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Browser/BrowserHands.h"
#include "PlimCore/Browser/FieldText.h"
#include "PlimCore/Secrets/HiddenInput.h"
#include "PlimCore/Settings/BrowserPolicy.h"

namespace PlimBrowserEngine {

using Base::JSON;
using PlimCore::BrowserRefused;
using PlimCore::TargetError;

namespace {

constexpr int64_t shift = 8;  // among the modifiers

double numberAt(const JSON& json, std::string_view key) {
  const JSON* member = json[key];
  return member ? member->number().value_or(0) : 0;
}

/// Throws what keeps a press or a value from the element; `at` is what its script said.
void checkWay(const JSON& at) {
  if (at.isTrue("gone")) throw ElementGone();
  if (at.isTrue("hidden")) throw TargetError(TargetError::Kind::notFound, "it is not shown in its page now");
  if (auto sleeps = at.textAt("sleeps")) {
    throw PlimCore::BrowserCovered("it lies " + *sleeps + "; nothing was done. Answer or close that first");
  }
  const std::optional<std::string> cover = at.textAt("cover");
  if (cover == "through") {
    throw PlimCore::BrowserCovered(
        "it lets the pointer through, so its page takes no press on it now; nothing was done");
  }
  if (cover) {
    throw PlimCore::BrowserCovered("it is under " + *cover + " of its page; nothing was done. Close that, or scroll");
  }
}

/// Tries again for a moment while something lies over the element, as a dialog that closes.
auto onceFree(const auto& work) {
  constexpr double patience = 1, step = 0.05;  // seconds
  const Base::Clock& clock = Base::monotonicClock();
  for (const double end = clock.now() + patience;;) {
    try {
      return work();
    } catch (const PlimCore::BrowserCovered&) {
      if (clock.now() >= end || !Base::pause(clock, step)) throw;
    }
  }
}

std::string listOf(const JSON* choices) {
  std::vector<std::string> all;
  for (const JSON& each : choices && choices->array() ? *choices->array() : JSON::Array()) {
    if (each.string()) all.push_back(*each.string());
  }
  return Base::joined(all, ", ");
}

/// A hidden value goes in only where it was to go. Its page can have gone elsewhere since, or another frame have taken
/// the keyboard.
void checkPlace(const PageObject& field) {
  const PlimCore::HiddenInput* hidden = PlimCore::HiddenInput::current.get();
  if (!hidden || !hidden->at) return;
  const PlimCore::WebOrigin* wanted = hidden->at->origin();
  const std::optional<PlimCore::WebOrigin> site = field.site();
  if (wanted ? site == *wanted : !site) return;
  throw BrowserRefused("the field is not on " + hidden->at->text() + " any more, where it was to go; nothing was " +
                       "typed or attached. Observe again");
}

bool isOneSite(const PageObject& one, const PageObject& other) { return one.site() == other.site(); }

/// A date in the way the field shows dates; any other value as it is.
std::string inItsWay(const std::string& value, const JSON& shown) {
  for (const JSON& each : shown.array() ? *shown.array() : JSON::Array()) {
    if (!each.string()) continue;
    if (auto date = PlimCore::FieldText::date(value, *each.string())) return *date;
  }
  return value;
}

/// More than the part of a date that one of its parts takes.
bool isWholeDate(const std::string& text) {
  constexpr size_t longestPart = 4;
  const bool isLong = text.size() > longestPart || text.find(':') != text.npos;
  return isLong && std::ranges::any_of(text, [](char it) { return it >= '0' && it <= '9'; });
}

}  // namespace

void Hands::tell(const std::string& tab, Pointer::Kind kind, int64_t count) {
  told_({.tab = tab, .kind = kind, .count = count});
}

void Hands::tell(const std::string& tab, Pointer::Kind kind, Point at, std::optional<Point> to, Point wheel) {
  const double width = double(policy_.browserViewportWidth), height = double(policy_.browserViewportHeight);
  const PlimCore::BrowserHands::Viewport page{width, height};
  Pointer step{.tab = tab, .kind = kind};
  if (auto place = PlimCore::BrowserHands::fraction(at.x, at.y, page)) std::tie(step.x, step.y) = *place;
  auto end = to ? PlimCore::BrowserHands::fraction(to->x, to->y, page) : std::nullopt;
  if (end) std::tie(step.toX, step.toY) = *end;
  if (kind == Pointer::Kind::scroll) {
    step.dx = wheel.x / width;
    step.dy = wheel.y / height;
  }
  told_(step);
}

Hands::Point Hands::outOf(const Found& element, const JSON& inside, bool toPress) {
  JSON at = inside;
  const Tab it = tabs_.at(element.tab);
  PageObject object = element.object;
  constexpr int deepest = 20;
  for (int depth = 0; !at.isTrue("top") && depth < deepest; depth++) {
    const std::string frame = reader_.frameOf(object);
    auto apart = it.frames.find(frame);
    if (apart != it.frames.end()) object.session = apart->second.parent;
    const std::optional<PageObject> holder = frame.empty() ? std::nullopt : reader_.holderOf(object.session, frame);
    if (!holder) throw ElementGone();
    object = *holder;
    at = reader_.run(object, Scripts::outward, {numberAt(at, "x"), numberAt(at, "y"), numberAt(at, "width"), toPress});
    checkWay(at);
  }
  const Point place{numberAt(at, "x"), numberAt(at, "y")};
  const bool isFrame = inside.isTrue("isFrame");
  if (isFrame || element.object.session != it.session) waitForFrame(element, place, isFrame);
  return place;
}

Hands::Point Hands::aim(const Found& element, bool toPress, std::string_view sight) {
  const JSON at = reader_.run(element.object, Scripts::aim, {toPress, element.sign, sight});
  checkWay(at);
  Point point = outOf(element, at, toPress);
  point.isCovered = at.isTrue("isCovered");
  point.isFrame = at.isTrue("isFrame");
  point.isAway = at.isTrue("isAway");
  return point;
}

Hands::Point Hands::reach(const Found& element, std::string_view sight) {
  return onceFree([&] { return aim(element, true, sight); });
}

void Hands::waitUntilEnabled(const Found& element) {
  constexpr double patience = 1, step = 0.05;  // seconds in which a page may still look at what was filled in
  const Base::Clock& clock = Base::monotonicClock();
  const double end = clock.now() + patience;
  while (reader_.run(element.object, Scripts::isDisabled) == JSON(true)) {
    if (clock.now() < end && Base::pause(clock, step)) continue;
    throw BrowserRefused(
        "it is disabled in its page now, so nothing was done; the page may first want something filled in or chosen");
  }
}

void Hands::waitForFrame(const Found& element, Point at, bool isInside) {
  constexpr double longest = 3, step = 0.02;  // seconds
  const Base::Clock& clock = Base::monotonicClock();
  const double end = clock.now() + longest;
  const std::string session = tabs_.at(element.tab).session;
  const std::optional<PageObject> apart = reader_.apart(element);
  if (!apart) throw ElementGone();
  do {
    reader_.run(*apart, Scripts::hearPointer);
    // A pointer that rests is not told of.
    for (const double aside : {1, 0}) tabs_.callAll(session, {mouse("mouseMoved", {at.x + aside, at.y})});
    if (reader_.run(*apart, Scripts::heardPointer) == JSON(!isInside)) return;
  } while (clock.now() < end && Base::pause(clock, step));
}

Connection::Step Hands::mouse(std::string_view type, Point at, std::string_view button, int64_t count) {
  const int64_t held = type == "mouseMoved" && button == "left" ? 1 : 0;
  // See `Scripts::guardPresses`: in a page inside of the element anything may be pressed.
  const double force = at.isFrame ? PlimCore::BrowserHands::mouseForce : 0;
  return {"Input.dispatchMouseEvent",
          {{"type", type},
           {"x", at.x},
           {"y", at.y},
           {"button", button},
           {"buttons", held},
           {"clickCount", count},
           {"force", force}}};
}

PressGuard::End Hands::play(const Found& element, Point at, PressGuard::Way way, std::vector<Connection::Step> steps) {
  std::optional<PressGuard> guard;
  if (!at.isCovered && !at.isFrame) guard.emplace(reader_, element, way);
  tabs_.callAll(tabs_.at(element.tab).session, std::move(steps));
  return guard ? guard->end() : PressGuard::End::taken;
}

void Hands::click(const Found& element, PlimCore::MouseButton button, int64_t count) {
  const bool left = button == PlimCore::MouseButton::left;
  if (const JSON choices = left ? reader_.run(element.object, Scripts::choices) : JSON(); choices.array()) {
    // Its list would open outside of the page, where nobody can read it.
    tabs_.note(element.tab, "the list stays closed; set_value takes one of: " + listOf(&choices));
    return;
  }
  if (left) waitUntilEnabled(element);
  std::string kind = kindOf(element.object);
  const Point at = reach(element);
  const std::string_view name = Base::textOf(button);
  const Pointer::Kind once = button == PlimCore::MouseButton::right ? Pointer::Kind::rightClick : Pointer::Kind::click;
  tell(element.tab, count > 1 ? Pointer::Kind::doubleClick : once, at);
  // All at once, so that the page has little time to change under the pointer.
  std::vector<Connection::Step> steps = {mouse("mouseMoved", at)};
  for (int64_t each = 1; each <= std::max<int64_t>(count, 1); each++) {
    steps.push_back(mouse("mousePressed", at, name, each));
    steps.push_back(mouse("mouseReleased", at, name, each));
  }
  const PressGuard::End end = play(element, at, PressGuard::Way::press, std::move(steps));
  if (end == PressGuard::End::missed) throw ElementGone();
  if (end == PressGuard::End::unseen) {
    // Where nothing has moved, it went to a page inside of the element.
    const Point now = aim(element, true);
    if (now.x != at.x || now.y != at.y) throw ElementGone();
  }
  if (end == PressGuard::End::half) {
    throw BrowserRefused(
        "the page changed it while the button was down, and saw no whole press; look at what it made of that, then "
        "press again");
  }
  remember(element, std::move(kind));
  tellOfLeft(element.tab);
}

void Hands::remember(const Found& element, std::string kind) {
  Base::Monitor::Hold hold(monitor_);
  clicked_[element.tab] = {element.object, std::move(kind)};
}

bool Hands::forget(const std::string& tab) {
  Base::Monitor::Hold hold(monitor_);
  return clicked_.erase(tab) > 0;
}

void Hands::hover(const Found& element) {
  const Point at = aim(element, false);
  tell(element.tab, Pointer::Kind::hover, at);
  if (play(element, at, PressGuard::Way::hover, {mouse("mouseMoved", at)}) != PressGuard::End::taken) {
    throw ElementGone();
  }
}

void Hands::scroll(const Found& element, double dx, double dy) {
  const JSON inside = reader_.run(element.object, Scripts::scroller, {dx, dy});
  if (inside.isTrue("gone")) throw ElementGone();
  // What is out of sight altogether comes into it first.
  const Point at = inside.isTrue("away") ? aim(element, false) : outOf(element, inside, false);
  tell(element.tab, Pointer::Kind::scroll, at, {}, {dx, dy});
  tabs_.call(tabs_.at(element.tab).session, "Input.dispatchMouseEvent",
             {{"type", "mouseWheel"}, {"x", at.x}, {"y", at.y}, {"deltaX", dx}, {"deltaY", dy}});
  const JSON now = reader_.run(element.object, Scripts::scrolled, {dx, dy, numberAt(inside, "at")});
  if (now.string()) tabs_.note(element.tab, *now.string());
}

void Hands::event(const Connection::Event& event) {
  if (event.method != "Input.dragIntercepted") return;
  const JSON* data = event.params["data"];
  Base::Monitor::Hold hold(monitor_);
  drags_[event.session] = data ? *data : JSON();
  hold.changed();
}

void Hands::drag(const Found& from, const Found& to) {
  if (from.tab != to.tab) throw BrowserRefused("both ends of a drag lie in one tab");
  const std::string session = tabs_.at(from.tab).session;
  aim(to, false);
  const Point begin = reach(from, "nearest");
  Point end = aim(to, false, "still");
  tell(from.tab, Pointer::Kind::drag, begin, end);
  {
    Base::Monitor::Hold hold(monitor_);
    drags_.erase(session);
  }
  tabs_.call(session, "Input.setInterceptDrags", {{"enabled", true}});
  struct Back {
    Tabs& tabs;
    const std::string& session;
    std::vector<Connection::Step> letGo;  ///< where the drag began; empty once the button is up
    ~Back() {
      try {
        if (!letGo.empty()) tabs.callAll(session, std::move(letGo));
        tabs.call(session, "Input.setInterceptDrags", {{"enabled", false}});
      } catch (const PlimCore::AgentError&) {
        // The page is gone.
      }
    }
  } back{tabs_, session, {mouse("mouseMoved", begin, "left"), mouse("mouseReleased", begin, "left", 1)}};

  // Pages follow the pointer from one picture to the next, and look where it rests before they let go.
  constexpr int steps = 5;
  const PressGuard::End pressed =
      play(from, begin, PressGuard::Way::drag, {mouse("mouseMoved", begin), mouse("mousePressed", begin, "left", 1)});
  if (pressed == PressGuard::End::missed) throw ElementGone();
  constexpr double hold = 0.3;  // seconds; pages that tell a drag from a press or a scroll want up to a quarter
  if (reader_.run(from.object, Scripts::isHeld) == JSON(true)) Base::pause(Base::monotonicClock(), hold);
  if (end.isAway) {
    // Both do not fit in. The page scrolls under the held button, once it knows of the drag.
    for (const double aside : {4, 8}) {
      tabs_.callAll(session, {mouse("mouseMoved", {begin.x + aside, begin.y + aside}, "left")});
      reader_.run(from.object, Scripts::drawn);
    }
    end = aim(to, false);
  }
  for (int i = 1; i <= steps + 1; i++) {
    const double part = std::min(1.0, double(i) / steps);
    const Point at{begin.x + (end.x - begin.x) * part, begin.y + (end.y - begin.y) * part};
    tabs_.callAll(session, {mouse("mouseMoved", at, "left")});
    reader_.run(to.object, Scripts::drawn);
  }
  std::optional<JSON> dragged;
  {
    constexpr double patience = 0.1;
    const Base::Clock& clock = Base::monotonicClock();
    Base::Monitor::Hold hold(monitor_);
    hold.wait(clock, clock.now() + patience, [&]() HOLDING(monitor_) { return drags_.contains(session); });
    if (auto found = drags_.find(session); found != drags_.end()) dragged = found->second;
  }
  const auto carry = [&](std::string_view type, Point at) {
    tabs_.call(session, "Input.dispatchDragEvent", {{"type", type}, {"x", at.x}, {"y", at.y}, {"data", *dragged}});
  };
  // A column without anything in it can only be named by its head. Pages that take things below that show them there.
  if (const JSON room = reader_.run(to.object, Scripts::emptyBelow); room.object()) {
    const Point below = outOf(to, room, false);
    if (dragged) carry("dragEnter", end);
    for (const double aside : {2, 0}) {
      const Point at{below.x + aside, below.y};
      dragged ? carry("dragOver", at) : tabs_.callAll(session, {mouse("mouseMoved", at, "left")});
      reader_.run(to.object, Scripts::drawn);
    }
    if (!reader_.run(to.object, Scripts::emptyBelow).object()) end = below;
  }
  if (dragged) {
    for (std::string_view type : {"dragEnter", "dragOver", "drop"}) carry(type, end);
  }
  tabs_.callAll(session, {mouse("mouseMoved", end, "left"), mouse("mouseReleased", end, "left", 1)});
  back.letGo.clear();
}

void Hands::setValue(const Found& element, const std::string& value) {
  checkPlace(element.object);
  std::string kind = kindOf(element.object);
  const std::string given = inItsWay(value, reader_.run(element.object, Scripts::dates));
  const JSON answer = onceFree([&] {
    JSON said = reader_.run(element.object, Scripts::setValue, {given, element.sign});
    checkWay(said);
    return said;
  });
  if (answer.isTrue("passed")) return setValue({element.tab, focused(element.tab), {}}, value);
  if (auto no = answer.textAt("no")) throw BrowserRefused("the value was not set: " + *no);
  if (const JSON* choices = answer["choices"]) {
    const double more = numberAt(answer, "more");
    throw BrowserRefused("it has no such choice; it takes one of: " + listOf(choices) +
                         (more > 0 ? " and " + Base::text(more) + " more" : ""));
  }
  tabs_.with(element.tab, [](Tab& it) { it.typed = it.unsent = true; });
  remember(element, std::move(kind));
  if (auto holds = answer.textAt("holds")) {
    checkKept(element, *holds, {.isTaken = answer.isTrue("taken"), .was = answer.textAt("was").value_or("")});
  }
  tellOfLeft(element.tab);
  watchLeaving(element.tab, element.object);
  try {
    if (reader_.run(element.object, Scripts::hasOpened) != JSON(true)) return;
    tabs_.note(
        element.tab,
        "its page has opened a list or panel for it, and may keep only what is chosen there or followed by Return");
  } catch (const CallRefused&) {
    // Its page went on.
  }
}

void Hands::watchLeaving(const std::string& tab, const PageObject& field) {
  if (PlimCore::HiddenInput::current.get()) return;
  try {
    if (reader_.run(field, Scripts::watchLeaving) != JSON(true)) return;
  } catch (const PlimCore::AgentError&) {
    return;  // its page went on, or is held up; the text is in
  }
  Base::Monitor::Hold hold(monitor_);
  filled_[tab].push_back(field);
}

void Hands::tellOfLeft(const std::string& tab) {
  std::vector<PageObject> fields;
  {
    Base::Monitor::Hold hold(monitor_);
    if (auto found = filled_.extract(tab)) fields = std::move(found.mapped());
  }
  // What went in now may be in one of them.
  if (fields.empty() || PlimCore::HiddenInput::current.get()) return;
  std::erase_if(fields, [&](const PageObject& field) {
    try {
      const JSON left = reader_.run(field, Scripts::left);
      if (!left.object()) return false;
      const std::string held = left.textAt("held").value_or(""), now = left.textAt("now").value_or("");
      if (PlimCore::FieldText::says(now, held)) return true;
      const std::optional<PlimCore::AXNode> node = reader_.describe(tab, field);
      if (!node || node->role == "AXSecureTextField") return true;
      const auto quoted = [](const std::string& text) {
        constexpr size_t most = 80;
        return text.empty() ? "nothing" : "\"" + Base::shortened(PlimCore::FieldText::plain(text), most) + "\"";
      };
      tabs_.note(tab, "when the field " + quoted(node->label) + " was left its page changed " + quoted(held) + " to " +
                          quoted(now));
    } catch (const PlimCore::AgentError&) {
      // Its page went on, or is held up; the step itself is done.
    }
    return true;
  });
  Base::Monitor::Hold hold(monitor_);
  std::vector<PageObject>& still = filled_[tab];
  still.insert(still.begin(), fields.begin(), fields.end());
}

void Hands::checkKept(const Found& element, const std::string& value, const Set& set) {
  constexpr double longest = 0.5, step = 0.03;  // seconds that a page may take to write a value in its own way
  const Base::Clock& clock = Base::monotonicClock();
  const double end = clock.now() + longest;
  std::string held;
  bool isHidden = PlimCore::HiddenInput::current.get() != nullptr;
  try {
    while (clock.now() < end && Base::pause(clock, step)) {
      const JSON now = reader_.run(element.object, Scripts::holding);
      if (!now.string() || PlimCore::FieldText::says(*now.string(), value)) return;
      held = *now.string();
    }
    const std::optional<PlimCore::AXNode> node = reader_.describe(element.tab, element.object);
    isHidden |= node && node->role == "AXSecureTextField";
  } catch (const CallRefused&) {
    return;  // its page went on
  }
  if (!isHidden && !set.was.empty() && held == set.was && !set.isTried &&
      std::ranges::all_of(value, [](char it) { return it >= ' ' && PageKey::typing(it); }) &&  // Return may send it
      reader_.run(element.object, Scripts::selectAll) == JSON(true)) {
    // Some fields take a number from the keys alone.
    pressAll(element.object, tabs_.at(element.tab).session, value);
    return checkKept(element, value, {.isTaken = false, .was = set.was, .isTried = true});
  }
  if (set.isTaken && held.empty()) {
    return tabs_.note(element.tab, "the page took the value and emptied the field; look at what it made of it");
  }
  constexpr size_t most = 200;
  const std::string shown =
      held.empty() ? "nothing" : "\"" + Base::shortened(PlimCore::FieldText::plain(held), most) + "\"";
  throw BrowserRefused("the page kept something else than the value: the field " +
                       (isHidden ? "differs from it" : "holds " + shown + " now"));
}

void Hands::press(const std::string& session, std::string_view key, int64_t modifiers) {
  const std::optional<PageKey> it = PageKey::named(key, modifiers & shift);
  if (!it) throw BrowserRefused("the plim browser has no key " + std::string(key));
  // Pages may watch which keys are held, and some look at these alone.
  std::vector<Connection::Step> down, up;
  int64_t held = 0;
  for (const auto& [modifier, each] : heldFor(modifiers)) {
    up.push_back({"Input.dispatchKeyEvent", each.event("keyUp", held)});
    down.push_back({"Input.dispatchKeyEvent", each.event("keyDown", held |= modifier)});
  }
  down.push_back({"Input.dispatchKeyEvent", it->event("keyDown", modifiers)});
  down.push_back({"Input.dispatchKeyEvent", it->event("keyUp", modifiers)});
  std::ranges::move(up | std::views::reverse, std::back_inserter(down));
  tabs_.callAll(session, std::move(down));
}

void Hands::press(const std::string& session, const PageKey& key, int64_t modifiers) {
  tabs_.call(session, "Input.dispatchKeyEvent", key.event("keyDown", modifiers));
  tabs_.call(session, "Input.dispatchKeyEvent", key.event("keyUp", modifiers));
}

void Hands::type(const std::string& tab, const std::string& text) {
  tell(tab, Pointer::Kind::type, static_cast<int64_t>(Base::characters(text)));
  fieldInUse(tab);
  insert(tab, text);
  tellOfLeft(tab);
  if (const std::optional<PageObject> field = reader_.focused(tab)) watchLeaving(tab, *field);
}

std::optional<PageObject> Hands::awaitFocus(const std::string& tab) {
  constexpr double patience = 0.3, step = 0.01;  // seconds
  const Base::Clock& clock = Base::monotonicClock();
  const double end = clock.now() + patience;
  do {
    if (std::optional<PageObject> field = reader_.focused(tab)) return field;
  } while (clock.now() < end && Base::pause(clock, step));
  return std::nullopt;
}

PageObject Hands::focused(const std::string& tab) {
  if (std::optional<PageObject> field = awaitFocus(tab)) return *field;
  throw BrowserRefused("nothing in the page has the keyboard; click the field first");
}

std::string Hands::kindOf(const PageObject& element) {
  try {
    const JSON kind = reader_.run(element, Scripts::fieldKind);
    return kind.string() ? *kind.string() : "no";
  } catch (const CallRefused&) {
    return "no";  // its page went on
  }
}

PageObject Hands::fieldInUse(const std::string& tab) {
  PageObject field = focused(tab);
  std::optional<Clicked> clicked;
  {
    Base::Monitor::Hold hold(monitor_);
    if (auto found = clicked_.find(tab); found != clicked_.end()) clicked = found->second;
  }
  if (!clicked) return field;
  const bool isThere = kindOf(clicked->element) != "no";
  if (isThere && !isOneSite(clicked->element, field)) {
    throw BrowserRefused(
        "a frame of another site took the keyboard from the field that was clicked; nothing was typed. set_value puts "
        "a text into the field that you name");
  }
  if (!isThere && clicked->kind == "field" && kindOf(field) == "account") {
    throw BrowserRefused(
        "the field that was clicked is gone, and its page wants somebody to sign in; nothing was typed. Observe, and "
        "click the field that you mean");
  }
  return field;
}

std::optional<Hands::Typed> Hands::typed(const std::string& tab) {
  Base::Monitor::Hold hold(monitor_);
  auto last = typed_.extract(tab);
  return last ? std::optional(std::move(last.mapped())) : std::nullopt;
}

void Hands::insert(const std::string& tab, const std::string& text) {
  PageObject field = focused(tab);
  const std::string page = tabs_.at(tab).session;
  tabs_.with(tab, [](Tab& it) { it.typed = it.unsent = true; });
  const JSON before = reader_.run(field, Scripts::holding);
  {
    Base::Monitor::Hold hold(monitor_);
    typed_[tab] = {field, before.string() ? *before.string() : ""};
  }
  const std::string takes = howItTakes(field);
  if (takes == "keys" || takes == "parts") {
    checkPlace(field);
    std::string keys = text;
    // A full part passes the keyboard on, and the next one may take a blank for a zero.
    if (takes == "parts") std::erase(keys, ' ');
    pressAll(field, page, keys);
    const std::optional<PageObject> now = before.string() ? reader_.focused(tab) : std::nullopt;
    if (!now) return;
    // A sheet has brought up the field of another cell.
    Base::Monitor::Hold hold(monitor_);
    typed_[tab] = {*now, ""};
    return;
  }
  const bool hasLines =
      (takes == "lines" || text.find('\n') < text.size() - 1) && !PlimCore::HiddenInput::current.get();
  if (const auto left = hasLines ? reader_.run(field, Scripts::paste, {text}).number() : std::nullopt) {
    for (int i = 0; i < *left; i++) press(page, "return", 0);
    return;
  }
  bool isSheet = false;
  for (size_t at = 0; at <= text.size();) {
    const size_t end = std::min(text.find_first_of("\n\t", at), text.size());
    try {
      if (end > at) {
        isSheet = enter(tab, field, text.substr(at, end - at), {.isFirst = at == 0, .isLast = end == text.size()});
      }
    } catch (const BrowserRefused& refused) {
      if (at == 0) throw;
      throw BrowserRefused(std::string(refused.what()) + ", but what came before went in");
    }
    if (end < text.size()) {
      forget(tab);  // the page may pass the keyboard on
      if (text[end] == '\n' && end > at) reader_.run(field, Scripts::offers, {true});
      // One that the text goes past is left as a whole, too.
      const bool isPassed = text[end] == '\t' && end == at && at > 0;
      const std::optional<PageObject> passed = isPassed ? reader_.focused(tab) : std::nullopt;
      press(page, text[end] == '\n' ? "return" : "tab", 0);
      if (passed) leaveDate(*passed, page);
      if (text[end] == '\t' && isWholeDate(text.substr(at, end - at))) leaveDate(field, page);
      if (end + 1 < text.size()) rest(field, Scripts::settled, {isSheet});
    }
    at = end + 1;
  }
}

bool Hands::beginUnseen(const std::string& tab, PageObject& field, std::string& text) {
  constexpr int64_t opens = 60;  // milliseconds
  const std::optional<PageKey> first = PageKey::typing(text.front());
  if (!first || PlimCore::HiddenInput::current.get() || howItTakes(field) != "text" ||
      reader_.run(field, Scripts::isUnseen) != JSON(true)) {
    return false;
  }
  press(tabs_.at(tab).session, *first, first->shifted ? shift : 0);
  text.erase(0, 1);
  rest(field, Scripts::rest, {opens});
  if (const std::optional<PageObject> now = reader_.focused(tab); now && isOneSite(*now, field)) field = *now;
  return true;
}

bool Hands::enter(const std::string& tab, PageObject& field, std::string text, Piece piece) {
  bool isSheet = beginUnseen(tab, field, text);
  if (text.empty()) return isSheet;
  if (putInto(field, tabs_.at(tab).session, text, piece.isLast)) return isSheet;
  // The Return or Tab before it has passed the keyboard on. What a frame of another site took is not for it.
  PageObject next = piece.isFirst ? field : focused(tab);
  if (!piece.isFirst && isOneSite(next, field)) isSheet = beginUnseen(tab, next, text);
  if (!piece.isFirst && isOneSite(next, field) &&
      (text.empty() || putInto(next, tabs_.at(tab).session, text, piece.isLast))) {
    field = std::move(next);
    Base::Monitor::Hold hold(monitor_);
    typed_[tab] = {field, ""};
    return isSheet;
  }
  throw BrowserRefused("the page took the keyboard elsewhere just then; nothing was typed");
}

std::string Hands::howItTakes(const PageObject& field) {
  constexpr std::string_view ways[] = {"text", "lines", "boxes", "drawn", "keys", "parts", "date", "mask", "away"};
  const JSON answer = reader_.run(field, Scripts::takes);
  const std::string takes = answer.string() ? *answer.string() : "the page is changing";
  if (std::ranges::count(ways, takes) == 0) throw BrowserRefused(takes + ". Nothing was typed");
  return takes;
}

bool Hands::putInto(const PageObject& field, const std::string& page, const std::string& text, bool isLast) {
  checkPlace(field);
  const bool isHidden = PlimCore::HiddenInput::current.get() != nullptr;
  const std::string takes = howItTakes(field);
  if (takes == "away") return false;
  if (takes == "date") {
    if (reader_.run(field, Scripts::putDate, {text}) != JSON(true)) pressAll(field, page, text);
    return true;
  }
  if (takes == "boxes" && isHidden) return reader_.run(field, Scripts::insertEach, {text}) == JSON(true);
  const bool fillsMask = takes == "mask" && !isHidden &&
                         std::ranges::all_of(text, [](char it) { return PageKey::typing(it).has_value(); });
  if (takes == "keys" || takes == "parts" || takes == "boxes" || fillsMask) {
    pressAll(field, page, text, isLast || takes != "keys");
    return true;
  }
  if (takes == "drawn") {
    if (reader_.run(field, Scripts::hasKeys) != JSON(true)) return false;
    tabs_.call(field.session, "Input.insertText", {{"text", text}});
    return true;
  }
  // Pages that wait for a key, such as a comma behind a name, hear of one.
  const std::optional<PageKey> last = isLast && !isHidden ? PageKey::typing(text.back()) : std::nullopt;
  const std::string begin = last ? text.substr(0, text.size() - 1) : text;
  if (!begin.empty() && reader_.run(field, Scripts::insert, {begin}) != JSON(true)) return false;
  if (!last) return true;
  if (reader_.run(field, Scripts::hasKeys) != JSON(true)) {
    return reader_.run(field, Scripts::insert, {std::string(1, text.back())}) == JSON(true);
  }
  press(page, *last, last->shifted ? shift : 0);
  return true;
}

void Hands::pressAll(const PageObject& element, const std::string& page, const std::string& text, bool isLast) {
  std::vector<PageKey> keys;
  for (char each : text) {
    const std::optional<PageKey> key = PageKey::typing(each);
    if (!key) {
      throw BrowserRefused(
          "what has the keyboard here takes single keys, and no key makes every letter of this text; nothing was "
          "typed. Open its field for text first (often with Return or a double click)");
    }
    keys.push_back(*key);
  }
  // Sheets bring up their field for a cell with its first key, and take a moment from one cell to the next.
  constexpr int64_t begins = 60, goesOn = 100;  // milliseconds
  const auto leaves = [](char it) { return it == '\t' || it == '\n'; };
  const bool isOneCell = isLast && std::ranges::none_of(text, leaves);
  for (size_t i = 0; i < keys.size(); i++) {
    if (reader_.run(element, Scripts::hasKeys) != JSON(true)) {
      throw BrowserRefused("a frame of the page took the keyboard while this was typed; look at what went in");
    }
    press(page, keys[i], keys[i].shifted ? shift : 0);
    if (isOneCell) continue;
    if (leaves(text[i]))
      rest(element, Scripts::rest, {goesOn});
    else if (i == 0 || leaves(text[i - 1]))
      rest(element, Scripts::rest, {begins});
  }
}

void Hands::rest(const PageObject& element, std::string_view script, JSON::Array arguments) {
  try {
    reader_.run(element, script, std::move(arguments));
  } catch (const CallRefused&) {
    // Its page went on.
  }
}

void Hands::leaveDate(const PageObject& field, const std::string& page) {
  constexpr int parts = 7;  // of a date with its time
  try {
    for (int i = 0; i < parts && reader_.run(field, Scripts::takes) == JSON("date"); i++) press(page, "tab", 0);
  } catch (const CallRefused&) {
    // Its page went on.
  }
}

/// What the window of a browser would do with the keys.
bool Hands::goThroughHistory(const std::string& session, const PlimCore::KeyCombo& combo) {
  constexpr int64_t alt = 1, control = 2;
  const int64_t modifiers = modifiersOf(combo);
  const std::string key = PlimCore::keyName(combo.key);
  if ((key == "f5" && !modifiers) || (key == "r" && modifiers == control)) {
    if (tabs_.find([&](const Tab& it) { return it.session == session && it.answersForm(); })) {
      throw BrowserRefused(
          "this page is the answer to a form, and loading it again would send the form once more; nothing was done. "
          "Use a link of the page or open_url; to send it again, fill it in again");
    }
    tabs_.call(session, "Page.reload", {});
    return true;
  }
  const bool back = (key == "left" && modifiers == alt) || (key == "[" && modifiers == control);
  const bool forth = (key == "right" && modifiers == alt) || (key == "]" && modifiers == control);
  if (!back && !forth) return false;
  const JSON history = tabs_.call(session, "Page.getNavigationHistory", {});
  const int64_t to = history.wholeAt("currentIndex").value_or(0) + (back ? -1 : 1);
  const JSON* entries = history["entries"];
  const bool isThere = entries && entries->array() && to >= 0 && to < static_cast<int64_t>(entries->array()->size());
  // The first entry is the empty page that the tab began with.
  if (!isThere || (back && to == 0))
    throw BrowserRefused(back ? "there is no page before this one" : "there is no page after this one");
  const int64_t entry = (*entries->array())[static_cast<size_t>(to)].wholeAt("id").value_or(0);
  tabs_.call(session, "Page.navigateToHistoryEntry", {{"entryId", entry}});
  return true;
}

void Hands::key(const std::string& tab, const PlimCore::KeyCombo& combo) {
  const std::string session = tabs_.at(tab).session;
  tell(tab, Pointer::Kind::key, 1);
  const bool isAfterClick = forget(tab);
  if (goThroughHistory(session, combo)) return;
  if (isAfterClick) awaitFocus(tab);  // a field that a press opens has the keyboard a moment later
  const PlimCore::KeyCombo spelled = combo.spelled();
  if (PlimCore::keyName(spelled.key) == "return" && !modifiersOf(spelled)) {
    if (const std::optional<PageObject> field = reader_.focused(tab)) reader_.run(*field, Scripts::offers, {false});
  }
  press(session, PlimCore::keyName(spelled.key), modifiersOf(spelled));
  tellOfLeft(tab);
}

void Hands::checkTakes(const PageObject& field, size_t files) {
  const JSON takes = reader_.run(field, Scripts::takesFiles);
  if (takes == JSON("none")) {
    throw BrowserRefused(
        "this is no file field, so nothing was attached. Click it: where its page then opens a file chooser, "
        "attach_file without element gives that the file");
  }
  if (files > 1 && takes == JSON("one")) {
    throw BrowserRefused("the field takes one file; none was attached. Attach the one that belongs there");
  }
}

void Hands::attach(const std::string& tab, const PageObject& field, const std::vector<std::string>& paths) {
  checkPlace(field);
  checkTakes(field, paths.size());
  tabs_.call(field.session, "DOM.setFileInputFiles",
             {{"files", JSON::Array(paths.begin(), paths.end())}, {"objectId", field.id}});
  try {
    const JSON kind = reader_.run(field, Scripts::missedKind);
    if (kind.string()) tabs_.note(tab, "the field asks for " + *kind.string() + ", so its page may not take this file");
  } catch (const PlimCore::AgentError&) {
    // Its page went on, or is held up; the step itself is done.
  }
}

}  // namespace PlimBrowserEngine
