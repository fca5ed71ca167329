#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "PlimProtocol/Messages/Options.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Options/OptionEntry.h"

/// The options as the host's loop serves them to the settings window and to devices.
namespace plim_host {

struct Client;

/// All rows as they stand now.
PlimProtocol::HostOptions hostOptions(const Host& host, PlimWords::Lang lang);

/// Compares all rows with what this desktop and each device last had, and gives them to those for whom they differ.
/// Rows that change with every step of an agent reach a device along with the next other change, or at once for a while
/// after it asked for the options. Long pages follow each other with a pause.
void showOptions(Host& host);

/// From now on the device is told of changes. How things stand it asks for.
void followOptions(const Host& host, Client& client);

/// Gives them to one device in any case.
void sendOptions(const Host& host, Client& client, std::optional<std::string> note = {});

/// What a device was told of a change when its line broke, it hears once it is back.
void keepMissedNote(Host& host, const Client& gone);
void sendMissedNote(Host& host, Client& client);

/// Makes one change, when it is allowed. `who` asked for it, in the words of the log. Gives what the asker is to read:
/// why not, or what became of it; whoever waits for a reply gets that instead.
std::optional<std::string> changeOption(Host& host, const PlimProtocol::ChangeOption& change, const std::string& who,
                                        const OptionAsker& asker);

}  // namespace plim_host
