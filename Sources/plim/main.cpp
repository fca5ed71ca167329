// The program "plim": inside a shell command that an agent runs, it calls the host's tools as that agent.

#include <unistd.h>

#include <cstdio>

#include "Base/Files/NewFile.h"
#include "Base/Random.h"
#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimMCP/Calls/CallFile.h"
#include "PlimMCP/Command/PlimCommand.h"
#include "PlimMCP/Shell/ShellPasses.h"
#include "PlimMCP/Tools/ToolCatalog.h"
#include "System/HTTPS/Client.h"
#include "System/Processes/Child.h"

using namespace PlimMCP;

namespace {

/// What is said, and the exit status.
struct Failure {
  int exit;
  std::string text;
};

void put(const std::string& text, std::FILE* to) {
  std::fwrite(text.data(), 1, text.size(), to);
  std::fflush(to);
}

void complain(const std::string& text) { put("plim: " + text + "\n", stderr); }

int show(const PlimCommand::Ask::Text& ask) {
  put(ask.text + "\n", stdout);
  return 0;
}

int show(const CallHistoryAsk& ask) {
  const CallFile file;
  std::vector<PlimCore::AgentCall> calls;
  try {
    calls = file.read();
  } catch (const std::exception& error) {
    throw Failure{PlimCommand::failed, file.path().string() + ": " + error.what()};
  }
  const double now = Base::systemWallClock().since1970();
  put(callHistory(ask, calls, now, PlimCore::Policy::standard().historyRunGap) + "\n", stdout);
  return 0;
}

/// The request to the door that the command's environment names.
System::HTTPS::Request request(const PlimCommand::Ask::Call& call) {
  const System::Environment environment = System::ownEnvironment();
  const auto door = environment.find(ShellPasses::doorVariable), token = environment.find(ShellPasses::tokenVariable);
  const bool isGiven = door != environment.end() && token != environment.end();
  const std::optional<Base::URL> url = isGiven ? Base::URL::parse(door->second) : std::nullopt;
  if (!url || !url->host) {
    throw Failure{PlimCommand::noDoor,
                  "no door here; plim runs inside a command an agent ran through plim's shell tool"};
  }
  return {.method = "POST",
          .url = door->second,
          .headers = {{"Content-Type", "application/json"}, {"Authorization", "Bearer " + token->second}},
          .body = PlimCommand::body(call),
          .seconds = PlimCore::Policy::standard().agentShellTimeout};
}

std::string answerTo(const PlimCommand::Ask::Call& call) {
  System::HTTPS::Response response;
  try {
    response = System::HTTPS::Client().send(request(call));
  } catch (const System::HTTPS::Error& error) {
    throw Failure{PlimCommand::noDoor, error.what()};
  }
  if (response.status != 200) {
    throw Failure{PlimCommand::noDoor, "the door answered " + std::to_string(response.status) + ": " +
                                           Base::repaired(response.body.substr(0, 300))};
  }
  return std::move(response.body);
}

/// Marks this run's pictures. The folder is everybody's: a name that is taken already is left alone.
std::string stampIn(const Base::Path& folder) {
  std::string stamp = std::to_string(getpid());
  const Base::Path first = folder / ("plim-" + stamp + "-1.png");
  std::error_code ignored;
  if (std::filesystem::exists(std::filesystem::symlink_status(first, ignored))) stamp += "-" + Base::randomUUID();
  return stamp;
}

int show(const PlimCommand::Ask::Call& call) {
  const std::string answer = answerTo(call);
  const Base::Path folder = Base::temporaryFolder();
  const PlimCommand::Printed printed = PlimCommand::printed(answer, folder, stampIn(folder));
  for (const PlimCommand::Printed::File& file : printed.files) {
    try {
      Base::createFile(file.path, file.png);
    } catch (const Base::FileError& error) {
      complain(file.path + ": " + error.what());
    }
  }
  put(printed.output, stdout);
  put(printed.errors, stderr);
  return printed.exit;
}

}  // namespace

int main(int count, char** words) {
  try {
    std::vector<std::string> arguments(words + 1, words + count);
    for (std::string& each : arguments) each = Base::repaired(each);  // anything can be on a command line
    const PlimCommand::Ask ask = PlimCommand::ask(arguments, ToolCatalog::all());
    return std::visit([](const auto& each) { return show(each); }, ask.value);
  } catch (const CommandUsage& error) {
    complain(error.what());
    return PlimCommand::usage;
  } catch (const Failure& failure) {
    complain(failure.text);
    return failure.exit;
  } catch (const std::exception& error) {
    complain(error.what());
    return PlimCommand::failed;
  }
}
