#include "PlimTrails/TrailPlayer.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/Text/Text.h"

namespace PlimTrails {

namespace {

constexpr int mostRaised = 3;  // times that a window comes up again after one step

/// Whether the step types the parameter into a field of one line, where a line break sends the form and a tab leaves
/// it.
bool typesInLine(const TrailStep& step, const std::string& param) {
  const std::string* text = step.tool == "type" ? step.text("text") : nullptr;
  return text && text->find(TrailParams::mark(param)) != text->npos && step.after && step.after->isInLine();
}

constexpr std::string_view passwordField = "AXSecureTextField";

bool writes(const TrailStep& step) { return step.tool == "type" || step.tool == "set_value"; }

bool goesIntoPassword(const TrailStep& step) {
  return step.isOn(passwordField) || (step.into && step.into->field == PlimCore::FieldFocus::password);
}

/// Whether the step only brings the keyboard into a field.
bool isInField(const TrailStep& step) {
  return step.key().leavesField ||
         (step.tool == "click" && step.target && step.target->locator.role.ends_with("TextField"));
}

bool sendsFields(const TrailStep& step) {
  const std::string* text = step.text("text");
  return step.key().enters || (text && text->ends_with('\n')) || (step.tool == "click" && step.isOn("AXButton"));
}

}  // namespace

std::optional<std::string> TrailPlayer::refusal(const Trail& trail, const TrailParameters& params) {
  std::vector<std::string> missing, extra;
  for (const std::string& name : trail.params) {
    auto given = params.find(name);
    if (given == params.end() || given->second.empty()) missing.push_back(name);
  }
  if (!missing.empty()) return "params missing: " + Base::joined(missing, ", ");
  for (const auto& [name, text] : params) {
    if (std::ranges::find(trail.params, name) == trail.params.end()) extra.push_back(name);
    const bool breaks = text.find_first_of("\t\r\n") != text.npos;
    if (breaks && std::ranges::any_of(trail.steps, [&](const TrailStep& step) { return typesInLine(step, name); })) {
      return fmt::format("param {} is typed into a field of one line, where its line break or tab would be a key",
                         name);
    }
  }
  if (extra.empty()) return std::nullopt;
  return fmt::format("{} takes no param {}; it takes: {}", trail.name, Base::joined(extra, ", "),
                     Base::joined(trail.params, ", "));
}

TrailNeed TrailPlayer::begin(Base::Date now) {
  if (!std::holds_alternative<Idle>(phase_)) return outOfOrder();
  if (!trail_.steps.empty() && policy_.openers.contains(trail_.steps.front().tool)) return step(now);
  phase_ = Starting();
  return {TrailNeed::Read{trail_.start.app, now}};
}

TrailNeed TrailPlayer::step(Base::Date now) {
  if (index_ >= trail_.steps.size()) {
    phase_ = Checking{now};
    return {TrailNeed::Read{check_.app, now}};
  }
  const bool isFirst = index_ > 0 && !acted_ && !policy_.openers.contains(current().tool);
  const bool looksItself = current().target && currentApp() == check_.app;
  if (!isFirst || heldBefore_ || looksItself) return act(now);
  phase_ = Opened();
  return {TrailNeed::Read{check_.app, now}};
}

TrailNeed TrailPlayer::act(Base::Date now) {
  if (current().target) {
    phase_ = Finding{now, {}};
    return {TrailNeed::Read{currentApp(), now}};
  }
  if (isElsewhere_ && !takesKeyboard()) {
    return stop(
        "changed",
        "a switch before it stood as wanted and was not pressed, so the keyboard is not where it was in the kept "
        "run",
        false);
  }
  phase_ = Acting();
  TrailNeed need{call({})};
  choseCell_ = false;
  return need;
}

TrailNeed TrailPlayer::read(const TrailScreenRead& screen, Base::Date now) {
  if (std::holds_alternative<Starting>(phase_)) return readStart(screen, now);
  if (std::holds_alternative<Opened>(phase_)) {
    noteCheckBefore(check_.app, screen);
    return act(now);
  }
  if (const Finding* finding = std::get_if<Finding>(&phase_)) return readStep(screen, now, *finding);
  if (const Checking* checking = std::get_if<Checking>(&phase_)) return readCheck(screen, now, *checking);
  return outOfOrder();
}

TrailNeed TrailPlayer::readStart(const TrailScreenRead& screen, Base::Date now) {
  const TrailStart& start = trail_.start;
  noteCheckBefore(start.app, screen);
  if (!screen.root) return stop("start_differs", start.app + " could not be read", false);
  if (!start.route || screen.route == start.route) return step(now);
  return stop("start_differs",
              fmt::format("the page is {}; the trail starts on {}", screen.route.value_or("not a page"), *start.route),
              false);
}

bool TrailPlayer::takesKeyboard() const {
  const TrailStep& step = current();
  if (policy_.openers.contains(step.tool)) return true;
  return step.target && step.after && step.after->focusedRole == step.target->locator.role;
}

bool TrailPlayer::isSoAlready(const TrailNode& screen, int64_t handle) const {
  const std::optional<bool>& turnsOn = current().target->turnsOn;
  const TrailWalk walk(screen);
  const std::optional<size_t> at = turnsOn ? walk.find(handle) : std::nullopt;
  return at && walk[*at].value == (*turnsOn ? "1" : "0");
}

/// An element is pressed only when two looks in a row find it alone and unmoved.
TrailNeed TrailPlayer::readStep(const TrailScreenRead& screen, Base::Date now, Finding finding) {
  const std::string& app = currentApp();
  noteCheckBefore(app, screen);
  if (!screen.root) return stop("unreadable", app + " could not be read", false);
  const TrailTarget& target = *current().target;
  const TrailMatch match = target.locator.find(*screen.root, policy_, params_);
  if (const auto* many = std::get_if<TrailMatch::Many>(&match.value)) {
    return stop("ambiguous", fmt::format("{} elements fit {}; none was pressed", many->count, current().said()), false);
  }

  const auto* one = std::get_if<TrailMatch::One>(&match.value);
  TrailChoices choices = target.choices.value_or(TrailChoices());
  for (auto& [said, chosen] : choices) chosen = *filled(chosen, params_).string();
  if (givesPath_) choices.erase(std::string(TrailForm::folder));
  std::optional<std::string> other = one ? TrailForm::difference(*screen.root, one->handle, choices) : std::nullopt;
  if (one && !other) other = addedBefore(*screen.root, one->handle);
  const std::optional<std::string> steadiness = one && !other ? screen.root->steadiness(one->handle) : std::nullopt;
  if (steadiness && steadiness == finding.seen) {
    if (isSoAlready(*screen.root, one->handle)) {
      choseCell_ = false;
      isElsewhere_ = true;
      index_++;
      return step(now);
    }
    phase_ = Acting();
    choseCell_ = current().tool == "click" && target.locator.role == "AXCell" && !one->isInOther;
    return {call(TrailElement{target.argument, one->handle})};
  }
  const double elapsed = now.since1970 - finding.since.since1970;
  if (policy_.findWait >= elapsed + policy_.readStep) {
    phase_ = Finding{finding.since, steadiness};
    return {TrailNeed::Read{app, {now.since1970 + policy_.readStep}}};
  }
  if (other) return stop("changed", *other + "; nothing was done with " + current().said(), false);
  if (const std::optional<size_t> next = one ? std::nullopt : behindSignIn(*screen.root)) {
    while (index_ < *next) leftOut_.insert(index_++);
    return step(now);
  }
  const auto waited = static_cast<int64_t>(policy_.findWait);
  if (one) {
    return stop("unsteady", fmt::format("{} kept moving for {} s; none was pressed", current().said(), waited), false);
  }
  return stop("not_found", fmt::format("no element fits {} after {} s", current().said(), waited), false);
}

std::optional<size_t> TrailPlayer::behindSignIn(const TrailNode& screen) const {
  const TrailWalk walk(screen);
  for (size_t i = 0; i < walk.size(); i++) {
    if (walk[i].role == passwordField) return std::nullopt;
  }
  size_t names = 0;
  bool hasPassword = false;
  for (size_t i = index_; i + 1 < trail_.steps.size(); i++) {
    const TrailStep& step = trail_.steps[i];
    if (goesIntoPassword(step)) {
      hasPassword = true;
    } else if (writes(step) && !hasPassword) {
      names++;
    }
    const TrailStep& next = trail_.steps[i + 1];
    if (hasPassword && sendsFields(step)) {
      const bool isThere = next.target && std::holds_alternative<TrailMatch::One>(
                                              next.target->locator.find(screen, policy_, params_).value);
      return isThere ? std::optional(i + 1) : std::nullopt;
    }
    if (names > 1 || !(writes(step) || sendsFields(step) || isInField(step))) return std::nullopt;
  }
  return std::nullopt;
}

std::optional<std::string> TrailPlayer::addedBefore(const TrailNode& screen, int64_t handle) const {
  const std::optional<TrailOffer> offer = current().tool == "click" ? TrailForm::offerAt(screen, handle) : std::nullopt;
  if (!offer || current().target->turnsOn) return std::nullopt;
  TrailTouched touched;
  for (size_t i = 0; i < index_; i++) {
    TrailStep step = trail_.steps[i];
    if (step.target) step.target->locator.label = *filled(step.target->locator.label, params_).string();
    touched.add(step);
  }
  const std::optional<TrailFields>& known = current().target->offered;
  if (known) return TrailForm::added(screen, *known, touched.fields());
  if (!offer->orders && !TrailForm::hasAny(TrailForm::before(screen, handle), touched.fields())) return std::nullopt;
  return "the trail does not say which choices were there when it was kept, and a new one may cost money: do the rest "
         "yourself, and keep the work anew (replace: true)";
}

TrailNeed TrailPlayer::readCheck(const TrailScreenRead& screen, Base::Date now, Checking checking) {
  const std::string& app = check_.app;
  if (!screen.root) return stop("unreadable", app + " could not be read for the check", true);
  if (passes(*screen.root)) {
    if (heldBefore_ == true) {
      return stop(
          "unproven",
          checkSaid() + " already showed before the steps ran, so it shows nothing they did; look at the screen", true);
    }
    phase_ = Over();
    TrailEnd end{static_cast<int64_t>(trail_.steps.size()), {}};
    for (size_t i = 0; i < trail_.steps.size(); i++) {
      if (!leftOut_.contains(i)) end.done.push_back(trail_.steps[i].said());
    }
    return {end};
  }
  if (policy_.checkWait >= now.since1970 - checking.since.since1970 + policy_.readStep) {
    return {TrailNeed::Read{app, {now.since1970 + policy_.readStep}}};
  }
  return stop("check_failed", fmt::format("every step ran, but {} does not show", checkSaid()), true);
}

TrailNeed TrailPlayer::performed(const TrailOutcome& outcome, Base::Date now) {
  const Settling* raising = std::get_if<Settling>(&phase_);
  if (!std::holds_alternative<Acting>(phase_) && !raising) return outOfOrder();
  if (const auto* failed = std::get_if<TrailOutcome::Failed>(&outcome.value)) {
    return stop(failed->code, failed->message, raising != nullptr);
  }
  return settle(std::get<TrailOutcome::Ok>(outcome.value).after, now,
                {now, "the step said nothing of the screen after it", raising ? raising->raised + 1 : 0});
}

TrailNeed TrailPlayer::looked(const std::optional<TrailAfter>& after, Base::Date now) {
  const Settling* settling = std::get_if<Settling>(&phase_);
  return settling ? settle(after, now, *settling) : outOfOrder();
}

/// A program may need a moment for what the step did.
TrailNeed TrailPlayer::settle(const std::optional<TrailAfter>& after, Base::Date now, Settling settling) {
  if (std::optional<TrailAfter> kept = current().after) {
    if (kept->chosen) kept->chosen = *filled(*kept->chosen, params_).string();
    std::vector<std::string> differences = after ? kept->differences(*after) : std::vector<std::string>();
    if (isElsewhere_ && !takesKeyboard())
      std::erase_if(differences, [](const auto& each) { return each == "focused" || each == "chosen"; });
    if (!differences.empty()) {
      settling.differs = "after the step the screen differs from the kept run in: " + Base::joined(differences, ", ");
    }
    if (!after || !differences.empty()) {
      settling.isWithPerson = after && after->isWithPerson;
      if (policy_.findWait < now.since1970 - settling.since.since1970 + policy_.readStep) {
        if (!settling.isWithPerson) return stop("changed", settling.differs, true);
        // They write elsewhere. The window comes up again in their next pause, as for any step.
        if (settling.raised == mostRaised) return stop("paused_for_human", "the person works in another window", true);
        phase_ = std::move(settling);
        return {TrailCall{.step = static_cast<int64_t>(index_) + 1,
                          .tool = "focus_app",
                          .arguments = {{"bundle_id", currentApp()}},
                          .element = {},
                          .app = currentApp()}};
      }
      phase_ = std::move(settling);
      return {TrailNeed::Look{currentApp(), {now.since1970 + policy_.readStep}}};
    }
  }
  if (!policy_.openers.contains(current().tool)) acted_ = true;
  if (takesKeyboard()) isElsewhere_ = false;
  index_++;
  return step(now);
}

TrailNeed TrailPlayer::cancel() {
  const bool ran = std::holds_alternative<Settling>(phase_) || std::holds_alternative<Checking>(phase_);
  return stop("cancelled", "this call was taken back; nothing more of it is done", ran);
}

TrailCall TrailPlayer::call(std::optional<TrailElement> element) const {
  const TrailStep& step = current();
  TrailCall made{static_cast<int64_t>(index_) + 1, step.tool, step.arguments, std::move(element), step.app};
  for (auto& [name, value] : made.arguments) value = filledArgument(name, value, params_);
  if (step.into) made.into = *step.into;
  if (choseCell_) made.into.empty.reset(), made.into.held.reset();
  if (givesPath_) made.into.folder.reset();
  const auto fill = [this](std::string& text) { text = *filled(text, params_).string(); };
  if (made.into.keys) std::ranges::for_each(*made.into.keys, fill);
  for (auto* text : {&made.into.folder, &made.into.text}) {
    if (*text) fill(**text);
  }
  made.turnsOn = step.turnsOn;
  made.isUntold = step.isUntold();
  made.inFront = (step.target || step.tool == "menu") && step.after && step.after->focusedRole;
  return made;
}

/// A check that showed all along proves nothing at the end.
void TrailPlayer::noteCheckBefore(const std::string& app, const TrailScreenRead& screen) {
  if (heldBefore_ || acted_ || !screen.root || app != check_.app) return;
  heldBefore_ = passes(*screen.root);
}

bool TrailPlayer::passes(const TrailNode& root) const {
  if (check_.passes(root)) return true;
  if (!givesPath_) return false;
  TrailParameters names = params_;
  for (auto& [name, text] : names) {
    if (TrailParams::isPath(text)) text = text.substr(text.rfind('/') + 1);
  }
  return trail_.check.filled(names).passes(root);
}

std::string TrailPlayer::checkSaid() const {
  std::string said = check_.text ? "\"" + *check_.text + "\"" : "";
  if (check_.role) said += (said.empty() ? "" : " ") + *check_.role;
  return said + " in " + check_.app;
}

TrailNeed TrailPlayer::stop(std::string_view why, std::string detail, bool ran) {
  phase_ = Over();
  const size_t count = trail_.steps.size();
  const size_t behind = std::min(index_ + (ran ? 1 : 0), count);
  TrailStop stop{static_cast<int64_t>(std::min(index_ + 1, count)), std::string(why), std::move(detail), {}, {}};
  for (size_t i = 0; i < count; i++) {
    if (!leftOut_.contains(i)) (i < behind ? stop.done : stop.left).push_back(trail_.steps[i].said());
  }
  stop.left.push_back("check: " + checkSaid());
  return {std::move(stop)};
}

TrailNeed TrailPlayer::outOfOrder() {
  phase_ = Over();
  return {TrailStop{static_cast<int64_t>(index_) + 1, "failed", "the trail was driven out of order", {}, {}}};
}

}  // namespace PlimTrails
