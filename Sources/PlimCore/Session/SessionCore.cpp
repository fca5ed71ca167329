#include "PlimCore/Session/SessionCore.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "Base/Threads/Stopping.h"
#include "PlimCore/Admission/Surface.h"
#include "PlimCore/Records/AgentCall.h"
#include "PlimCore/Records/StepResult.h"
#include "PlimCore/Secrets/ActionSecrets.h"
#include "PlimCore/Secrets/HiddenInput.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Session/CallOrder.h"
#include "PlimCore/Session/CallTakenBack.h"
#include "PlimCore/Settings/CorePolicy.h"
#include "PlimCore/Shell/TerminalInput.h"

namespace PlimCore {
namespace {

const Admission allow{Admission::Allow()};

/// What an agent reads whose key or sign-in was taken back after its call had come in.
constexpr std::string_view cutOff = "the person took back what you came in with; nothing was done";

/// Whether the person agreed for good to what starting a program runs.
bool isAgreed(const std::string& command, AgentDoor door, const ShellSettings& settings) {
  return ShellAccess::mode(door, settings) == ShellMode::all || ShellAccess::listed(command, settings.commands);
}

int64_t ms(double seconds) { return Base::rounded(seconds * 1000); }

}  // namespace

SessionCore::SessionCore(Arbiter arbiter, Services services)
    : services_(std::move(services)), policy_(arbiter.policy), lanes_(services_.clock), arbiter_(std::move(arbiter)) {}

SessionCore::~SessionCore() = default;

bool SessionCore::Request::isAtScreen() const { return surfaceOf(action, workplace()) == AgentSurface::screen; }

Admission SessionCore::submit(const Request& request) {
  const Base::Moment::Keeping keeping;
  return carryOut(request).admission;
}

void SessionCore::gaveUp(const Request& request, const Admission& busy) {
  record(request, busy, services_.clock.now());
}

void SessionCore::noteHumanInput(HandUse what) {
  const double now = services_.clock.now();
  Base::Moment::changes();
  {
    Base::Monitor::Hold hold(monitor_);
    arbiter_.humanInput(now);
  }
  services_.sink.personDid(what, now);
}

bool SessionCore::isPersonActive() const {
  Base::Monitor::Hold hold(monitor_);
  return arbiter_.personActive(services_.clock.now());
}

void SessionCore::stopAgents(bool stopped) {
  std::stop_source underWay(std::nostopstate);
  {
    Base::Monitor::Hold hold(monitor_);
    arbiter_.agentsStopped = stopped;
    if (stopped) underWay = std::exchange(underWay_, std::stop_source());
  }
  if (stopped) {
    underWay.request_stop();
    services_.sink.endCommands();
    if (services_.stopped) services_.stopped();
  }
  services_.yeses.clear();  // what was approved before the stop is asked again after it
}

bool SessionCore::agentsStopped() const {
  Base::Monitor::Hold hold(monitor_);
  return arbiter_.agentsStopped;
}

std::stop_token SessionCore::stopOfAgents() const {
  Base::Monitor::Hold hold(monitor_);
  return underWay_.get_token();
}

bool SessionCore::isAgentAtScreen(double ago) const {
  return services_.activity.now() - ago < services_.activity.last({Deed::works}) + activitySpans.effect;
}

std::set<int64_t> SessionCore::agentsTerminals() const {
  Base::Monitor::Hold hold(monitor_);
  return terminals_;
}

std::optional<Admission> SessionCore::refusal(const Request& request) {
  const Action& action = request.action;
  const Actor& by = request.by;
  if (!by.isAgent()) return std::nullopt;
  const std::optional<std::string>& workplace = request.workplace();
  const bool isTyped = request.isAtScreen() && services_.sink.terminalOf(action, workplace);
  const AgentSettings fresh = settings();
  constexpr double later = std::numeric_limits<double>::infinity();  // the person uses the computer no more
  Base::Monitor::Hold hold(monitor_);
  arbiter_.settings = fresh;
  Admission admission = arbiter_.admit(action, by, workplace, later);
  if (isTyped && !admission.as<Admission::Denied>()) admission = TerminalInput::admit(action, *by.door(), fresh.shell);
  const bool isRefused = admission.as<Admission::Denied>() || admission.as<Admission::BrowserRefused>();
  return isRefused ? std::optional(std::move(admission)) : std::nullopt;
}

std::optional<SignInPlace> SessionCore::place(const Action& action, const std::optional<std::string>& inApp) {
  return services_.sink.place(action, inApp);
}

AgentSettings SessionCore::settings() const {
  if (services_.settings) return services_.settings();
  Base::Monitor::Hold hold(monitor_);
  return arbiter_.settings;
}

/// The person is asked before the action queues, so that no lane waits for them.
SessionCore::Done SessionCore::carryOut(const Request& request) {
  Decision decision = decide(request);
  if (decision.admission.as<Admission::ScreenBusy>()) return {decision.admission, nullptr};
  if (!decision.needsYes()) return inTurn(request, std::nullopt);
  Answer answer = ask(request, decision);
  if (auto* yes = std::get_if<Yes>(&answer)) return inTurn(request, std::move(*yes));
  return ended(request, std::get<Admission>(answer), decision.at);
}

SessionCore::Done SessionCore::inTurn(const Request& request, std::optional<Yes> yes) {
  bool agent = request.by.isAgent();
  if (!agent) noteHumanInput(request.action.as<Action::Type>() ? HandUse::writes : HandUse::picks);
  Lanes::Lane lane;
  std::optional<double> longest;
  if (agent) {
    lane = AgentLane::of(request.action, request.workplace(), request.by.identity());
    longest = CallBudget::cap(policy_.agentLaneWait);
  }
  // A slow vault would hold up everybody in the lane.
  const std::shared_ptr<const void> values = agent ? services_.filter.fetch(request.action) : nullptr;
  double arrived = services_.clock.now();
  std::optional<Lanes::Turn> turn;
  try {
    turn.emplace(lanes_, lane, request.action.name(), longest);
  } catch (const LaneBusy& busy) {
    noteWait(lane, busy.waited);
    keepUnused(std::move(yes));
    record(request, allow, arrived, busy.what());
    throw;
  }
  noteWait(lane, turn->waited());
  return agent ? run(request, std::move(yes)) : runForPerson(request, *turn);
}

void SessionCore::noteWait(const Lanes::Lane& lane, double waited) const {
  if (!lane || waited < policy_.agentLaneWaitNoted) return;
  CallSteps::note({std::string(CallStep::waited), "lane", lane->shortText(), ms(waited)});
}

SessionCore::Done SessionCore::runForPerson(const Request& request, const Lanes::Turn& turn) {
  auto tell = [&](bool ok) {
    if (!services_.touched) return;
    services_.touched({.action = std::string(Base::textOf(request.action.name())),
                       .waitedMs = ms(turn.waited()),
                       .ms = ms(services_.clock.now() - turn.began()),
                       .agentsBusy = turn.agentsBusy(),
                       .ok = ok});
  };
  std::optional<Done> done;
  try {
    done = run(request, std::nullopt);
  } catch (...) {
    tell(false);
    throw;
  }
  tell(true);
  return *done;
}

/// What happens in the action's turn. It is admitted afresh: much can have changed while it waited.
SessionCore::Done SessionCore::run(const Request& request, std::optional<Yes> yes) {
  Decision decision = decide(request, yes);
  while (decision.needsYes() && !(yes && yes->covers(decision) && isWhereAsked(request, *yes))) {
    Answer answer = ask(request, decision);
    if (auto* refused = std::get_if<Admission>(&answer)) return ended(request, *refused, decision.at);
    yes = std::get<Yes>(std::move(answer));
    decision = decide(request, yes);  // the person took their time
  }
  if (!decision.needsYes() && !decision.admission.allows()) {
    if (decision.admission.heldBack()) keepUnused(std::move(yes));
    return ended(request, decision.admission, decision.at);
  }
  std::shared_ptr<ShellJob> job;
  try {
    job = request.by.isAgent() ? performUnless(decision.stopped, request, decision.quietly, yes)
                               : perform(request, decision.quietly, yes);
  } catch (const std::exception& error) {
    if (nothingWasSent(error)) keepUnused(std::move(yes));
    record(request, allow, decision.at, error.what());
    throw;
  }
  record(request, allow, decision.at);
  return {allow, std::move(job)};
}

/// Where the action lands, as its card names it.
std::optional<SignInPlace> SessionCore::placeOnCard(const Request& request) {
  std::optional<SignInPlace> at = cardNamesPlace(request.action) ? place(request.action, request.inApp) : std::nullopt;
  if (!at && request.workplace()) at = SignInPlace::app(*request.workplace());
  return at;
}

/// While the person read the card, its page can have gone elsewhere, or another field have taken the keyboard. Their
/// yes is not for what is there now.
bool SessionCore::isWhereAsked(const Request& request, const Yes& yes) {
  return yes.anywhere || !cardNamesPlace(request.action) || placeOnCard(request) == yes.to.at;
}

/// The waits of the action end when the person stops agents, and so does the action, at its next piece.
std::shared_ptr<ShellJob> SessionCore::performUnless(const std::stop_token& stopped, const Request& request,
                                                     bool quietly, const std::optional<Yes>& yes) {
  const Base::StoppingAlsoWith stopping(stopped);
  const std::shared_ptr<const void> working = request.isAtScreen() ? services_.activity.begin(Deed::works) : nullptr;
  std::shared_ptr<ShellJob> job;
  try {
    job = perform(request, quietly, yes);
  } catch (const AgentStopped&) {
    if (stopped.stop_requested() || !request.by.holds()) throw;
    throw CallTakenBack();
  }
  if (!stopped.stop_requested()) return job;
  if (job) services_.sink.endCommands();  // it began after the others were ended
  throw AgentStopped();
}

/// One step of an agent in an application of the screen.
class SessionCore::InApp {
 public:
  /// Throws FocusChanged when its keys would go into a window that is not the agent's.
  InApp(SessionCore& core, const Request& request) : core_(core), action_(request.action) {
    const std::optional<std::string> by = request.by.identity(), app = request.workplace();
    if (!by || !app || !request.isAtScreen()) return;
    place_ = {*by, *app};
    core_.services_.sink.agentComes(*app);
    step_ = {.began = core_.services_.clock.now(),
             .before = core_.services_.sink.windowsOf(*app),
             .aimed = core_.services_.sink.windowOf(action_),
             .opens = action_.as<Action::OpenURL>() != nullptr};
    const bool isKeys = action_.as<Action::Type>() || action_.as<Action::Key>() || action_.as<Action::Menu>();
    Base::Monitor::Hold hold(core_.monitor_);
    if (isKeys) core_.windows_.check(*place_, step_.before);
    if (request.goesOn && !isKeys && step_.aimed) core_.windows_.check(*place_, step_.before, *step_.aimed);
  }

  /// The application comes to the front with the window in which its agent works: the foremost may be the person's.
  std::optional<Action> ownWindow() {
    if (!place_ || (!action_.as<Action::FocusApp>() && !action_.as<Action::OpenApp>())) return std::nullopt;
    Base::Monitor::Hold hold(core_.monitor_);
    step_.aimed = core_.windows_.last(*place_, step_.before);
    return step_.aimed ? std::optional(Action{Action::Window{*step_.aimed, {WindowCommand::Focus()}}}) : std::nullopt;
  }

  void done() {
    if (!place_) return;
    step_.after = core_.services_.sink.windowsOf(place_->second);
    Base::Monitor::Hold hold(core_.monitor_);
    core_.windows_.note(*place_, step_, core_.services_.clock.now());
  }

 private:
  SessionCore& core_;
  const Action& action_;
  std::optional<AgentWindows::Place> place_;
  AgentWindows::Step step_;
};

std::shared_ptr<ShellJob> SessionCore::perform(const Request& request, bool quietly, const std::optional<Yes>& yes) {
  Base::Moment::passes();  // what is guarded is there now
  InputSink& sink = services_.sink;
  const Action& given = request.action;
  SecretUse use = SecretUse::person();
  InApp step(*this, request);
  if (request.by.isAgent()) {
    std::optional<SignInPlace> at = namesKept(given) ? place(given, request.inApp) : std::nullopt;
    const bool leave = yes && !yes->to.leaving.empty();
    const bool shows = !carriesSecret(given) || !hasPlace(given) || !sink.showsNothing(given, request.inApp);
    use = {SecretUse::Agent{std::move(at), *request.by.door(), request.by.client(), leave, shows, request.workplace()}};
  }
  auto [action, environment, conceals] = services_.filter.resolve(given, use);
  if (std::optional<Action> own = step.ownWindow()) action = *std::move(own);
  if (auto* shell = action.as<Action::Shell>()) {
    environment.insert(request.environment.begin(), request.environment.end());  // resolved ones win
    return sink.startShell(shell->command, environment);
  }
  if (const auto* copied = action.as<Action::SetClipboard>(); copied && request.by.isAgent()) {
    sink.copy(copied->text, given.as<Action::SetClipboard>()->text);
    return nullptr;
  }
  const KeyMeaning meaning = request.meaning();
  // Before and after, as a text can lead from field to field, and as half of it may go in.
  const bool pastes =
      request.by.isAgent() && request.isAtScreen() && mayPaste(given, meaning) && sink.pastesHidden(given, meaning);
  // Work in a terminal goes on.
  const bool hides = (conceals || pastes) && !sink.terminalOf(given, request.workplace());
  auto hide = [&] {
    if (hides) sink.conceal(given, request.inApp);
    if (pastes) notePasted(request);
  };
  const std::shared_ptr<const void> watched =
      request.by.isAgent() && !(hides && conceals) ? sink.watchTexts(given, request.inApp, meaning) : nullptr;
  hide();
  if (hides && conceals && use.agent()->shows) StepResult::note(&StepResult::hidden);
  std::optional<Base::Bound<HiddenInput>::Scope> hidden;
  if (use.agent() && (carriesSecret(given) || cardNamesPlace(given))) {
    const bool isAgreed = yes && !yes->anywhere && cardNamesPlace(given);
    hidden.emplace(HiddenInput::current, HiddenInput{isAgreed ? yes->to.at : use.agent()->at});
  }
  if (quietly) {
    sink.performQuietly(action, request.inApp);
  } else if (request.inApp) {
    sink.perform(action, *request.inApp);
  } else {
    sink.perform(action);
  }
  hide();
  step.done();
  return nullptr;
}

void SessionCore::notePasted(const Request& request) {
  if (auto at = place({Action::Type{}}, request.inApp)) services_.filter.pasted(*at);
  if (request.workplace()) services_.filter.pasted(SignInPlace::app(*request.workplace()));
}

/// Admits the action now. One that runs with this answer takes the screen for its agent when it needs it.
SessionCore::Decision SessionCore::decide(const Request& request, const std::optional<Yes>& yes) {
  const auto& [action, by, app, inApp, endsApp, summary, environment, goesOn, chosen, file] = request;
  const std::optional<std::string>& workplace = request.workplace();
  if (!by.holds()) return {{Admission::Denied{std::string(cutOff)}}, services_.clock.now()};
  std::optional<AgentSettings> fresh;
  if (by.isAgent() && services_.settings) fresh = services_.settings();
  std::optional<int64_t> terminal;
  std::optional<std::string> started;
  if (by.isAgent() && request.isAtScreen()) {
    terminal = services_.sink.terminalOf(action, workplace);
    started = services_.sink.startedBy(action);
  }
  Base::Monitor::Hold hold(monitor_);
  if (fresh) arbiter_.settings = std::move(*fresh);
  double now = services_.clock.now();
  Decision decision{arbiter_.admit(action, by, workplace, now), now};
  decision.stopped = underWay_.get_token();
  if (!by.isAgent()) return decision;
  const bool letsOut = file && (file->holdsHidden || file->mayHide);
  if ((endsApp || letsOut) && decision.admission.allows()) decision.admission = {Admission::NeedsConfirmation()};
  if (terminal && !decision.admission.as<Admission::Denied>()) {
    Admission typed = TerminalInput::admit(action, *by.door(), arbiter_.settings.shell);
    const bool isShown = typed.as<Admission::NeedsConfirmation>() && !decision.admission.heldBack();
    if (isShown) decision.command = TerminalInput::command(action);
    if (isShown || typed.as<Admission::Denied>()) decision.admission = std::move(typed);
  }
  if (started && decision.admission.allows() && !isAgreed(*started, *by.door(), arbiter_.settings.shell)) {
    decision.command = std::move(started);
    decision.admission = {Admission::NeedsConfirmation()};
  }
  if (decision.needsYes()) {
    decision.forSecrets =
        !endsApp && !decision.command && arbiter_.admitBesideSecrets(action, by, workplace, now).allows();
  }
  decision.quietly =
      arbiter_.personActive(now) && action.quiet(inApp) && surfaceOf(action, inApp) == AgentSurface::screen;
  const bool runs = decision.admission.allows() || (decision.needsYes() && yes && yes->covers(decision));
  if (terminal && runs) terminals_.insert(*terminal);
  const std::optional<std::string> identity = by.identity();
  if ((runs || decision.needsYes()) && identity && request.isAtScreen()) {
    auto busy = runs ? screen_.take(*identity, by.name(), now, policy_) : screen_.busy(*identity, now, policy_);
    if (busy) decision.admission = {Admission::ScreenBusy{busy->name, busy->freeIn}};
  }
  return decision;
}

/// Asks the person, unless they answered already: a yes that was not used up, or an approval of the same secrets when
/// it is only about them.
SessionCore::Answer SessionCore::ask(const Request& request, const Decision& decision) {
  const auto& [action, by, app, inApp, endsApp, summary, environment, goesOn, chosen, file] = request;
  SecretFilter& filter = services_.filter;
  AgentDoor door = *by.door();
  auto placeOf = [&] { return place(action, request.inApp); };
  // A command is one however it gets into a shell.
  StepQuestion question{.action = decision.command ? Action{Action::Shell{*decision.command}} : action,
                        .by = by,
                        .at = placeOnCard(request),
                        .file = file ? file->digest : "",
                        .fileHides = file && file->holdsHidden};
  if (carriesSecret(action)) {
    try {
      question.leaving = filter.leaving(action, door, placeOf);
    } catch (const SecretError& error) {  // it cannot be put in whatever the person says
      record(request, allow, services_.clock.now(), error.what());
      throw;
    }
  }
  if (std::optional<YesBook::Yes> earlier = services_.yeses.take(question)) return Yes{std::move(*earlier)};
  if (decision.forSecrets && question.leaving.empty() && filter.held(action, by, placeOf)) {
    return Yes{{std::move(question)}, true};
  }
  CallOrder::Place::entered();
  try {
    Confirmation answer = services_.confirmer.confirm(question, summary);
    if (answer == Confirmation::no) return Admission{Admission::NotApproved()};
    if (!by.holds()) return Admission{Admission::Denied{std::string(cutOff)}};
    if (answer == Confirmation::stillAsking) return Admission{Admission::StillAsking()};
  } catch (const CannotAsk& error) {
    return Admission{Admission::Denied{error.what()}};
  }
  filter.approved(action, by, [&] { return cardNamesPlace(action) ? question.at : placeOf(); });
  return Yes{{std::move(question), services_.clock.now() + policy_.agentApprovalHold}};
}

/// For the agent's next identical call: the action did not run although the person had approved it.
void SessionCore::keepUnused(std::optional<Yes> yes) {
  if (yes && !yes->secretsOnly && !agentsStopped()) services_.yeses.giveBack(std::move(*yes));
}

void SessionCore::record(const Request& request, const Admission& outcome, double at,
                         const std::optional<std::string>& failure) {
  services_.log.record(request.action, request.by, request.summary, outcome, failure, at);
}

/// Turns the action away.
SessionCore::Done SessionCore::ended(const Request& request, Admission outcome, double at) {
  if (!outcome.as<Admission::ScreenBusy>()) record(request, outcome, at);
  return {std::move(outcome), nullptr};
}

}  // namespace PlimCore
