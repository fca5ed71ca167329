#include "PlimHost/Owner/TerminalOwner.h"

#include <fmt/format.h>
#include <string.h>
#include <unistd.h>

#include "PlimHost/Owner/MacOwner.h"
#include "PlimHost/Person/OwnLanguage.h"

namespace plim_host {
namespace {

std::optional<std::string> typed(const std::string& label) {
  char* typed = getpass((label + ": ").c_str());
  if (!typed || !*typed) return std::nullopt;
  std::string given = typed;
  explicit_bzero(typed, given.size());
  return given;
}

struct Terminal : OwnerWindows {
  void askPassword(const OwnerQuestion& question, Answer answer) override {
    fmt::print("{}\n", question.problem.empty() ? question.reason : question.problem);
    std::fflush(stdout);
    answer(typed(question.password));
  }
  void closePassword() override {}
  void alert(const std::string& message, const std::string& details) override {
    fmt::print(stderr, "{}: {}\n", message, details);
  }
};

}  // namespace

std::optional<std::string> confirmInTerminal(const PlimWords::Phrase& reason) {
  const System::OwnerCheck check;
  Terminal terminal;
  OwnerTurns turns;
  return MacOwner(check, terminal, turns).confirm(say(reason, ownLanguage()));
}

}  // namespace plim_host
