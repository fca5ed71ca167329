#pragma once

#include <string>

namespace plim_host {

struct Host;

/// A phone unlocks the locked screen: the host types the password that the vault keeps for it. "unlock.json" names the
/// item: {"password": NAME}.

/// The screen may have been locked or unlocked since the last look.
void lookAtLock(Host& host);
/// The person pressed the card's button: one try.
void unlockChosen(Host& host, const std::string& who);

}  // namespace plim_host
