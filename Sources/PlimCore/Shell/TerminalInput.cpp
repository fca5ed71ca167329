#include "PlimCore/Shell/TerminalInput.h"

#include <algorithm>

#include "PlimCore/Secrets/ActionSecrets.h"

namespace PlimCore::TerminalInput {
namespace {

/// A shell waits for more behind a backslash or an open quote.
bool isWhole(std::string_view line) {
  char quote = 0;
  for (size_t at = 0; at < line.size(); at++) {
    const char c = line[at];
    if (c == '\\' && quote != '\'') {
      if (++at == line.size()) return false;
    } else if (quote) {
      if (c == quote) quote = 0;
    } else if (c == '"' || c == '\'') {
      quote = c;
    }
  }
  return quote == 0;
}

/// Keys that edit the line or leave it, and what a shell replaces by earlier commands.
bool isPlain(std::string_view line) {
  return !line.starts_with('^') &&
         std::ranges::none_of(line, [](unsigned char c) { return c < 0x20 || c == 0x7F || c == '!'; });
}

}  // namespace

std::optional<std::string> command(const Action& action) {
  const Action::Type* type = action.as<Action::Type>();
  if (!type || carriesSecret(action)) return std::nullopt;
  std::string_view line = type->text;
  if (line.ends_with("\r\n")) line.remove_suffix(1);
  if (!line.ends_with('\n') && !line.ends_with('\r')) return std::nullopt;
  line.remove_suffix(1);
  if (line.find_first_not_of(' ') == line.npos || !isPlain(line) || !isWhole(line)) return std::nullopt;
  return std::string(line);
}

Admission admit(const Action& action, AgentDoor door, const ShellSettings& settings) {
  const ShellMode mode = ShellAccess::mode(door, settings);
  if (mode == ShellMode::all) return {Admission::Allow{}};
  if (mode == ShellMode::off) {
    return {
        Admission::Denied{"this is a terminal: what goes into it runs as a command, and the person has shell "
                          "commands off on this computer. Nothing was sent"}};
  }
  if (const std::optional<std::string> line = command(action)) return ShellAccess::admit(*line, door, settings);
  return {
      Admission::Denied{"this is a terminal, and nobody can tell what this would run there. Nothing was sent; use "
                        "shell for commands, or type one whole command with its line end"}};
}

}  // namespace PlimCore::TerminalInput
