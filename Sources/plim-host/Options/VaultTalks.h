#pragma once

#include <string>

/// What is said in the window of the shared vault's words on this machine's own screen. Each returns at once; the vault
/// is read afresh when the window is gone. There has to be a `Host.ownScreen`.
namespace plim_host {

struct Host;

/// The owner writes the recovery code down, and types some of it as a proof.
void showRecoveryCode(Host& host, const std::string& who);
/// The vault of a typed recovery code comes to this machine.
void typeRecoveryCode(Host& host, const std::string& who);
/// This machine waits with a code to be let into a vault.
void showJoinCode(Host& host, const std::string& who);
/// Another machine's code is typed.
void typeJoinCode(Host& host, const std::string& who);

}  // namespace plim_host
