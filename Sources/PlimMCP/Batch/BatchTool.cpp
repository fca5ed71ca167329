#include "PlimMCP/Batch/BatchTool.h"

#include <fmt/format.h>

#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Acting/ActionPath.h"
#include "PlimMCP/Calls/CallLog.h"
#include "PlimMCP/Observe/ActionOutcome.h"
#include "PlimMCP/Observe/ActionOutline.h"
#include "PlimMCP/Runner/Targets.h"
#include "PlimMCP/Tools/ToolArguments.h"
#include "PlimMCP/Tools/ToolCatalog.h"

namespace PlimMCP {
namespace {

struct Step {
  PlimCore::ActionName action;
  std::string tool;
  JSON::Object arguments;
};

Step stepOf(const JSON& json, size_t number) {
  const std::string tool = json.textAt("tool").value_or("");
  const std::optional<PlimCore::ActionName> action = ToolCatalog::action(tool);
  if (!action) {
    throw ArgumentError(fmt::format("step {}: {} is no action; a batch takes click, type, key and their like", number,
                                    tool.empty() ? "it has no tool, which" : tool));
  }
  Step step{*action, tool, {}};
  if (const JSON* arguments = json["arguments"]; arguments && arguments->object())
    step.arguments = *arguments->object();
  try {
    ToolArguments::decode(step.action, step.arguments);
  } catch (const ArgumentError& error) {
    throw ArgumentError(fmt::format("step {} ({}): {}; no step ran", number, tool, error.what()));
  }
  step.arguments["observe"] = false;  // one look at the end is enough
  return step;
}

std::vector<Step> stepsOf(const JSON::Object& arguments, int64_t most) {
  const JSON* list = arguments.find("steps");
  if (!list || !list->array() || list->array()->empty()) throw ArgumentError("steps is a list of {tool, arguments}");
  if (static_cast<int64_t>(list->array()->size()) > most) throw ArgumentError(fmt::format("at most {} steps", most));
  std::vector<Step> steps;
  for (const JSON& each : *list->array()) steps.push_back(stepOf(each, steps.size() + 1));
  return steps;
}

/// What is to be looked at after the last step: where the last element was, else where the last step went.
ActionOutline lookAfter(const std::vector<Step>& steps, const CoreRunner& runner) {
  ActionOutline look;
  for (const Step& each : steps) {
    try {
      const PlimCore::Action action = ToolArguments::decode(each.action, each.arguments).action;
      const PlimCore::Action::Names elements = action.elementIDs();
      if (!elements.empty()) {
        look.element = elements.front();
        look.app = elementsApp(runner, action);
      } else if (opens(action)) {
        look.app = opened(runner, action);
      } else if (const auto app = each.arguments.textAt("app"); app && action.goesToFrontmost()) {
        look.app = look.in = app;
        look.toFrontmost = true;
      }
    } catch (const ArgumentError&) {
    }
  }
  return look;
}

ToolResult stopped(const ToolResult& result, const Step& step, JSON::Array done) {
  const size_t number = done.size() + 1;
  JSON::Object answer = result.members();
  const std::optional<std::string> other = otherThanPlanned(result);
  if (other) {
    answer = {{"code", "differs"}};
    for (const char* each : {"holds", "after"}) {
      if (const JSON* told = result.structured[each]) answer[each] = *told;
    }
  }
  answer["step"] = number;
  answer["done"] = std::move(done);
  answer["message"] = fmt::format("step {} ({}): {}; the steps after it did not run", number, step.tool,
                                  other.value_or(result.structured.textAt("message").value_or("failed")));
  return {.structured = std::move(answer), .isError = true};
}

}  // namespace

ToolResult batch(CoreRunner& runner, const Call& call) {
  const std::optional<Observe> observe = ToolArguments::observe(call.arguments);
  const std::vector<Step> steps = stepsOf(call.arguments, runner.policy.agentBatchMaxSteps);
  JSON::Array done;
  ToolResult result;
  for (const Step& each : steps) {
    const Call inner{each.tool, each.arguments, call.caller};
    result = logged(runner, call.caller, "batch." + each.tool, {}, [&] { return act(runner, inner, each.action); });
    const bool isLast = &each == &steps.back();
    if (result.isError || (!isLast && otherThanPlanned(result))) return stopped(result, each, std::move(done));
    done.push_back(each.tool + " via " + result.structured.textAt("via").value_or("?"));
  }

  JSON::Object answer = result.members();
  answer.erase("via");
  answer["done"] = std::move(done);
  ActionOutline look = lookAfter(steps, runner);
  look.observe = observe;
  look.add(answer, runner);
  return {.structured = std::move(answer)};
}

}  // namespace PlimMCP
