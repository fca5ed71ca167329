#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "PlimProtocol/Messages/Options.h"
#include "PlimWords/Phrase.h"

/// The options as the host's loop serves them to the settings window and to devices.
namespace plim_host {

struct Host;

/// All rows as they stand now.
PlimProtocol::HostOptions hostOptions(const Host& host, PlimWords::Lang lang);

/// Something that the rows show has changed: everybody gets them anew.
void refreshOptions(Host& host);

/// Who asked for a change: a device by its link, or nothing for the desktop's own windows.
using OptionAsker = std::optional<uint64_t>;

/// Makes one change, when it is allowed. `who` asked for it, in the words of the log. Gives what the asker is to read:
/// why not, or what became of it.
std::optional<std::string> changeOption(Host& host, const PlimProtocol::ChangeOption& change, const std::string& who,
                                        const OptionAsker& asker);

}  // namespace plim_host
