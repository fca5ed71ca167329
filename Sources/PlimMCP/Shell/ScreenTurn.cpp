#include "PlimMCP/Shell/ScreenTurn.h"

#include <limits>
#include <utility>

#include "Base/Text/Text.h"
#include "Base/Threads/Monitor.h"
#include "PlimCore/Records/AgentCall.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Shell/ShellPasses.h"
#include "PlimMCP/Vault/KeyReach.h"

namespace PlimMCP {

using PlimCore::ScreenWait;
using PlimCore::SessionCore;

namespace {

/// The waits of one turn.
class Waits {
 public:
  explicit Waits(CoreRunner& runner) : runner_(runner), budget_(runner.policy) {}
  Waits(const Waits&) = delete;
  ~Waits() {
    if (total_.person <= 0) return;
    PlimCore::CallSteps::note(
        {std::string(PlimCore::CallStep::waited), "person", std::nullopt, Base::rounded(total_.person * 1000)});
  }

  /// False when the turn is over.
  bool wait(const std::optional<ScreenWait>& wait) {
    if (!wait || Base::currentStop().stop_requested()) return false;
    double callLeft = PlimCore::CallBudget::cap(std::numeric_limits<double>::max());
    if (!budget_.take(*wait, callLeft)) return false;
    Base::pause(runner_.clock, wait->seconds);
    (wait->kind == ScreenWait::Kind::person ? total_.person : total_.agent) += wait->seconds;
    last_ = wait->kind;
    return true;
  }
  std::optional<ScreenWait::Kind> last() const { return last_; }
  void behind(const std::string& agent) { total_.name = agent; }
  const Waited& total() const { return total_; }

 private:
  CoreRunner& runner_;
  ScreenWait::Budget budget_;
  std::optional<ScreenWait::Kind> last_;
  Waited total_;
};

/// Lets a command call the tools as its agent, until it has ended.
class CommandPass {
 public:
  CommandPass(CoreRunner& runner, const Caller& caller, PlimCore::Environment& environment) : passes_(runner.passes) {
    if (!passes_ || !runner.address) return;
    token_ = passes_->issue(caller);
    environment[ShellPasses::doorVariable] = *runner.address;
    environment[ShellPasses::tokenVariable] = token_;
  }
  CommandPass(const CommandPass&) = delete;
  ~CommandPass() {
    if (!token_.empty()) passes_->end(token_);
  }

  /// The command goes on as that job.
  void keepFor(const std::string& job) {
    if (!token_.empty()) passes_->running(std::exchange(token_, {}), job);
  }

 private:
  ShellPasses* passes_;
  std::string token_;
};

}  // namespace

ScreenTurn screenTurn(CoreRunner& runner, const SessionCore::Request& request, const Attempt& attempt) {
  const PlimCore::Action& action = request.action;
  Waits waits(runner);
  while (true) {
    try {
      SessionCore::ShellAnswer answer = attempt(waits.last());
      const auto* busy = answer.admission.as<PlimCore::Admission::ScreenBusy>();
      if (busy) waits.behind(busy->name);
      if (!waits.wait(ScreenWait::of(answer.admission, action, runner.clock.now(), runner.policy))) {
        if (busy) runner.core.gaveUp(request, answer.admission);
        return {std::move(answer), waits.total()};
      }
    } catch (const std::exception& error) {
      if (!waits.wait(ScreenWait::of(error, action, runner.policy))) throw;
    }
  }
}

SessionCore::ShellAnswer shellInTurn(CoreRunner& runner, const Caller& caller, const std::string& command,
                                     const std::optional<std::string>& summary) {
  const PlimCore::Action action{PlimCore::Action::Shell{command}};
  SessionCore::Request request{.action = action, .by = actorOf(runner, caller, action), .summary = summary};
  CommandPass pass(runner, caller, request.environment);
  SessionCore::ShellAnswer answer =
      screenTurn(runner, request, [&](auto) { return runner.core.shell(request); }).answer;
  if (answer.output && answer.output->running && answer.output->job) pass.keepFor(*answer.output->job);
  return answer;
}

}  // namespace PlimMCP
