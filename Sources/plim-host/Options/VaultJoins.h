#pragma once

#include <functional>
#include <string>

#include "PlimVault/Book/VaultCodes.h"
#include "PlimVault/Shared/E2EStore.h"

namespace PlimCore {
struct Policy;
}
namespace PlimMCP {
class PhoneConfirmer;
}

/// Ways into the shared vault by typed words. They wait for the server and throw OptionRefused with what the person is
/// to read.
namespace plim_host {

/// Takes the vault over with its recovery code. Gives what the person is to know then.
PlimWords::Phrase recover(PlimVault::E2EStore& shared, const std::string& words, const std::string& who);

/// Another machine that waits to be let in.
struct Joiner {
  PlimVault::JoinCode code;
  PlimVault::JoinAsk ask;
};
/// The one that shows these words.
Joiner joinerOf(PlimVault::E2EStore& shared, const std::string& words);
/// Lets it in, once `isApproved` agreed to it.
void admit(PlimVault::E2EStore& shared, const Joiner& joiner, const std::string& who,
           const std::function<bool(const PlimVault::JoinAsk&)>& isApproved);

/// The person agrees on a phone that another machine will read every value. Without a paired phone the words are
/// enough; when nobody knows whether there is one they are not.
bool isJoinApproved(PlimMCP::PhoneConfirmer& confirmer, const PlimCore::Policy& policy, const PlimVault::JoinAsk& ask);

}  // namespace plim_host
