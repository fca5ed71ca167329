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

}  // namespace plim_host
