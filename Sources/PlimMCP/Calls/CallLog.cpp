#include "PlimMCP/Calls/CallLog.h"

#include <fmt/format.h>

#include "Base/Text/Text.h"
#include "Base/UnlessEmpty.h"
#include "PlimCore/Records/AgentCall.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Secrets/TextSource.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimCore/Shell/ShellHead.h"

namespace PlimMCP {
namespace {

using PlimCore::AgentCall;
using PlimCore::CallSteps;
using PlimCore::CallBudget::Left;

const std::string* textOf(const ToolResult& result, std::string_view key) {
  const JSON* value = result.structured[key];
  return value ? value->string() : nullptr;
}

/// How the call ended, in one word.
std::string outcomeOf(const ToolResult& result) {
  if (!result.isError) return "ok";
  const std::string* code = textOf(result, "code");
  if (!code) return "error";
  const std::string* end = textOf(result, "end");
  bool withPerson = *code == "blocked" && end && *end == AgentCall::withPersonCode;
  return withPerson ? std::string(AgentCall::withPersonCode) : *code;
}

/// Secrets are hidden while the text is whole: a cut one would not be known again.
std::optional<std::string> reasonOf(const CoreRunner& runner, const ToolResult& result) {
  const std::string* message = result.isError ? textOf(result, "message") : nullptr;
  if (!message) return std::nullopt;
  std::string shown = runner.filter.hide(*message, PlimCore::TextSource::result);
  return AgentCall::shortText(shown, static_cast<size_t>(runner.policy.callReasonChars));
}

std::optional<std::string> headOf(const CoreRunner& runner, const std::optional<std::string>& command) {
  if (!command) return std::nullopt;
  return PlimCore::ShellHead::of(runner.filter.hide(*command, PlimCore::TextSource::summary), runner.policy);
}

/// A call of its own, with its own steps and time.
ToolResult runOuter(CoreRunner& runner, const std::shared_ptr<CallSteps>& steps,
                    const std::function<ToolResult()>& body) {
  auto budget = PlimCore::CallBudget::left.with(PlimCore::CallBudget::of(runner.policy.agentCallBudget, runner.clock));
  auto bound = CallSteps::current.with(steps);
  return body();
}

}  // namespace

ToolResult logged(CoreRunner& runner, const Caller& caller, const std::string& name, const CallSubject& subject,
                  const std::function<ToolResult()>& body) {
  const double start = runner.clock.now();
  const double at = runner.wall.since1970();
  const std::shared_ptr<CallSteps>* outer = CallSteps::current.get();
  auto steps = outer ? *outer : std::make_shared<CallSteps>(static_cast<size_t>(runner.policy.callStepsKept));
  ToolResult result;
  try {
    result = outer ? body() : runOuter(runner, steps, body);
  } catch (const std::exception& error) {
    result = failure(error);
  }

  std::string outcome = outcomeOf(result);
  int64_t ms = Base::rounded((runner.clock.now() - start) * 1000);
  auto bytes = static_cast<int64_t>(result.text().size());
  auto images = static_cast<int64_t>(result.pngs.size());
  if (runner.note) {
    std::string_view door = runner.door == PlimCore::AgentDoor::remote ? "remote" : "mcp";
    std::string line = fmt::format("{} {} {} {} ms {} B", door, name, outcome, ms, bytes);
    if (images > 0) line += fmt::format(" {} img", images);
    runner.note(line, caller);
  }
  if (outer) {
    steps->add({name, std::move(outcome), reasonOf(runner, result), ms});
    return result;
  }
  runner.usage.add(caller.credential, {.failed = result.isError, .bytes = bytes, .images = images}, runner.clock.now());
  if (runner.calls) {
    runner.calls({.at = at,
                  .door = runner.door,
                  .client = caller.client,
                  .credential = caller.credential,
                  .identity = Base::unlessEmpty(caller.identity),
                  .agent = caller.agent,
                  .conv = caller.conversation,
                  .way = std::string(Base::textOf(caller.way)),
                  .tool = name,
                  .code = std::move(outcome),
                  .reason = reasonOf(runner, result),
                  .about = subject.about,
                  .head = headOf(runner, subject.shell),
                  .summary = subject.summary,
                  .app = subject.app,
                  .site = subject.site,
                  .ms = ms,
                  .bytes = bytes,
                  .images = images,
                  .steps = steps->all()});
  }
  return result;
}

}  // namespace PlimMCP
