#include "PlimMCP/PersonSteps/GivenValue.h"

#include <fmt/format.h>

#include <tuple>

#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimMCP/Acting/ActionPath.h"
#include "PlimMCP/Approval/PersonDesk.h"
#include "PlimMCP/Calls/CallLog.h"
#include "PlimMCP/Calls/CallSubject.h"
#include "PlimMCP/Runner/Observer.h"

namespace PlimMCP {
namespace {

using PlimCore::Action;

/// The value under a reference that only holds for this call.
class Given {
 public:
  Given(PlimCore::GivenCodes& codes, const std::string& value, const PlimCore::SignInPlace& at)
      : codes_(codes), reference_(codes.give(value, at)) {}
  Given(const Given&) = delete;
  ~Given() { codes_.drop(reference_); }
  std::string text() const { return reference_.description(); }

 private:
  PlimCore::GivenCodes& codes_;
  const PlimCore::SecretRef reference_;
};

/// What has the keyboard there; missing when the application is behind another one.
std::optional<PlimCore::AXNode> focusIn(const CoreRunner& runner, const std::string& app) {
  if (!runner.observer) return std::nullopt;
  if (PlimCore::PlimBrowser::names(app)) {
    return runner.observer->inPage(std::string(PlimCore::ElementID::focused), app);
  }
  const std::optional<PlimCore::AXFocus> front = runner.observer->settledFocus(std::nullopt, std::nullopt);
  return front && front->bundleID == app ? front->element : std::nullopt;
}

}  // namespace

Action GivenField::entering(const std::string& text) const {
  return element ? Action{Action::SetValue{*element, text}} : Action{Action::Type{text}};
}

void GivenField::check(const CoreRunner& runner, const char* what) const {
  if (element || !runner.observer || runner.observer->fieldFocused(app) != PlimCore::FieldFocus::other) return;
  const char* hint = PlimCore::PlimBrowser::names(app) ? "Tab to it, or click it by its element" : "click it";
  throw ToolFailure("no_field", fmt::format("nothing that takes text has the focus, so {} would go nowhere; {}, or "
                                            "pass element from observe, then hand_over again",
                                            what, hint));
}

void GivenField::noteFocus(const CoreRunner& runner) {
  if (!element) focus = focusIn(runner, app);
}

void GivenField::checkFocus(const CoreRunner& runner) const {
  if (!focus) return;
  const std::optional<PlimCore::AXNode> now = focusIn(runner, app);
  auto name = [](const PlimCore::AXNode& field) { return std::tie(field.role, field.label, field.identifier); };
  if (now && name(*now) == name(*focus)) return;
  throw ToolFailure("no_field",
                    "the focus left the field while the person answered, so nothing went in; pass element from "
                    "observe, then hand_over again");
}

void comeBack(CoreRunner& runner, const Caller& caller, const std::string& step, const std::string& app) {
  if (!runner.observer || PlimCore::PlimBrowser::names(app)) return;
  const std::optional<PlimCore::AXFocus> front = runner.observer->settledFocus(std::nullopt, std::nullopt);
  if (!front || front->bundleID == app) return;
  // Where it fails, what is typed next says why.
  logged(runner, caller, step, {}, [&] {
    return act(runner, {"focus_app", {{"bundle_id", app}, {"observe", false}}, caller}, PlimCore::ActionName::focusApp);
  });
}

PlimCore::GivenCodes& holderOf(const CoreRunner& runner, const char* what) {
  if (auto* codes = dynamic_cast<PlimCore::GivenCodes*>(&runner.filter)) return *codes;
  throw ToolFailure("failed", std::string("this computer cannot hold a given ") + what);
}

ToolResult enteredByHand(const std::string& place) {
  return {
      .structured = {{"with_person", "code"},
                     {"at", place},
                     {"next", "the person enters the code on the computer themselves; wait a little, then observe"}}};
}

ToolResult enterGiven(CoreRunner& runner, const Caller& caller, const std::string& step, const GivenField& field,
                      const std::string& value, const PlimCore::SignInPlace& at) {
  if (!field.element) comeBack(runner, caller, step, field.app);
  field.checkFocus(runner);
  const Given given(holderOf(runner, "value"), value, at);
  runner.desk->grant({field.entering(given.text())}, caller.actor(runner.door));
  JSON::Object arguments = {{"app", field.app}, {"observe", false}};
  if (field.element) {
    arguments["element"] = *field.element;
    arguments["value"] = given.text();
    arguments["replace"] = true;
  } else {
    arguments["text"] = given.text();
  }
  const std::string tool = field.element ? "set_value" : "type";
  ToolResult result = logged(runner, caller, step, {}, [&] {
    return act(runner, {tool, arguments, caller},
               field.element ? PlimCore::ActionName::setValue : PlimCore::ActionName::type);
  });
  const auto focus = runner.observer ? runner.observer->focusedInput(field.app) : std::nullopt;
  if (result.isError || !focus || !focus->held) return result;
  JSON::Object answer = result.members();
  answer["field_holds"] = *focus->held;  // characters
  return {.structured = std::move(answer)};
}

}  // namespace PlimMCP
