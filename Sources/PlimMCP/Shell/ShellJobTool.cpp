#include "PlimMCP/Shell/ShellJobTool.h"

#include "PlimCore/Outline/IDRun.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimMCP/Shell/ShellPasses.h"
#include "PlimMCP/Tools/ToolArguments.h"

namespace PlimMCP {
namespace {

std::string_view saidOf(PlimCore::ShellEnd by) {
  switch (by) {
    case PlimCore::ShellEnd::agent:
      return "you stopped it";
    case PlimCore::ShellEnd::client:
      return "your client took back the call that ran it, or lost its connection; that stopped it";
    case PlimCore::ShellEnd::room:
      return "plim stopped it to make room: you had too many commands running";
    case PlimCore::ShellEnd::person:
      return "the person stopped it";
    case PlimCore::ShellEnd::host:
      return "plim itself was stopped or starts anew, which stopped it";
  }
  return {};
}

}  // namespace

ToolResult shellJob(CoreRunner& runner, const Call& call) {
  const std::string job = ToolArguments::string("job", call.arguments);
  const bool stop = call.arguments.isTrue("stop");
  const PlimCore::Actor by = call.caller.actor(runner.door);
  std::optional<PlimCore::ShellOutput> output = runner.core.shellJob(job, by, stop);
  if (!output) {
    // Its number is of the run that all ids of the host come from.
    throw ToolFailure("not_found", PlimCore::IDRun::shared().gone(
                                       job, "shell job",
                                       "A job is gone once read to its end; run the command again if you need it."));
  }
  if (!output->running && runner.passes) runner.passes->endJob(job);
  return shellResult(*output, stop);
}

ToolResult shellResult(const PlimCore::ShellOutput& output, bool stopped) {
  JSON::Object answer = {{"stdout", output.stdout_}, {"stderr", output.stderr_}};
  if (output.running && output.job) {
    answer["running"] = true;
    answer["job"] = *output.job;
    answer["note"] = "still running; shell_job with this job waits for more of it, or with stop stops it";
  } else {
    answer["exit_code"] = output.exitCode;
  }
  if (output.timedOut) answer["timed_out"] = true;
  if (output.endedBy && !stopped) answer["ended_by"] = saidOf(*output.endedBy);
  if (stopped) answer["stopped"] = true;
  if (output.cut) answer["cut"] = "only the end of the output is shown";
  return {.structured = std::move(answer)};
}

}  // namespace PlimMCP
