#include "plim-host/OwnWindows/OwnerProgram.h"

#include <sys/prctl.h>

#include <csignal>
#include <iostream>
#include <iterator>

#include "PlimHost/Log/Log.h"
#include "System/Processes/Child.h"
#include "System/Processes/Programs.h"
#include "plim-host/OwnWindows/HostWindows.h"

namespace plim_host {
namespace {

constexpr double longestQuestion = 24 * 60 * 60;
constexpr int cancelled = 1, failed = 2;

std::optional<std::string> typed(const OwnerQuestion& question) {
  const System::Finished window = System::run(System::companion("plim-host"), {OwnerProgram::word},
                                              {.input = Base::toJSON(question).encoded(), .seconds = longestQuestion});
  if (window.exit.good()) return window.output;
  if (window.exit.status == failed) logLine("owner: no window can be shown: " + window.errors);
  return std::nullopt;
}

}  // namespace

void OwnerProgram::askPassword(const OwnerQuestion& question, Answer answer) {
  Base::Monitor::Hold hold(monitor_);
  asking_ = Base::Task("plim.owner", [question, answer = std::move(answer)] {
    std::optional<std::string> given;
    try {
      given = typed(question);
    } catch (const std::exception& error) {
      logLine(std::string("owner: ") + error.what());
    }
    answer(std::move(given));
  });
}

void OwnerProgram::closePassword() {
  Base::Monitor::Hold hold(monitor_);
  asking_ = {};
}

void OwnerProgram::alert(const std::string& message, const std::string& details) {
  logLine("owner: " + message + ": " + details);
}

int OwnerProgram::command(const std::vector<std::string>&) {
  prctl(PR_SET_PDEATHSIG, SIGTERM);  // without its host nobody hears the answer
  try {
    const std::string input(std::istreambuf_iterator<char>(std::cin), {});
    const auto question = Base::fromJSON<OwnerQuestion>(Base::JSON::parse(input));
    const std::unique_ptr<HostWindows> windows = HostWindows::open();
    std::optional<std::string> answer;
    windows->ownerWindows().askPassword(question, [&](std::optional<std::string> given) {
      answer = std::move(given);
      windows->end();
    });
    windows->run();
    std::cout << answer.value_or("");
    return answer ? 0 : cancelled;
  } catch (const std::exception& error) {
    std::cerr << error.what();
    return failed;
  }
}

}  // namespace plim_host
