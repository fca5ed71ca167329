#include "PlimTrails/TrailRecorder.h"

#include <fmt/format.h>

#include <algorithm>
#include <functional>
#include <set>
#include <span>

#include "Base/Text/Text.h"
#include "PlimTrails/TrailWords.h"

namespace PlimTrails {
namespace {

TrailRefusal wrong(std::string message) { return {"bad_arguments", std::move(message)}; }

bool hasMark(const std::vector<std::string>& texts, const std::string& mark) {
  return std::ranges::any_of(texts, [&](const std::string& text) { return text.find(mark) != text.npos; });
}

/// Whether the step puts the parameter with that mark somewhere.
bool fills(const TrailStep& step, const std::string& mark) {
  return std::ranges::any_of(step.arguments, [&](const auto& each) { return hasMark(strings(each.second), mark); });
}

/// The same, or whether its element is found by it.
bool uses(const TrailStep& step, const std::string& mark) {
  return fills(step, mark) || (step.target && hasMark(step.target->locator.texts(), mark));
}

/// What the step puts into fields.
std::vector<std::string> writtenBy(const TrailStep& step) {
  std::vector<std::string> texts;
  for (const char* name : {"text", "value"}) {
    if (const std::string* text = step.text(name)) texts.push_back(*text);
  }
  return texts;
}

/// Whether the step has words of its own where they may be a password.
bool tellsSecret(const TrailStep& step, TrailSecret secret) {
  if (secret == TrailSecret::none) return false;
  for (const std::string_view text : writtenBy(step)) {
    const size_t from = secret == TrailSecret::all ? 0 : std::min(text.find_first_of("\t\n"), text.size());
    if (TrailParams::tells(text.substr(from))) return true;
  }
  return false;
}

/// Whether another run has to find a dialog in the folder that it showed to the last of the deeds. Where one wrote a
/// path no folder counts, and each document that a parameter names has its own.
bool countsFolder(const std::string& folder, std::span<const TrailDeed> deeds, const TrailParameters& params) {
  const bool isWritten = std::ranges::any_of(
      deeds, [](const TrailDeed& each) { return std::ranges::any_of(writtenBy(*each.step), TrailParams::isPath); });
  return !isWritten && std::ranges::none_of(params, [&](const auto& each) {
    const std::string path = each.second.substr(0, each.second.rfind('/'));
    return TrailParams::isPath(each.second) && (path == folder || path.ends_with('/' + folder));
  });
}

/// The step with marks in place of the texts that were used. Throws TrailRefusal.
TrailStep markedStep(const TrailDeed& deed, const TrailParameters& params, size_t number) {
  TrailStep step = *deed.step;
  for (auto& [name, value] : step.arguments) value = markedArgument(name, value, params);
  if (step.target) step.target->locator = step.target->locator.marked(params, deed.seen.row);
  if (step.into && step.into->keys) {
    for (std::string& each : *step.into->keys) {
      const size_t from = TrailInto::namesFrom(each);
      each = each.substr(0, from) + TrailWords::marked(each.substr(from), params);
    }
  }
  if (step.into && step.into->folder) step.into->folder = TrailWords::marked(*step.into->folder, params);
  if (tellsSecret(step, deed.seen.secret)) {
    throw TrailRefusal{"cannot_keep",
                       fmt::format("step {} ({}) puts a text into what is or may be a password field, and every agent "
                                   "could read it in the trail; make it a param or {{{{vault:name}}}}",
                                   number, step.tool)};
  }
  if (step.target && !step.target->locator.findable()) {
    throw TrailRefusal{"cannot_keep",
                       fmt::format("step {} ({}) knows its element by an identifier alone, which would find the one of "
                                   "this run whatever the params say",
                                   number, step.tool)};
  }
  return step;
}

/// Puts marks into what keys chose from lists. What they chose by a text that is another one at each run is not kept,
/// unless it was that text.
void markChosen(std::vector<TrailStep>& steps, const TrailParameters& params) {
  bool isByParam = false;
  for (TrailStep& step : steps) {
    for (const std::string& text : writtenBy(step)) isByParam = text.find("{{param:") != text.npos;
    if (!step.after || !step.after->chosen) continue;
    std::string chosen = TrailWords::marked(*step.after->chosen, params);
    const bool isParam =
        std::ranges::any_of(params, [&](const auto& each) { return chosen == TrailParams::mark(each.first); });
    step.after->chosen = isByParam && !isParam ? std::nullopt : std::optional(std::move(chosen));
  }
}

/// What stood in the field that a step wrote into, where another run can tell what has to stand there: the name of an
/// element that was chosen before, as of a file that gets another one, or a parameter. Figures of a parameter alone
/// tell nothing: they may be a date that was today's.
std::optional<std::string> heldBy(const TrailStep& step, std::span<const TrailStep> before, const std::string& held,
                                  const TrailParameters& params) {
  auto isIt = [&](const std::string& name) {  // that it wrote itself stood there by chance
    return TrailInto::holds(held, *filled(name, params).string()) &&
           std::ranges::none_of(writtenBy(step), [&](const std::string& text) {
             return std::string_view(text).substr(0, text.find_first_of("\t\n")) == name;
           });
  };
  for (const TrailStep& each : before) {
    if (each.target && isIt(each.target->locator.label)) return each.target->locator.label;
  }
  for (const auto& [name, text] : params) {
    const std::string mark = TrailParams::mark(name);
    if (std::ranges::any_of(Base::codePoints(text), Base::isLetter) && isIt(mark)) return mark;
  }
  return std::nullopt;
}

/// A text that went over such a name goes over no other: the field may be another file's.
void markHeld(std::vector<TrailStep>& steps, std::span<const TrailDeed> deeds, const TrailParameters& params) {
  for (size_t i = 0; i < steps.size(); i++) {
    if (!steps[i].into) continue;
    steps[i].into->text = heldBy(steps[i], std::span(steps).first(i), deeds[i].seen.held, params);
    if (!steps[i].into->text) continue;
    steps[i].into->held.reset();
    std::optional<std::vector<std::string>>& keys = steps[i].into->keys;
    if (!keys || keys->front().starts_with("AX")) continue;
    keys.reset();  // the place is told by what stands there, however much of it is selected
    steps[i].into->empty = false;
  }
}

/// A document that the trail wrote into is the right one from then on, whatever it is called once it is saved. So is
/// one in which it found a cell by its headings: there may be one for each month.
void forgetDocuments(std::vector<TrailStep>& steps) {
  std::set<std::string> written;  // by application
  for (TrailStep& step : steps) {
    std::vector<std::string>* keys = step.into && step.into->keys ? &*step.into->keys : nullptr;
    const bool isNamed = keys && TrailInto::isDocument(keys->back());
    const bool isNew = step.into && step.into->empty == true && !(step.after && step.after->isInLine());
    const bool isSet = step.tool == "set_value" && step.isOn("AXTextArea");
    if (!isNamed && !isNew && !isSet && !step.isOn("AXCell")) continue;
    if (written.insert(step.app.value_or("")).second) continue;
    if (isNamed) keys->pop_back();
    if (isNamed && keys->empty()) step.into->keys.reset();
    if (isSet && step.target->choices) step.target->choices->erase(std::string(TrailForm::window));
  }
}

/// Another run may begin with the keyboard elsewhere, or in windows behind the person's. What has it after a step
/// counts only where the next one goes by keys, and as a sign of how the last one ended.
void forgetFocus(std::vector<TrailStep>& steps, const TrailPolicy& policy) {
  for (size_t i = 0; i < steps.size(); i++) {
    TrailStep& step = steps[i];
    if (!step.after || step.after->focused || step.after->chosen) continue;
    const bool findsItself = i + 1 < steps.size() && (steps[i + 1].target || steps[i + 1].tool == "menu");
    if (policy.openers.contains(step.tool) || step.tool == "focus_app") {
      if (findsItself) step.after->focusedRole.reset();
    } else if (step.target && (findsItself || !step.after->focusedRole)) {
      step.after.reset();
    }
  }
}

/// The fields that all but the last of the deeds acted on.
TrailFields touchedBefore(std::span<const TrailDeed> deeds) {
  TrailTouched touched;
  for (const TrailDeed& each : deeds.first(deeds.size() - 1)) touched.add(*each.step);
  return touched.fields();
}

/// Whether the step presses a button that may send something.
bool sends(const TrailStep& step) { return step.tool == "click" && step.isOn("AXButton") && !step.target->turnsOn; }

/// The choices that go along with the last of the deeds though none of them touched them: the tab that it is on, and
/// of a button what stands between the fields that were filled and itself.
TrailChoices choicesOf(std::span<const TrailDeed> deeds, const TrailParameters& params) {
  const TrailTarget& target = *deeds.back().step->target;
  const TrailFields touched = touchedBefore(deeds);
  std::set<std::string> roles = {target.locator.role};
  for (const TrailDeed& each : deeds.first(deeds.size() - 1)) {
    if (each.step->target) roles.insert(each.step->target->locator.role);
  }
  const bool isPressed = std::ranges::any_of(deeds.first(deeds.size() - 1),
                                             [](const TrailDeed& each) { return each.step->isOn("AXButton"); });
  const bool isSent = sends(*deeds.back().step);
  bool isInForm = false;
  TrailChoices choices;
  for (const TrailField& each : deeds.back().seen.fields) {
    if (each.role == TrailForm::heading) {  // which "Continue" it is
      const bool isAgain = touched.contains(TrailField{target.locator.role, target.locator.label, {}}.said());
      if (isAgain && isSent) choices[each.said()] = TrailWords::marked(*each.chosen, params);
      continue;
    }
    if (each.role == TrailForm::window) {
      if (deeds.back().step->tool == "set_value") choices[each.said()] = TrailWords::marked(*each.chosen, params);
      continue;
    }
    if (each.role == TrailForm::folder) {
      if (isSent && countsFolder(*each.chosen, deeds, params))
        choices[each.said()] = TrailWords::marked(*each.chosen, params);
      continue;
    }
    if (each.role == TrailForm::articles) {
      if (isSent) choices[each.said()] = *each.chosen;
      continue;
    }
    const bool isTouched = touched.contains(each.said());
    isInForm = isInForm || isTouched;
    const bool isOneOf = each.role == "AXTab" || each.role == "AXRadioButton";
    if (isTouched || !each.chosen || (isOneOf && (each.chosen != "1" || roles.contains(each.role)))) continue;
    // A button may have counted it up from where it stood.
    const bool isCounted = isPressed && TrailWords::isCount(*each.chosen) && each.role != "AXCheckBox";
    if (each.role != "AXTab" && !(isSent && (isInForm || isCounted))) continue;
    const bool isParam = std::ranges::any_of(params, [&](const auto& param) { return param.second == each.chosen; });
    if (!isParam) choices[each.said()] = *each.chosen;
  }
  return choices;
}

/// Refuses a parameter that is a short number where a longer text of a step has it too: nobody can tell whether a run
/// is to say the new one there.
std::optional<TrailRefusal> refusalOfCount(const std::string& name, const std::string& number,
                                           const std::vector<TrailStep>& steps) {
  if (!TrailWords::isCount(number)) return std::nullopt;
  for (size_t i = 0; i < steps.size(); i++) {
    for (const std::string& text : writtenBy(steps[i])) {
      if (!TrailWords::holds(text, number)) continue;
      return wrong(fmt::format(
          "param {}: step {} wrote \"{}\", and every run would say {} there, whatever {} is; make that whole "
          "text a param too",
          name, i + 1, Base::shortened(Base::trimmed(text), 80), number, name));
    }
  }
  return std::nullopt;
}

/// What is looked for in the steps. What a parameter says of its file counts where no parameter says the same.
TrailParameters toMark(const TrailParameters& given) {
  TrailParameters all = TrailParams::withFiles(given);
  std::erase_if(all, [&](const auto& each) {
    const auto& [name, text] = each;
    const bool isSaid = std::ranges::any_of(given, [&](const auto& its) { return its.second == text; });
    // What a file is called without its ending may be any word.
    const bool isWord = name.ends_with("/name") && std::ranges::all_of(Base::codePoints(text), Base::isLetter);
    return !given.contains(name) && (isSaid || isWord || text.empty() || TrailWords::isCount(text));
  });
  return all;
}

}  // namespace

int64_t TrailRecorder::note(TrailStep step, std::optional<TrailStart> before, TrailSeen seen) {
  TrailDeed deed{.before = std::move(before), .seen = std::move(seen)};
  // Pressed again without another look, a switch goes back to what it was seen as.
  const std::string& id = deed.seen.element;
  auto isAgain = [&](const TrailDeed& each) { return !id.empty() && each.seen.element == id; };
  if (step.target && std::ranges::any_of(deeds_, isAgain)) step.target->turnsOn.reset();
  const TrailLocator* element = step.target ? &step.target->locator : nullptr;
  if (!policy_.keptTools.contains(step.tool)) {
    deed.refusal = step.tool + " is not kept in trails";
  } else if (element && !element->findable()) {
    deed.refusal = fmt::format("{} on an unnamed {} among {} alike, with nothing named around it", step.tool,
                               element->role, element->of.value_or(0));
  } else {
    deed.step = std::move(step);
  }
  return add(std::move(deed));
}

int64_t TrailRecorder::noteUnkept(const std::string& tool, const std::string& why) {
  return add({.refusal = tool + ": " + why});
}

int64_t TrailRecorder::add(TrailDeed deed) {
  deed.number = next_++;
  deeds_.push_back(std::move(deed));
  const auto most = static_cast<size_t>(std::max<int64_t>(policy_.recentDeeds, 0));
  if (deeds_.size() > most) deeds_.erase(deeds_.begin(), deeds_.end() - static_cast<ptrdiff_t>(most));
  return next_ - 1;
}

std::optional<TrailRefusal> TrailRecorder::refusalOf(const Wish& wish) const {
  if (!Trail::validName(wish.name)) {
    return wrong("name is lower-case letters, digits, - _ . (up to 64), e.g. export-pdf");
  }
  if (wish.about.empty() || wish.about.find('\n') != std::string::npos ||
      static_cast<int64_t>(Base::characters(wish.about)) > policy_.aboutMaxChars) {
    return wrong(
        fmt::format("about is one line of at most {} characters: what it does and its params", policy_.aboutMaxChars));
  }
  if (!wish.check.usable()) return wrong("check needs text or role: what shows on the screen when the work is done");
  std::string shows = wish.check.marked(wish.params).text.value_or("");
  for (const auto& [name, text] : wish.params) shows = Base::replaced(shows, TrailParams::mark(name), "");
  for (const auto& [name, text] : wish.params) {
    if (!TrailParams::validName(name) || text.empty()) {
      return wrong(fmt::format("param {}: a name of a-z, 0-9 and _, and the text used this time", name));
    }
    if (Base::containsIgnoringCase(shows, text)) {
      return wrong(
          fmt::format("check holds \"{}\", the text of param {}, which another run would not show: write {} there",
                      text, name, TrailParams::mark(name)));
    }
  }
  return std::nullopt;
}

std::optional<TrailRefusal> TrailRecorder::refusalOf(const Wish& wish, size_t first) const {
  if (first >= deeds_.size()) {
    std::string recent = deeds_.empty() ? "none yet" : fmt::format("{}…{}", deeds_.front().number, next_ - 1);
    return TrailRefusal{"not_found", fmt::format("no recent action {}; the recent ones are {}", wish.from, recent)};
  }
  const size_t length = deeds_.size() - first;
  if (static_cast<int64_t>(length) > policy_.maxSteps) {
    return TrailRefusal{"too_long", fmt::format("{} steps; a trail holds at most {}", length, policy_.maxSteps)};
  }
  for (size_t i = first; i < deeds_.size(); i++) {
    if (deeds_[i].step) continue;
    return TrailRefusal{"cannot_keep", fmt::format("step {} ({}); keep from after it, or do that step another way",
                                                   i - first + 1, deeds_[i].refusal.value_or("?"))};
  }
  return std::nullopt;
}

namespace {

/// The screen with marks in place of what parameters say, also where a window shows a file's name without its ending.
TrailNode marked(TrailNode node, const TrailParameters& params) {
  const TrailParameters texts = TrailParams::withFiles(params);
  const std::function<void(TrailNode&)> mark = [&](TrailNode& each) {
    each.label = TrailWords::marked(each.label, texts);
    for (auto* said : {&each.value, &each.identifier}) {
      if (*said) *said = TrailWords::marked(**said, texts);
    }
    std::ranges::for_each(each.children, mark);
  };
  mark(node);
  return node;
}

}  // namespace

/// A check that no later run would pass.
std::optional<TrailRefusal> TrailRecorder::refusalOf(const Wish& wish, std::span<const TrailDeed> deeds,
                                                     const TrailNode& screen) const {
  const std::string text = wish.check.text.value_or("");
  const auto its = std::ranges::find_if(
      wish.params, [&](const auto& each) { return Base::containsIgnoringCase(each.second, text); });
  const bool isPart = its != wish.params.end() && wish.check.marked(wish.params) == wish.check;
  if (isPart && !wish.check.passes(marked(screen, wish.params))) {
    return wrong(
        fmt::format("check: \"{}\" shows only in the text of param {}, which is another one in the next run: "
                    "write {} there, or what else shows when the work is done",
                    text, its->first, TrailParams::mark(its->first)));
  }
  const auto acts =
      std::ranges::find_if(deeds, [&](const TrailDeed& each) { return !policy_.openers.contains(each.step->tool); });
  if (acts == deeds.end() || acts->step->app != wish.check.app || !acts->seen.window) return std::nullopt;
  if (!wish.check.filled(wish.params).passes(*acts->seen.window)) return std::nullopt;
  return wrong(
      "check: it showed before the first step already, so it would prove nothing: give what shows only once the "
      "work is done");
}

std::variant<Trail, TrailRefusal> TrailRecorder::keep(const Wish& wish, const std::optional<TrailNode>& screen,
                                                      Base::Date at) const {
  if (std::optional<TrailRefusal> refusal = refusalOf(wish)) return *refusal;
  const auto first = static_cast<size_t>(std::ranges::find(deeds_, wish.from, &TrailDeed::number) - deeds_.begin());
  if (std::optional<TrailRefusal> refusal = refusalOf(wish, first)) return *refusal;
  if (!screen || !wish.check.filled(wish.params).passes(*screen)) {
    return TrailRefusal{"check_failed",
                        "the check does not pass on the screen now; a trail is kept only when its result shows"};
  }

  if (std::optional<TrailRefusal> refusal = refusalOf(wish, std::span(deeds_).subspan(first), *screen)) return *refusal;

  TrailCheck whole = wish.check.filled(wish.params), outside = whole;
  whole.whole = outside.noDialog = true;
  const TrailParameters params = toMark(wish.params);
  Trail trail{.name = wish.name, .about = wish.about, .check = wish.check.marked(params), .kept = at};
  try {
    for (size_t i = first; i < deeds_.size(); i++) {
      const std::span<const TrailDeed> deeds = std::span(deeds_).subspan(first, i - first + 1);
      TrailStep& step = trail.steps.emplace_back(markedStep(deeds_[i], params, i - first + 1));
      const auto& into = deeds_[i].step->into;
      if (into && into->folder && !countsFolder(*into->folder, deeds, params)) step.into->folder.reset();
      if (!step.target) continue;
      TrailChoices choices = choicesOf(deeds, params);
      if (!choices.empty()) step.target->choices = std::move(choices);
      const TrailSeen& seen = deeds_[i].seen;
      if (seen.offer && sends(step) && (seen.offer->orders || TrailForm::hasAny(seen.fields, touchedBefore(deeds)))) {
        step.target->offered = seen.offer->choices;
      }
    }
  } catch (const TrailRefusal& refusal) {
    return refusal;
  }
  trail.check.whole = whole.passes(*screen);
  trail.check.noDialog = outside.passes(*screen);
  markChosen(trail.steps, params);
  markHeld(trail.steps, std::span(deeds_).subspan(first), params);
  forgetDocuments(trail.steps);
  forgetFocus(trail.steps, policy_);
  for (const auto& [name, text] : wish.params) {
    const std::string mark = TrailParams::mark(name);
    const auto filled = std::ranges::count_if(trail.steps, [&](const TrailStep& step) { return fills(step, mark); });
    if (TrailWords::isCount(text) && filled > 1) {
      return wrong(
          fmt::format("param {}: {} steps used the text \"{}\", and a run would put the new one into all of "
                      "them; do the work once with numbers that differ, then keep it",
                      name, filled, text));
    }
    if (std::optional<TrailRefusal> refusal = refusalOfCount(name, text, trail.steps)) return *refusal;
    if (std::ranges::none_of(trail.steps, [&](const TrailStep& step) { return uses(step, mark); })) {
      return wrong(fmt::format("param {}: no step used the text \"{}\" as a whole argument", name, text));
    }
    trail.params.push_back(name);
  }
  trail.start = deeds_[first].before.value_or(TrailStart{trail.steps.front().app.value_or(wish.check.app), {}});
  return trail;
}

}  // namespace PlimTrails
