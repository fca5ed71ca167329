#pragma once

#include <stdexcept>
#include <string>

#include "System/Keychain/Keychain.h"

namespace PlimVault {

/// A keychain did not do what a store or a device asked; the message is a whole sentence.
struct KeychainError : std::runtime_error {
  /// `doing` ends the sentence "keychain could not".
  KeychainError(int status, const std::string& doing, const std::string& why);
  int status;
};

/// Runs a step on a keychain and says what it was for when it fails.
template <class Step>
auto inKeychain(const std::string& doing, Step&& step) {
  try {
    return step();
  } catch (const System::KeychainProblem& problem) {
    throw KeychainError(problem.status, doing, problem.what());
  }
}

}  // namespace PlimVault
