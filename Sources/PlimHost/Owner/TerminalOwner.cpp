#include "PlimHost/Owner/TerminalOwner.h"

#include <fmt/format.h>
#include <string.h>
#include <unistd.h>

#include "PlimHost/Owner/MacOwner.h"
#include "PlimHost/Person/OwnLanguage.h"
#include "System/Keychain/Keychain.h"
#include "System/Keychain/KeychainKeys.h"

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

std::shared_ptr<const System::Keychain> keychainInTerminal() {
  auto keychain = std::make_shared<const System::Keychain>(System::Keychain::standardFile());
  try {
    keychain->items();
  } catch (const System::KeychainProblem&) {
    if (System::KeychainKeys::own().waits()) {
      confirmInTerminal(PlimWords::phrase("금고를 열려면 이 컴퓨터의 로그인 암호가 있어야 해요"));
    }
  }
  return keychain;
}

int openVaultInTerminal() {
  try {
    keychainInTerminal()->items();
  } catch (const System::KeychainProblem& problem) {
    fmt::print(stderr, "{}\n", problem.what());
    return 1;
  }
  System::KeychainKeys& keys = System::KeychainKeys::own();
  if (!keys.share() && !keys.share()) {  // the first one may just have brought it
    fmt::print(stderr,
               "The desktop has no open keyring in which plim could find the vault's key. Open the keyring first, or "
               "the vault in plim's panel.\n");
    return 1;
  }
  fmt::print("The desktop's keyring has the vault's key. If plim runs, it reads the vault within seconds.\n");
  return 0;
}

}  // namespace plim_host
