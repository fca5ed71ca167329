#include "PlimCore/Shell/ShellSettings.h"

#include <algorithm>

#include "Base/Text/Text.h"

namespace PlimCore {

BASE_FIELDS(ShellSettings) {
  field("local", it.local);
  field("remote", it.remote);
  field("commands", it.commands);
}

namespace ShellAccess {
namespace {

/// What builds and tests, for the mode "list" alone: each of them runs whatever the files of a project say.
const std::vector<std::string> builders = {
    "make",        "cmake --build", "ctest",    "ninja",   "pytest",        "python3 -m pytest", "npm test",
    "cargo build", "cargo test",    "go build", "go test", "meson compile", "meson test"};

/// Blanks part words, but not those between quotes or behind a backslash.
std::vector<std::string_view> wordsOf(std::string_view text) {
  std::vector<std::string_view> words;
  size_t from = std::string_view::npos;
  char quote = 0;
  for (size_t i = 0; i < text.size(); i++) {
    char c = text[i];
    if (!quote && (c == ' ' || c == '\t')) {
      if (from != std::string_view::npos) words.push_back(text.substr(from, i - from));
      from = std::string_view::npos;
      continue;
    }
    if (from == std::string_view::npos) from = i;
    if (c == '\\' && quote != '\'') {
      i++;
    } else if (quote) {
      if (c == quote) quote = 0;
    } else if (c == '"' || c == '\'') {
      quote = c;
    }
  }
  if (from != std::string_view::npos) words.push_back(text.substr(from));
  return words;
}

bool lists(std::string_view entry, const std::vector<std::string_view>& command) {
  if (entry.starts_with('=')) return wordsOf(entry.substr(1)) == command;
  std::vector<std::string_view> words = wordsOf(entry);
  return !words.empty() && words.size() <= command.size() && std::equal(words.begin(), words.end(), command.begin());
}

}  // namespace

ShellMode mode(AgentDoor door, const ShellSettings& settings) {
  return door == AgentDoor::remote ? settings.remote : settings.local;
}

std::string exactEntry(std::string_view command) { return "=" + Base::joined(wordsOf(command), " "); }

bool listed(std::string_view command, const std::vector<std::string>& list) {
  if (command.find_first_of(joiners) != std::string_view::npos) return false;
  std::vector<std::string_view> words = wordsOf(command);
  return std::ranges::any_of(list, [&](const std::string& entry) { return lists(entry, words); });
}

Admission admit(std::string_view command, AgentDoor door, const ShellSettings& settings) {
  ShellMode allowed = mode(door, settings);
  if (allowed == ShellMode::off) return {Admission::Denied{"shell is off on this computer"}};
  const bool builds = allowed == ShellMode::list && listed(command, builders);
  if (builds || allowed == ShellMode::all || listed(command, {std::string(plim)}) ||
      listed(command, settings.commands)) {
    return {Admission::Allow{}};
  }
  if (allowed == ShellMode::ask) return {Admission::NeedsConfirmation{}};
  return {Admission::Denied{"not on the shell allow list (one command only; no ; & | $ ` ( ) < >)"}};
}

}  // namespace ShellAccess

}  // namespace PlimCore
