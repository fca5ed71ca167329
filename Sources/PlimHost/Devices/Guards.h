#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimWords/Phrase.h"

/// The settings that keep agents in bounds, and which paired device loosened one: the file loosened.json.
namespace plim_host::Guards {

/// By the id of the guard, which is that of its option; 0 is the strictest. Each allowed command is one too.
using Levels = std::map<std::string, int>;
Levels levels();

/// A guard as a device left it.
struct Loosened {
  std::string guard;
  int was = 0;
  int now = 0;
  std::string by;  ///< the device's key
  bool operator==(const Loosened&) const = default;
};
BASE_JSON(Loosened);

/// Notes what a change did to the guards. `by` is the key of the device that asked for it; without one the person did
/// it at this computer, and it counts as theirs. Problems are logged.
void note(const Levels& before, const std::optional<std::string>& by);
/// Puts a command on the allowed ones for good, as a card asked.
void allow(const std::string& command, const std::optional<std::string>& by);

/// What stands as that device left it.
std::vector<Loosened> loosenedBy(const std::string& device);
PlimWords::Phrase nameOf(const Loosened& guard);
/// Sets it to what it was. Throws when it could not be saved.
void tighten(const Loosened& guard);

}  // namespace plim_host::Guards
