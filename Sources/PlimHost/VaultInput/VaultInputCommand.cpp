#include "PlimHost/VaultInput/VaultInputCommand.h"

#include <fmt/format.h>

#include "PlimHost/Owner/TerminalOwner.h"
#include "PlimHost/VaultInput/VaultInputCopies.h"
#include "PlimHost/VaultInput/VaultInputGrantCommand.h"
#include "PlimHost/VaultInput/VaultInputSetup.h"
#include "System/Keychain/Keychain.h"

namespace plim_host::VaultInputCommand {
namespace {

using Arguments = std::vector<std::string>;
using PlimVault::PinnedKeychain::Failure;

constexpr std::string_view usage =
    "usage: plim-host vault-input [keychain <absolute-new-path> | initialize <absolute-existing-keychain-path> | "
    "grants | grant ... | revoke ... | remove-copies] (see plim-host vault-input grant)\n";

struct NotInstalled : std::runtime_error {
  NotInstalled() : std::runtime_error("Independent vault input is not installed.") {}
};

VaultInputSetup::Registered registered() {
  std::optional<VaultInputSetup::Registered> found = VaultInputSetup::read();
  if (!found) throw NotInstalled();
  return std::move(*found);
}

void show(const Terminal& terminal) {
  const std::optional<VaultInputSetup::Registered> found = VaultInputSetup::read();
  if (!found) return terminal.print(NotInstalled().what());
  const VaultInputSetup::Manifest& manifest = found->manifest;
  terminal.print("Pinned keychain: " + manifest.keychain.path);
  terminal.print("Store: " + manifest.keychain.storeID);
  terminal.print("Journal: " + manifest.journalID);
  terminal.print("Key permissions to ask for secure input (a new value, kept only here):");
  VaultInputGrantCommand::run({"grants"}, manifest.keychain.storeID, terminal);
}

void makeKeychain(const std::string& path, const Terminal& terminal) {
  if (!path.starts_with('/') || std::filesystem::exists(path)) throw Failure(Failure::Kind::invalidPath);
  confirm(terminal, PlimWords::phrase("에이전트가 부탁한 비밀을 담을 새 키체인을 만들어요: %@", path));
  System::Keychain(path).make();
  terminal.print("Made an empty keychain. Register it: plim-host vault-input initialize " + path);
}

void initialize(const std::string& path, const Terminal& terminal) {
  VaultInputSetup::checkFree(path);
  confirm(terminal,
          PlimWords::phrase("이 키체인을 별도 금고 위치로 등록해요: %@. 현재 금고와 열쇠 권한은 바꾸지 않아요.", path));
  VaultInputSetup::registerKeychain(path);
  terminal.print(
      "Registered a separate pinned vault location. Restart the host, then choose \"Independent input vault\" in Vault "
      "location (it starts empty; the \"+ copy\" choice copies the current vault's values in, and `remove-copies` "
      "removes them again), then restart the host again. Registering changed no existing value or key permission.");
}

/// False when the words make no sense.
bool runForm(const Arguments& arguments, const Terminal& terminal) {
  const std::string word = arguments.empty() ? "" : arguments.front();
  const size_t count = arguments.size();
  if (count == 0) {
    show(terminal);
  } else if (word == "remove-copies" && count == 1) {
    VaultInputCopies::remove(*registered().store, terminal);
  } else if (word == "grants" || word == "grant" || word == "revoke") {
    VaultInputGrantCommand::run(arguments, registered().manifest.keychain.storeID, terminal);
  } else if (word == "initialize" && count == 2) {
    initialize(arguments[1], terminal);
  } else if (word == "keychain" && count == 2) {
    makeKeychain(arguments[1], terminal);
  } else {
    return false;
  }
  return true;
}

}  // namespace

void confirm(const Terminal& terminal, const PlimWords::Phrase& reason) {
  if (const std::optional<std::string> why = terminal.confirm(reason)) throw NotOwner(*why);
}

int run(const Arguments& arguments, const Terminal& terminal) {
  try {
    if (runForm(arguments, terminal)) return 0;
    fmt::print(stderr, "{}", usage);
    return 2;
  } catch (const NotOwner& refusal) {
    fmt::print(stderr, "{}\n", refusal.what());
  } catch (const NotInstalled& nothing) {
    fmt::print(stderr, "{} Begin with: plim-host vault-input keychain <absolute-new-path>\n", nothing.what());
  } catch (const std::exception& error) {
    fmt::print(stderr,
               "Vault input setup failed ({}). Existing and incomplete registration files are preserved; no automatic "
               "repair or overwrite was attempted.\n",
               error.what());
  }
  return 1;
}

int command(const Arguments& arguments) {
  return run(arguments, {[](const std::string& line) { fmt::print("{}\n", line); }, confirmInTerminal});
}

}  // namespace plim_host::VaultInputCommand
