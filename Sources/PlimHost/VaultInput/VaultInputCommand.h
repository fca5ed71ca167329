#pragma once

#include <functional>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "PlimWords/Phrase.h"

/// The sub-command "vault-input": the separate keychain for what agents have the person type, and which of their keys
/// may ask for what.
namespace plim_host::VaultInputCommand {

/// Whom it talks to.
struct Terminal {
  std::function<void(const std::string& line)> print;
  /// Asks the owner, who reads the reason; says why not.
  std::function<std::optional<std::string>(const PlimWords::Phrase& reason)> confirm;
};

/// The owner did not confirm; the message is for the person.
struct NotOwner : std::runtime_error {
  using std::runtime_error::runtime_error;
};
/// Returns once the owner has confirmed. Throws NotOwner.
void confirm(const Terminal& terminal, const PlimWords::Phrase& reason);

/// Gives the exit status. Failures go to standard error.
int run(const std::vector<std::string>& arguments, const Terminal& terminal);
int command(const std::vector<std::string>& arguments);

}  // namespace plim_host::VaultInputCommand
