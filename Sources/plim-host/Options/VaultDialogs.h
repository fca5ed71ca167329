#pragma once

#include <functional>
#include <string>

#include "plim-host/Options/Options.h"

/// What is kept, shown on this machine's own screen. Each gives work for `readVault`, which throws OptionRefused.
namespace plim_host {

/// A value, to its owner; only somebody at this machine can ask for it.
std::function<void()> showingValue(Host& host, const std::string& item, const std::string& who,
                                   const OptionAsker& asker);
/// A note, to be read and changed.
std::function<void()> openingNote(Host& host, const std::string& item, const std::string& who,
                                  const OptionAsker& asker);

/// Work on the value of an item. Like a look at it, it goes through the vault's lock into the record of uses: where
/// that is locked, somebody at this machine is asked whether they are its owner, and a device has to open it first.
std::function<void()> passingLock(Host& host, const std::string& item, const OptionAsker& asker,
                                  std::function<void()> work);

}  // namespace plim_host
