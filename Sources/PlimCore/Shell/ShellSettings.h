#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Actions/Admission.h"

namespace PlimCore {

/// Which shell commands agents may run.
enum class ShellMode {
  off,
  list,  ///< those on the list
  ask,   ///< those on the list, others after the person confirmed
  all
};
constexpr auto textsOf(ShellMode) {
  return Base::texts<ShellMode>(
      {{ShellMode::off, "off"}, {ShellMode::list, "list"}, {ShellMode::ask, "ask"}, {ShellMode::all, "all"}});
}

/// The person's choice, for each door apart. It is the content of shell.json.
struct ShellSettings {
  ShellMode local = ShellMode::off;
  ShellMode remote = ShellMode::off;
  /// An entry lists the commands that begin with its words; one that begins with "=" only the command of those words.
  std::vector<std::string> commands;

  /// Nothing runs: for settings that cannot be read.
  static ShellSettings closed() { return {}; }

  bool operator==(const ShellSettings&) const = default;
};
BASE_JSON(ShellSettings);

namespace ShellAccess {

/// Always on the list: the system's own command-line tool.
constexpr std::string_view plim = "plim";
/// The characters that join, redirect or substitute commands. With one of them a text is more than one command.
constexpr std::string_view joiners = ";&|`$()<>\n\r";

ShellMode mode(AgentDoor door, const ShellSettings& settings);
bool listed(std::string_view command, const std::vector<std::string>& list);
/// The entry that lists this command alone, however its words are spaced.
std::string exactEntry(std::string_view command);
Admission admit(std::string_view command, AgentDoor door, const ShellSettings& settings);

}  // namespace ShellAccess

}  // namespace PlimCore
