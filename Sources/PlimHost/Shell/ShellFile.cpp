#include "PlimHost/Shell/ShellFile.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdio>

#include "Base/Text/Text.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Log/StandingTrouble.h"

namespace plim_host::ShellFile {
namespace {

using PlimCore::ShellMode;
using PlimCore::ShellSettings;

ShellSettings standard() { return {.commands = PlimCore::Policy::standard().agentShellAllowed}; }

int refuse(const std::string& message) {
  fmt::print(stderr, "{}\n", message);
  return 2;
}

}  // namespace

Base::JSONFile<ShellSettings> file() { return PlimCore::PlimFolder::file<ShellSettings>("shell.json"); }

ShellSettings load() {
  static Base::LastSeen<ShellSettings> seen;
  ShellSettings settings;
  try {
    settings = file().read().value_or(standard());
  } catch (const std::exception& error) {
    logStanding("shell.json: " + std::string(error.what()) + "; shell is off");
    settings = ShellSettings::closed();
  }
  if (std::optional<ShellSettings> before = seen.changed(settings)) {
    logLine(fmt::format("shell: local {} -> {}, remote {} -> {}, {} allowed", Base::textOf(before->local),
                        Base::textOf(settings.local), Base::textOf(before->remote), Base::textOf(settings.remote),
                        settings.commands.size()));
  }
  return settings;
}

void change(const std::function<void(ShellSettings&)>& change) { file().change(standard(), change); }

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
  fmt::print("allowed: {}  (edit {})\n", settings.commands.empty() ? "nothing" : Base::joined(settings.commands, ", "),
             file().path().string());
  if (settings.local == ShellMode::all || settings.remote == ShellMode::all) {
    fmt::print("WARNING: all means an agent can run any command as you, without asking.\n");
  }
  return 0;
}

}  // namespace plim_host::ShellFile
