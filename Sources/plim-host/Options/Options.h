#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "PlimProtocol/Messages/Options.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Options/OptionEntry.h"

/// The options as the host's loop serves them to the settings window and to devices.
namespace plim_host {

/// All rows as they stand now.
PlimProtocol::HostOptions hostOptions(const Host& host, PlimWords::Lang lang);

/// Something that the rows show has changed: everybody gets them anew.
void refreshOptions(Host& host);

/// Makes one change, when it is allowed. `who` asked for it, in the words of the log. Gives what the asker is to read:
/// why not, or what became of it; whoever waits for a reply gets that instead.
std::optional<std::string> changeOption(Host& host, const PlimProtocol::ChangeOption& change, const std::string& who,
                                        const OptionAsker& asker);

}  // namespace plim_host
