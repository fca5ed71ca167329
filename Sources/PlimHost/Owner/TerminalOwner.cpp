#include "PlimHost/Owner/TerminalOwner.h"

#include <fmt/format.h>
#include <string.h>
#include <unistd.h>

#include "PlimHost/Owner/MacOwner.h"

namespace plim_host {
namespace {

std::optional<std::string> typed() {
  char* typed = getpass("Your password: ");
  if (!typed || !*typed) return std::nullopt;
  std::string given = typed;
  explicit_bzero(typed, given.size());
  return given;
}

struct Terminal : OwnerWindows {
  void askPassword(const std::string& reason, Answer answer) override {
    fmt::print("{}\n", reason);
    std::fflush(stdout);
    answer(typed());
  }
  void closePassword() override {}
  void alert(const std::string& message, const std::string& details) override {
    fmt::print(stderr, "{}: {}\n", message, details);
  }
};

}  // namespace

std::optional<std::string> confirmInTerminal(const std::string& reason) {
  const System::OwnerCheck check;
  Terminal terminal;
  return MacOwner(check, terminal).confirm(reason);
}

}  // namespace plim_host
