#include "PlimHost/Owner/TerminalOwner.h"

#include <fmt/format.h>
#include <string.h>
#include <unistd.h>

#include "PlimHost/Owner/MacOwner.h"
#include "PlimHost/Person/OwnLanguage.h"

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

std::optional<std::string> confirmInTerminal(const PlimWords::Phrase& reason) {
  const PlimWords::Lang language = ownLanguage();
  const System::OwnerCheck check;
  Terminal terminal;
  const std::optional<std::string> why = MacOwner(check, terminal).confirm(say(reason, language));
  return why ? std::optional(say(PlimWords::phraseOf(*why), language)) : std::nullopt;
}

}  // namespace plim_host
