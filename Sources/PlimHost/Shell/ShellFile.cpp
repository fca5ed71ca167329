#include "PlimHost/Shell/ShellFile.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdio>

#include "Base/Text/Text.h"
#include "PlimCore/Settings/Policy.h"

namespace plim_host::ShellFile {
namespace {

using PlimCore::ShellMode;
using PlimCore::ShellSettings;

int refuse(const std::string& message) {
  fmt::print(stderr, "{}\n", message);
  return 2;
}

}  // namespace

const PersonFile<ShellSettings>& file() {
  static const PersonFile<ShellSettings> file(
      {.name = "shell.json",
       .whenMissing = {.commands = PlimCore::Policy::standard().agentShellAllowed},
       .whenUnreadable = ShellSettings::closed(),
       .then = "shell is off",
       .told = [](const ShellSettings& before, const ShellSettings& now) {
         return fmt::format("shell: local {} -> {}, remote {} -> {}, {} allowed", Base::textOf(before.local),
                            Base::textOf(now.local), Base::textOf(before.remote), Base::textOf(now.remote),
                            now.commands.size());
       }});
  return file;
}

ShellSettings load() { return file().load(); }

void change(const std::function<void(ShellSettings&)>& change) { file().change(change); }

void allow(const std::string& command) {
  std::string entry = PlimCore::ShellAccess::exactEntry(command);
  try {
    bool added = false;
    change([&](ShellSettings& settings) {
      added = std::ranges::find(settings.commands, entry) == settings.commands.end();
      if (added) settings.commands.push_back(entry);
    });
    if (added) logLine("shell: " + Base::JSON(entry).encoded() + " is on the allow list now");
  } catch (const std::exception& error) {
    logLine("shell.json: " + std::string(error.what()));
  }
}

int command(const std::vector<std::string>& arguments) {
  constexpr std::string_view usage = "usage: plim-host shell [local|remote off|list|ask|all]";
  if (!arguments.empty()) {
    std::optional<ShellMode> mode = arguments.size() > 1 ? Base::fromText<ShellMode>(arguments[1]) : std::nullopt;
    std::optional<PlimCore::AgentDoor> door;
    if (arguments[0] == "local") door = PlimCore::AgentDoor::local;
    if (arguments[0] == "remote") door = PlimCore::AgentDoor::remote;
    if (!mode || !door) return refuse(std::string(usage));
    try {
      change([&](ShellSettings& settings) {
        (*door == PlimCore::AgentDoor::local ? settings.local : settings.remote) = *mode;
      });
    } catch (const std::exception& error) {
      return refuse(file().path().string() + ": " + error.what());
    }
  }
  ShellSettings settings = load();
  fmt::print("local door: {}, remote door: {}\n", Base::textOf(settings.local), Base::textOf(settings.remote));
  fmt::print("your list: {}  (edit {})\n", settings.commands.empty() ? "empty" : Base::joined(settings.commands, ", "),
             file().path().string());
  if (settings.local == ShellMode::all || settings.remote == ShellMode::all) {
    fmt::print("WARNING: all means an agent can run any command as you, without asking.\n");
  }
  return 0;
}

}  // namespace plim_host::ShellFile
