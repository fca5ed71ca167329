#include <set>

#include "Base/JSON/Record.h"
#include "Base/Threads/Within.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Records/AgentCall.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Acting/ActionPath.h"
#include "PlimMCP/Acting/TrailDoor.h"
#include "PlimMCP/Acting/TrailNotes.h"
#include "PlimMCP/Acting/TypedInto.h"
#include "PlimMCP/Calls/CallLog.h"
#include "PlimMCP/Observe/ActionOutcome.h"
#include "PlimMCP/Runner/Observer.h"
#include "PlimMCP/Tools/ToolArguments.h"
#include "PlimMCP/Tools/ToolCatalog.h"
#include "PlimMCP/TrailTools/TrailTools.h"

namespace PlimMCP {

using PlimTrails::TrailCall;
using PlimTrails::TrailOutcome;

namespace {

TrailOutcome failed(std::string code, std::string message) {
  return {TrailOutcome::Failed{std::move(code), std::move(message)}};
}

TrailOutcome failure(const ToolResult& result) {
  return failed(result.structured.textAt("code").value_or("failed"), result.structured.textAt("message").value_or(""));
}

/// The screen and the hands of one run: each step is a call of the agent like any other.
class TrailRun : public PlimTrails::TrailScreen, public PlimTrails::TrailHands {
 public:
  TrailRun(CoreRunner& runner, const Caller& caller, std::string name)
      : runner_(runner), caller_(caller), name_(std::move(name)) {}
  ~TrailRun() override {
    forget();
    if (tab_) runner_.trailTabs.leave(*tab_, isDone_);
  }

  PlimTrails::TrailScreenRead read(const std::string& app) override {
    forget();
    if (!runner_.observer) return {};
    // Office programs answer nothing while they save.
    if (!Base::within(runner_.policy.trailFindWait, runner_.policy.trailReadStep, [&] { return isRead(app); }))
      return {};
    return {shownTree(*last_, runner_.filter), {}};
  }

  std::optional<PlimTrails::TrailAfter> look(const std::string& app) override {
    std::optional<PlimTrails::TrailAfter> after = TrailApps::look(runner_, live(app));
    if (after) after->isWithPerson = after->app != TrailApps::plain(app) && runner_.core.isPersonActive();
    return after;
  }

  TrailOutcome perform(const TrailCall& step) override {
    const std::optional<PlimCore::ActionName> action = ToolCatalog::action(step.tool);
    if (!action) return failed("bad_arguments", step.tool + " is not an action");
    if (!runner_.trails->runs()) return failed("off", trailsAreOff);  // since the run began
    JSON::Object arguments;
    for (const auto& [key, value] : step.arguments) arguments[key] = value;
    if (step.element) {
      if (!last_) return failed("stale_snapshot", "the read the element came from is gone");
      arguments[step.element->argument] = PlimCore::ElementID{last_->id, step.element->handle}.text();
      runner_.seen.read(std::exchange(last_, nullptr), runner_.policy.agentSnapshotsKept);
    }
    for (const char* key : {"app", "bundle_id"}) {
      if (const auto app = arguments.textAt(key)) arguments[key] = live(*app);
    }
    arguments["observe"] = false;
    arguments["summary"] = name_ + " " + std::to_string(step.step);

    const auto path = step.arguments.find("path");
    if (step.turnsOn && step.app && path != step.arguments.end() &&
        isTicked(runner_, *step.app, PlimTrails::strings(path->second)) == step.turnsOn) {
      return {TrailOutcome::Ok{look(*step.app)}};
    }

    const Call call{step.tool, arguments, caller_};
    // The person may have gone back to a window of theirs meanwhile, in the same application.
    const bool goesOn = step.app && worked_.contains(*step.app);
    const bool byKeys = step.tool == "type" || step.tool == "key";
    const bool needsFront = step.app && (step.inFront || (byKeys && goesOn));
    bool isTyped = false;  // part of it, maybe
    const auto once = [&] {
      if (needsFront && !isInFront(*step.app)) {
        const Call up{"focus_app", {{"bundle_id", *step.app}, {"observe", false}, {"summary", name_}}, caller_};
        ToolResult came = act(runner_, up, PlimCore::ActionName::focusApp);
        if (came.isError) return came;
      }
      isTyped = step.tool == "type";
      return logged(runner_, caller_, "trail." + step.tool, {},
                    [&] { return act(runner_, call, *action, &step.into, goesOn); });
    };
    if (byKeys && !PlimCore::PlimBrowser::names(step.app.value_or(""))) waitForPause();
    ToolResult result = once();
    while (!isTyped && result.structured.textAt("code") == "paused_for_human" && waitForPause()) result = once();
    if (result.isError) {
      if (result.structured.textAt("code") == "asked") {
        if (step.isUntold) arguments.erase("text");
        asked_ = JSON::Object{{"tool", step.tool}, {"arguments", std::move(arguments)}};
      }
      return failure(result);
    }
    if (auto other = otherThanPlanned(result)) return failed("differs", *other);
    if (step.tool == "open_url") noteTab(result.structured);
    if (step.app) worked_.insert(*step.app);
    return {TrailOutcome::Ok{TrailApps::after(result.structured)}};
  }

  void done() { isDone_ = true; }
  /// The call about which the person is still asked, as it has to be made again to take their answer.
  const std::optional<JSON::Object>& asked() const { return asked_; }

 private:
  bool isRead(const std::string& app) {
    try {
      last_ = std::make_shared<const PlimCore::AXSnapshot>(runner_.observer->outline({.app = live(app)}));
      return true;
    } catch (const std::exception&) {
      return false;
    }
  }

  /// Whether the person let go of the keyboard and pointer before the call is over. A single call waits less, as its
  /// agent can make it again.
  bool waitForPause() const {
    constexpr double longest = 20;
    return Base::within(PlimCore::CallBudget::cap(longest), runner_.policy.trailReadStep,
                        [&] { return !runner_.core.isPersonActive(); });
  }

  /// Pages have a keyboard of their own.
  bool isInFront(const std::string& app) const {
    if (PlimCore::PlimBrowser::names(app) || !runner_.observer) return true;
    const std::optional<PlimCore::Glance> now = runner_.observer->quickGlance(std::nullopt);
    return !now || !now->focus.bundleID || now->focus.bundleID == app;
  }

  /// Kept trails name the agent browser as a whole; what they do there belongs into the tab that this run opened.
  std::string live(const std::string& app) const {
    return tab_ && app == PlimCore::PlimBrowser::bundleID ? *tab_ : app;
  }

  void noteTab(const JSON& answer) {
    const JSON* after = answer["after"];
    const auto app = after ? after->textAt("bundle_id") : std::nullopt;
    if (!app || !PlimCore::PlimBrowser::tab(*app) || tab_ == app) return;
    tab_ = app;
    const auto before = runner_.trailTabs.replace(caller_.identity, name_, *app);
    if (!before || !runner_.observer) return;
    try {
      runner_.observer->browserTabs(before);
    } catch (const std::exception&) {
      // It is gone already.
    }
  }

  void forget() {
    if (last_) runner_.observer->forget(last_->id);
    last_.reset();
  }

  CoreRunner& runner_;
  const Caller& caller_;
  const std::string name_;
  std::optional<std::string> tab_;  // that the run opened, as an application
  SnapshotBook::Snapshot last_;     // the latest reading, until a step acts on it
  std::optional<JSON::Object> asked_;
  std::set<std::string> worked_;  // applications in which it has done a step
  bool isDone_ = false;
};

ToolResult answer(const PlimTrails::TrailResult& result, const std::string& name,
                  const std::optional<JSON::Object>& asked) {
  if (auto* refusal = std::get_if<PlimTrails::TrailRefusal>(&result.value)) {
    return ToolResult::failure(refusal->code, refusal->message);
  }
  if (auto* end = std::get_if<PlimTrails::TrailEnd>(&result.value)) {
    return {.structured = {{"done", true}, {"trail", name}, {"ran", Base::toJSON(end->done)}}};
  }
  const auto& stop = std::get<PlimTrails::TrailStop>(result.value);
  JSON::Object answer = {{"code", "trail_stopped"},
                         {"why", stop.why},
                         {"message", stop.detail},
                         {"at_step", stop.step},
                         {"ran", Base::toJSON(stop.done)},
                         {"left", Base::toJSON(stop.left)},
                         {"note",
                          "carry on from the screen as it is (observe shows it): left is what the trail would have "
                          "done"}};
  if (asked) {
    answer["call"] = *asked;
    answer["note"] =
        "make the call yourself with these very arguments: it takes the person's answer, which another run would not "
        "find. Then carry on from the screen with what is left";
  }
  return {.structured = std::move(answer), .isError = true};
}

}  // namespace

ToolResult runTrail(CoreRunner& runner, const Call& call) {
  TrailDoor& trails = trailsOf(runner);
  if (!trails.runs()) {
    throw ToolFailure("off", std::string(trailsAreOff) + "; do the steps yourself: trails with name lists them");
  }
  const std::string name = ToolArguments::string("name", call.arguments);
  const PlimTrails::TrailParameters params = trailParams(call.arguments, "params maps a name to its text");

  TrailRun run(runner, call.caller, name);
  // Dates of a run move with the clock that nobody sets.
  const double start = runner.clock.now();
  const double date = runner.wall.since1970();
  auto now = [&] { return Base::Date{date + (runner.clock.now() - start)}; };
  auto sleep = [&](double seconds) { return Base::pause(runner.clock, seconds); };
  const PlimTrails::TrailResult result = PlimTrails::TrailDrive::run(
      name, params, PlimTrails::TrailPolicy::of(runner.policy), {trails.shelf, run, run, now, sleep});
  if (std::holds_alternative<PlimTrails::TrailEnd>(result.value)) run.done();
  return answer(result, name, run.asked());
}

}  // namespace PlimMCP
