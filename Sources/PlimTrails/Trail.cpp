#include "PlimTrails/Trail.h"

#include <fmt/format.h>

#include <algorithm>
#include <type_traits>

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "PlimCore/Browser/PlimBrowser.h"

namespace PlimTrails {

BASE_FIELDS(TrailStart) {
  field("app", it.app);
  field("route", it.route);
}

BASE_FIELDS(TrailTarget) {
  field("argument", it.argument);
  field("locator", it.locator);
  field("turnsOn", it.turnsOn);
  field("choices", it.choices);
  field("offered", it.offered);
}

BASE_FIELDS(TrailAfter) {
  field("app", it.app);
  field("windows", it.windows);
  field("focusedRole", it.focusedRole);
  field("focused", it.focused);
  field("chosen", it.chosen);
}

BASE_FIELDS(TrailInto) {
  field("field", it.field);
  field("empty", it.empty);
  field("held", it.held);
  field("keys", it.keys);
  field("text", it.text);
  field("folder", it.folder);
}

BASE_FIELDS(TrailStep) {
  field("tool", it.tool);
  field("arguments", it.arguments);
  field("target", it.target);
  field("app", it.app);
  field("after", it.after);
  field("into", it.into);
  field("turnsOn", it.turnsOn);
}

BASE_FIELDS(TrailCheck) {
  field("app", it.app);
  field("text", it.text);
  field("role", it.role);
  field("exact", it.exact);
  field("whole", it.whole, Base::mayBeMissing);
  field("noDialog", it.noDialog, Base::mayBeMissing);
}

BASE_FIELDS(TrailRuns) {
  field("last", it.last);
  field("lastOutcome", it.lastOutcome);
  field("stopsInARow", it.stopsInARow);
}

BASE_FIELDS(Trail) {
  constexpr bool reading = !std::is_const_v<It>;
  field("format", it.format);
  if constexpr (reading) {
    if (it.format > Trail::currentFormat) {
      throw Base::JSONError(fmt::format("trail format {} is newer than {}", it.format, Trail::currentFormat));
    }
    it.rules = 0;  // a trail that does not name its rules was kept before they were numbered
  }
  field("rules", it.rules, Base::mayBeMissing);
  field("name", it.name);
  field("about", it.about);
  field("params", it.params, Base::mayBeMissing);
  field("start", it.start);
  field("steps", it.steps);
  field("check", it.check);
  field("kept", it.kept);
  field("runs", it.runs, Base::mayBeMissing);
}

bool Trail::validName(std::string_view name) {
  constexpr std::string_view allowed = "abcdefghijklmnopqrstuvwxyz0123456789-_.";
  return !name.empty() && name.size() <= 64 && name.front() != '.' &&
         name.find_first_not_of(allowed) == std::string_view::npos;
}

std::vector<std::string> Trail::texts() const {
  std::vector<std::string> texts = {about, check.text.value_or("")};
  for (const TrailStep& step : steps) {
    for (const auto& [name, value] : step.arguments) std::ranges::move(strings(value), std::back_inserter(texts));
    if (step.target) std::ranges::move(step.target->locator.texts(), std::back_inserter(texts));
    if (step.target && step.target->choices) {
      for (const auto& [said, chosen] : *step.target->choices) texts.insert(texts.end(), {said, chosen});
    }
    if (step.target && step.target->offered) std::ranges::copy(*step.target->offered, std::back_inserter(texts));
    if (step.into && step.into->keys) std::ranges::copy(*step.into->keys, std::back_inserter(texts));
    if (!step.after) continue;
    for (const auto& text : {step.after->focused, step.after->chosen}) texts.push_back(text.value_or(""));
  }
  std::erase(texts, "");
  return texts;
}

bool Trail::stale(const TrailPolicy& policy) const {
  return rules != TrailLocator::rules || runs.stopsInARow >= policy.staleAfter;
}

constexpr std::string_view inDocument = "in ";

std::string TrailInto::documentIn(std::string_view title) {
  return std::string(inDocument) + TrailForm::documentOf(title);
}

bool TrailInto::holds(std::string_view field, std::string_view text) {
  return !text.empty() && (field == text || field.substr(0, field.rfind('.')) == text);
}

bool TrailInto::isDocument(std::string_view key) { return key.starts_with(inDocument); }

size_t TrailInto::namesFrom(std::string_view key) {
  if (isDocument(key)) return inDocument.size();
  return key.starts_with("AX") ? 0 : std::min(key.find('"'), key.size());
}

bool TrailStep::isUntold() const {
  const std::string* typed = tool == "type" && !into ? text("text") : nullptr;
  if (!typed) return false;
  // In the browser nobody had looked at all; a Return there mostly sends a form.
  const bool isInBrowser = app == PlimCore::PlimBrowser::bundleID;
  return typed->find_first_of(isInBrowser ? "\t\n" : "\t") != std::string::npos && TrailParams::tells(*typed);
}

std::string TrailStep::said() const {
  std::string line = tool;
  if (target) {
    const TrailLocator& element = target->locator;
    if (!element.named()) {
      line += fmt::format(" {} #{}", element.role, element.ordinal.value_or(0) + 1);
    } else if (element.identifier && !element.identifier->empty()) {
      line += fmt::format(" {} #{}", element.role, *element.identifier);
    } else {
      line += fmt::format(" {} \"{}\"", element.role, element.label);
    }
    if (element.row && !element.row->words.empty()) {
      line += fmt::format(" in {} \"{}\"", element.row->role, Base::joined(element.row->words, " "));
    }
    if (!element.context.empty()) {
      line += fmt::format(" in {} \"{}\"", element.context.front().role, element.context.front().label);
    }
  }
  for (const auto& [name, value] : arguments) {
    line += fmt::format(" {}={}", name, name == "text" && isUntold() ? "(not told)" : shown(value));
  }
  return line;
}

const std::string* TrailStep::text(const std::string& argument) const {
  const auto found = arguments.find(argument);
  return found == arguments.end() ? nullptr : found->second.string();
}

PlimCore::KeyMeaning TrailStep::key() const {
  const std::string* name = text("key");
  return name ? PlimCore::meaningOf(PlimCore::KeyCombo{*name}) : PlimCore::KeyMeaning();
}

void TrailTouched::add(const TrailStep& step) {
  if (step.target) fields_.insert(TrailField{step.target->locator.role, step.target->locator.label, {}}.said());
  if (!step.target && !step.key().leavesField && !focused_.empty()) fields_.insert(focused_);
  const bool isTold = step.after && step.after->focusedRole && step.after->focused;
  focused_ = isTold ? TrailField{*step.after->focusedRole, *step.after->focused, {}}.said() : "";
}

bool TrailCheck::usable() const { return (text && !text->empty()) || (role && !role->empty()); }

bool TrailCheck::passes(const TrailNode& node) const {
  if (noDialog && TrailForm::onlyAsks(node)) return false;
  auto holds = [this](const std::string& words) {
    if (exact) return words == *text;
    return whole ? Base::sameIgnoringCase(Base::trimmed(words), Base::trimmed(*text))
                 : Base::containsIgnoringCase(words, *text);
  };
  const bool fitsRole = !role || role->empty() || node.role == *role;
  if (fitsRole && (!text || text->empty() || holds(node.label) || holds(node.value.value_or("")) ||
                   holds(node.identifier.value_or("")))) {
    return true;
  }
  return std::ranges::any_of(node.children, [this](const TrailNode& child) { return passes(child); });
}

TrailCheck TrailCheck::filled(const TrailParameters& params) const {
  TrailCheck check = *this;
  if (text) check.text = *PlimTrails::filled(*text, params).string();
  return check;
}

TrailCheck TrailCheck::marked(const TrailParameters& params) const {
  TrailCheck check = *this;
  if (text) check.text = *PlimTrails::marked(*text, params).string();
  return check;
}

bool TrailAfter::isInLine() const {
  constexpr std::string_view lines[] = {"AXTextField", "AXComboBox", "AXSearchField"};
  return std::ranges::find(lines, focusedRole.value_or("")) != std::end(lines);
}

namespace {

/// Programs say of a list that it has the keyboard, or of its entry, as it comes.
std::string listOr(const std::string& role) {
  constexpr std::string_view lists[] = {"AXTable", "AXOutline", "AXList", "AXRow", "AXCell"};
  return std::ranges::find(lists, role) == std::end(lists) ? role : "AXList";
}

}  // namespace

std::vector<std::string> TrailAfter::differences(const TrailAfter& observed) const {
  std::vector<std::string> names;
  if (app && app != observed.app) names.push_back("app");
  if (windows && windows != observed.windows) names.push_back("windows");
  const bool isOther = (focusedRole && listOr(*focusedRole) != listOr(observed.focusedRole.value_or(""))) ||
                       (focused && focused != observed.focused);
  if (isOther) names.push_back("focused");
  if (chosen && chosen != observed.chosen) names.push_back("chosen");
  return names;
}

namespace {

/// Why runs stop for which no screen can help: others were at work, or the person, or it was the wrong moment.
constexpr std::string_view passing[] = {"screen_busy", "busy",         "asked",     "paused_for_human", "unproven",
                                        "denied",      "not_approved", "cancelled", "not_empty",        "vault_locked"};

}  // namespace

TrailRuns TrailRuns::after(std::string_view outcome, Base::Date at) const {
  const bool isOfScreen = std::ranges::find(passing, outcome) == std::end(passing);
  return {at, std::string(outcome), outcome == done ? 0 : stopsInARow + (isOfScreen ? 1 : 0)};
}

namespace {

bool holdsNumber(std::string_view segment) {
  const std::string text = Base::percentDecoded(segment).value_or(std::string(segment));
  return std::ranges::any_of(Base::codePoints(text), Base::isNumber);
}

}  // namespace

std::optional<std::string> TrailRoute::key(std::string_view address) {
  const std::optional<Base::URL> url = Base::URL::parse(address);
  if (!url || url->scheme.empty() || !url->host || url->host->empty()) return std::nullopt;
  std::string key = url->scheme + "://" + *url->host;
  if (url->port) key += ":" + std::to_string(*url->port);
  std::vector<std::string_view> segments = Base::split(url->path, '/');
  std::ranges::replace_if(segments, holdsNumber, "*");
  return key + "/" + Base::joined(segments, "/");
}

}  // namespace PlimTrails
