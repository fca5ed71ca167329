#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "PlimWords/Phrase.h"

/// What a change of one of plim's own files comes to, for the person who is asked about it. A file that is not there
/// has no bytes.
namespace plim_host::SettingsChange {

using Bytes = std::optional<std::string>;

/// What agents or others can do after the change and could not before, the weightiest first. Empty when it only takes
/// something from them.
std::vector<PlimWords::Phrase> loosened(std::string_view file, const Bytes& before, const Bytes& now);

/// All that differs, a line for each: "+" before what is new and "-" before what is gone. Secrets are left out. Missing
/// when it is too much to be read on a card.
std::optional<std::string> difference(std::string_view file, const Bytes& before, const Bytes& now);

}  // namespace plim_host::SettingsChange
