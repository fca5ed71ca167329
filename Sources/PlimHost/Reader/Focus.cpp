#include "PlimHost/Reader/Focus.h"

#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>

#include "Base/Text/Text.h"
#include "Base/Time/Clock.h"
#include "Base/UnlessEmpty.h"
#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Person/PersonPrompt.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/Nodes.h"
#include "PlimHost/Reader/Surroundings.h"
#include "PlimHost/Windows/OwnProgram.h"
#include "System/Processes/Age.h"

namespace plim_host {

using PlimCore::AXFocus;

namespace {

struct Look {
  std::optional<AXFocus> focus;  ///< missing when nothing is in front
  std::optional<Desktop::Element> window, element;
  bool answered = true;  ///< the application told all of this in time
};

/// Programs without accessibility have windows too. One that has only just started may still come to show itself.
void addPlainWindow(AXReader& reader, const Desktop::App& app, AXFocus& focus) {
  auto active = reader.services().windows.active();
  if (!active || active->pid != app.pid || System::ageOf(active->pid) < reader.policy().agentLaunchMax) return;
  focus.window = active->title.value_or("");
  auto isIts = [&](const Desktop::Window& each) { return each.pid == app.pid && each.layer == 0; };
  focus.windows = std::ranges::count_if(reader.services().windows.windows(false), isIts);
}

/// An element as agents may see it: what the person types into a prompt that only they answer is theirs.
PlimCore::AXNode shown(const AXReader& reader, const Desktop::App& app, const Desktop::Properties& it) {
  return reader.policy().agentHandsOffApps.contains(app.id) ? PlimCore::PersonPrompt::withoutFieldValues(node(it))
                                                            : node(it);
}

/// Whether that title is of another window of the process than the one in front. Office programs are several
/// applications in one process, and tell late which of their windows has the keyboard.
bool isBehind(AXReader& reader, const std::string& title) {
  const std::vector<Desktop::Window> all = reader.services().windows.windows(false);
  const auto active = reader.services().windows.active();
  return active && active->title != title && std::ranges::any_of(all, [&](const Desktop::Window& each) {
           return each.pid == active->pid && each.title == title;
         });
}

/// The title of a dialog in front of which its program tells nothing, as of some message boxes of mail programs.
std::optional<std::string> silentDialog(AXReader& reader, const Desktop::Element& application,
                                        const std::optional<Desktop::Focus::Part>& told) {
  const auto active = reader.services().windows.active();
  const bool isDialog = active && active->belongsTo != 0 && active->pid == reader.accessibility().pid(application);
  if (!isDialog || (told && told->properties.label() == active->title)) return std::nullopt;
  Desktop::Accessibility& accessibility = reader.accessibility();
  for (const std::optional<uint32_t>& each : accessibility.windowNumbers(accessibility.windows(application).value)) {
    if (!each || each == active->number) return std::nullopt;
  }
  return active->title.value_or("");
}

Look look(AXReader& reader) {
  Look look;
  auto front = reader.services().apps.front();
  if (!front) return look;
  AXFocus& focus = look.focus.emplace(AXFocus{.app = front->name, .bundleID = Base::unlessEmpty(front->id)});
  if (front->id == Desktop::lockScreen) {
    focus.notes = {"the screen is locked; what opens shows behind the lock"};
    return look;
  }
  auto application = reader.application(*front);
  if (!application) {
    if (!isOurs(front->pid.value_or(0))) addPlainWindow(reader, *front, focus);
    return look;
  }
  Desktop::Focus found = reader.accessibility().focus(*application);
  if (found.windows > 1 && found.window && isBehind(reader, found.window->properties.label())) {
    found.window.reset();
    found.element.reset();
  }
  if (const auto silent = silentDialog(reader, *application, found.window)) {
    focus.window = *silent;
    focus.notes = {"this window is in no outline: find reads its picture, and keys answer it"};
    found.window.reset();
    found.element.reset();
  }
  if (found.window) {
    look.window = found.window->element;
    focus.window = found.window->properties.label();
  }
  if (found.element) {
    look.element = found.element->element;
    const Desktop::Properties& its = found.element->properties;
    focus.element = shown(reader, *front, its);
    if (its.role == "AXTextArea" && its.subrole != "AXTerminal") focus.text = look.element->hash();
  }
  focus.windows = static_cast<int64_t>(found.windows);
  look.answered = found.answered;
  return look;
}

/// Fields come up with a part of their text selected, such as a file's name without its ending, and an agent that types
/// the whole name has to know. The part itself is not told: of a secret it would no longer be known as one.
void noteSelection(AXReader& reader, Look& look) {
  const std::optional<PlimCore::AXNode>& field = look.focus->element;
  if (!field || field->role != "AXTextField" || !field->value) return;
  auto selected = reader.accessibility().selection(*look.element).value;
  const auto length = static_cast<int64_t>(Base::codePoints(*field->value).size());
  if (!selected || selected->length == 0 || selected->length >= length) return;
  look.focus->notes.push_back(fmt::format("only characters {} to {} of {} are selected: typing replaces these",
                                          selected->from + 1, selected->from + selected->length, length));
}

/// What is written into a choice or a toolbar, as a place to go to, counts for the program only once Return is pressed.
/// A dialog takes all that stands in it when one of its buttons is pressed, and Return presses one.
void noteReturn(AXReader& reader, Look& look) {
  const std::optional<PlimCore::AXNode>& field = look.focus->element;
  if (!field || (field->role != "AXTextField" && field->role != "AXComboBox")) return;
  if (field->state.find("read-only") != std::string::npos) return;
  const auto window = reader.services().windows.active();
  if (window && window->belongsTo != 0) return;
  const bool isChoice = reader.accessibility().holdsChoice(*look.element);
  if (!isChoice && !(field->value && enclosing(reader, *look.element, {"AXToolbar"}))) return;
  if (enclosing(reader, *look.element, {"AXWebArea"})) return;
  look.focus->notes.push_back(std::string(isChoice ? "a choice that can be written" : "a field of a toolbar") +
                              ": what stands here counts once return is pressed in it");
}

/// Mixes values into one number, by which two states of a window are told apart.
class Digest {
 public:
  void add(std::string_view text) {
    for (unsigned char each : text) mix(each);
    mix(text.size());
  }
  void add(uint64_t number) { mix(number); }
  int64_t value() const { return static_cast<int64_t>(value_); }

 private:
  void mix(uint64_t more) {
    value_ = (value_ ^ more) * 0x9E3779B97F4A7C15;
    value_ ^= value_ >> 32;
  }
  uint64_t value_ = 0xCBF29CE484222325;
};

/// What the controls and texts of a window show; places and names do not count.
int64_t digestOf(const Desktop::Tree& window) {
  Digest digest;
  for (const Desktop::Tree::Node& each : window.nodes) {
    const Desktop::Properties& it = each.properties;
    digest.add(it.role);
    std::optional<std::string> value = it.role == "AXStaticText" ? it.title : it.value;
    digest.add(value.has_value());
    if (value) digest.add(*value);
    digest.add(it.selected);
    digest.add(it.enabled ? 1 + *it.enabled : 0);
    digest.add(each.children);
  }
  return digest.value();
}

/// Whether the window is a dialog that was about to act. It had until `end` to go away then.
bool letAct(AXReader& reader, const std::optional<Desktop::Element>& window, double end) {
  if (!window || !reader.accessibility().isActing(*window)) return false;
  const Base::Clock& clock = Base::monotonicClock();
  while (clock.now() < end && look(reader).window == window) {
    if (!Base::pause(clock, reader.policy().agentSettleStep)) break;
  }
  return true;
}

}  // namespace

bool awaitDialog(AXReader& reader) {
  return letAct(reader, look(reader).window, Base::monotonicClock().now() + reader.policy().agentSettleMax);
}

std::optional<AXFocus> settledFocus(AXReader& reader, const std::optional<std::string>& expect,
                                    const std::optional<PlimMCP::Observer::Seen>& last,
                                    const std::function<bool()>& staysBehind) {
  if (!reader.accessibility().trusted()) return std::nullopt;
  const Base::Clock& clock = Base::monotonicClock();
  const PlimCore::Policy& policy = reader.policy();
  const double end = clock.now() + (expect ? policy.agentLaunchMax : policy.agentSettleMax);
  std::optional<AXFocus> previous;
  if (last) {
    previous = last->focus;
    Base::pauseUntil(clock, last->at + policy.agentSettleStep);
  }
  while (true) {
    const double next = clock.now() + policy.agentSettleStep;  // from look to look
    Look now = look(reader);
    const bool isLocked = now.focus && now.focus->bundleID == Desktop::lockScreen;  // nothing comes to the front
    bool settled =
        expect && !isLocked ? now.focus && now.focus->bundleID == expect && now.focus->window : now.focus == previous;
    if (settled && !expect && letAct(reader, now.window, end)) {
      now = look(reader);
      settled = false;
    }
    const bool isOver = settled || clock.now() >= end || (staysBehind && staysBehind());
    if (isOver || !Base::pauseUntil(clock, next)) {
      if (now.focus) noteSelection(reader, now);
      if (now.focus) noteReturn(reader, now);
      return now.focus;
    }
    previous = std::move(now.focus);
  }
}

std::optional<AXFocus> surroundings(AXReader& reader, const std::string& id) {
  const std::optional<Desktop::Element> element = reader.element(id);
  if (!element) return std::nullopt;
  const Desktop::App app = reader.owner(*element);
  const Desktop::Properties window = reader.accessibility().read(reader.accessibility().windowAround(*element));
  const auto application = reader.application(app);
  if (window.role != "AXWindow" || !application) return std::nullopt;
  AXFocus focus{.app = app.name, .bundleID = Base::unlessEmpty(app.id), .window = window.label()};
  focus.windows = std::ssize(reader.accessibility().windows(*application).value);
  focus.notes = {"this window is behind; what has the keyboard is in another"};
  return focus;
}

std::optional<PlimCore::Glance> glance(AXReader& reader, const std::optional<std::string>& target, bool controls) {
  if (!reader.accessibility().trusted()) return std::nullopt;
  Look now = look(reader);
  if (!now.focus) return std::nullopt;
  PlimCore::Glance glance{.focus = std::move(*now.focus), .answered = now.answered};
  if (auto its = target ? reader.properties(*target) : std::nullopt) {
    const Desktop::Element element = *reader.element(*target);
    glance.target = shown(reader, reader.owner(element), *its);
    glance.answered &= its->answered;
    const bool elsewhere = !now.window || element.program() != now.window->program();
    glance.behind =
        elsewhere || (glance.focus.windows > 1 && reader.accessibility().windowAround(element) != *now.window);
  }
  if (now.window && controls) {
    Desktop::Tree window = reader.accessibility().walk(
        {*now.window}, {.elements = static_cast<size_t>(reader.policy().agentCheckNodes), .contentsOnly = true});
    glance.window = digestOf(window);
    glance.answered &= window.answered;
  }
  return glance;
}

}  // namespace plim_host
