#include "plim-host/Start/CommandLine.h"

#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <map>

#include "Base/Text/Text.h"
#include "Desktop/Apps/Catalogue.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Browser/BrowserFile.h"
#include "PlimHost/Devices/DeviceCommands.h"
#include "PlimHost/Keys/AgentKeyFile.h"
#include "PlimHost/Keys/GrantFile.h"
#include "PlimHost/Keys/HandoffKeyFile.h"
#include "PlimHost/Keys/HandoffOperationFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Reach/RelayUsage.h"
#include "PlimHost/Service/HostKey.h"
#include "PlimHost/Service/Launcher.h"
#include "PlimHost/Service/ServiceCommands.h"
#include "PlimHost/Settings/CommandLeave.h"
#include "PlimHost/Settings/Guards.h"
#include "PlimHost/Shell/ShellFile.h"
#include "PlimHost/Vault/VaultImport.h"
#include "PlimHost/VaultInput/VaultInputCommand.h"
#include "PlimLink/KeyFingerprint.h"
#include "System/LoginAgent/LoginAgent.h"
#include "System/Processes/Programs.h"
#include "plim-host/OwnWindows/OwnerProgram.h"
#include "plim-host/Start/OwnHome.h"
#include "plim-host/Start/PairCommand.h"
#include "plim-host/Start/Setup.h"

namespace plim_host {
namespace {

using PlimCore::LaunchSetting;
using PlimCore::LaunchSwitch;

uint16_t portOf(const LaunchFile::Settings& settings, LaunchSetting setting) {
  const std::string& text = settings.at(setting).text;
  const std::optional<uint16_t> port = PlimCore::portOf(text);
  if (!port) {
    fail(fmt::format("--{} takes a number up to 65535, and \"{}\" is none. plim-host --help lists all flags.",
                     flagOf(setting), text));
  }
  return *port;
}

/// What `--agent-apps` names, each with its id; none for a name that fits no application.
std::map<std::string, std::optional<std::string>> appsNamed(std::string_view text) {
  std::map<std::string, std::optional<std::string>> apps;
  const std::string cleaned = PlimCore::cleaned(text);
  const Desktop::Catalogue::All installed = Desktop::Catalogue().all();
  for (std::string_view each : Base::split(cleaned, ',')) {
    const bool isBrowser = each == PlimCore::PlimBrowser::bundleID;
    apps.emplace(each, isBrowser ? std::string(each) : Desktop::called(installed, each));
  }
  return apps;
}

/// An empty list is every application when it was saved, and none when it was asked for by the flag.
std::optional<std::set<std::string>> appsOf(const PlimCore::ResolvedSetting& setting) {
  if (PlimCore::cleaned(setting.text).empty() && !setting.byFlag) return std::nullopt;
  std::set<std::string> apps;
  for (const auto& [name, id] : appsNamed(setting.text)) apps.insert(id.value_or(name));
  return apps;
}

constexpr std::string_view flags = R"(Runs the host. Each flag counts for this run alone, over what is saved:

  --port N             where phones and tablets come in; 0: any free port
  --mcp-port N         where agents on this machine come in; 0: nowhere
  --mcp-remote-port N  where agents from elsewhere come in, through a tunnel of yours; 0: nowhere
  --mcp-relay          lets agents from elsewhere in through a relay
  --agent-apps NAMES   agents work in these applications alone, split by commas; they still see the others
  --rendezvous, --path-layer, --map-port, --relay-only
                       how phones away from home find this machine
  --no-menu-bar        without plim's panel
  --identity FILE, --password PW
                       the key by which phones know this machine
)";

int help(const Arguments&) {
  fmt::print("usage: plim-host [FLAG...]\n{}\nOr does one thing and ends. WORD --help tells what follows a word:\n\n",
             flags);
  for (const SubCommand& each : subCommands()) {
    if (!each.does.empty()) fmt::print("  {:<14} {}\n", each.word, each.does);
  }
  return 0;
}

/// The first word that is neither a flag of the host nor the value of one, or the name of an application that is not
/// there. Whoever misspelt one counts on what it would do, as on keeping agents to some applications.
std::optional<std::string> strangeIn(std::span<const std::string> words) {
  const auto takesValue = [](std::string_view word) {
    return word == "--identity" || word == "--password" ||
           std::ranges::any_of(textsOf(LaunchSetting()), [&](const auto& each) {
             return word.starts_with("--") && word.substr(2) == flagOf(each.first);
           });
  };
  for (size_t at = 0; at < words.size(); at++) {
    const std::string& word = words[at];
    if (takesValue(word)) {
      at++;
      if (word.substr(2) != flagOf(LaunchSetting::agentApps) || at == words.size()) continue;
      for (const auto& [name, id] : appsNamed(words[at])) {
        if (!id && !name.empty()) return name;
      }
    } else if (std::ranges::none_of(textsOf(LaunchSwitch()),
                                    [&](const auto& each) { return word == flagOf(each.first); })) {
      return word;
    }
  }
  return std::nullopt;
}

/// Without a value that is written behind "=": it may be a password.
std::string whyStrange(std::string_view word) {
  const size_t value = word.find('=');
  return value == std::string_view::npos
             ? fmt::format("plim-host knows no \"{}\". plim-host --help lists what it does.", word)
             : fmt::format("plim-host takes values behind a blank: {} VALUE", word.substr(0, value));
}

int refuseWord(std::string_view word) {
  fmt::print(stderr, "{}\n", whyStrange(word));
  return 2;
}

/// The flags that a sub-command hands on to the host.
std::span<const std::string> hostFlagsIn(const SubCommand& command, std::span<const std::string> arguments) {
  if (command.word == "pair") return arguments;
  const bool installs = command.word == "service" && !arguments.empty() && arguments[0] == "install";
  return installs ? arguments.subspan(1) : std::span<const std::string>();
}

/// Answers for the sub-command when it is asked for its use, or given words too many or a flag that it does not know:
/// that would be taken for a name.
std::optional<int> answerForUse(const SubCommand& command, std::span<const std::string> arguments) {
  const bool isAsked = std::ranges::find(arguments, "--help") != arguments.end();
  if (!command.takes) return isAsked ? std::optional(help({})) : std::nullopt;
  const std::string use =
      fmt::format("usage: plim-host {}{}{}\n", command.word, command.takes->empty() ? "" : " ", *command.takes);
  if (isAsked) {
    fmt::print("{}", use);
    if (!command.does.empty()) fmt::print("{}\n", command.does);
    return 0;
  }
  if (const auto strange = strangeIn(hostFlagsIn(command, arguments))) return refuseWord(*strange);
  const bool takesAny = command.takes->find("[host flags]") != std::string_view::npos;
  const bool isKnown = takesAny || std::ranges::all_of(arguments, [&](const std::string& each) {
                         return !each.starts_with('-') || command.takes->find(each) != std::string_view::npos;
                       });
  if (isKnown && arguments.size() <= command.most.value_or(arguments.size())) return std::nullopt;
  fmt::print(stderr, "{}", use);
  return 2;
}

}  // namespace

std::span<const SubCommand> subCommands() {
  static constexpr std::array commands = {
      SubCommand{"--help", help},
      SubCommand{"agent-keys", AgentKeyFile::command, true, "[revoke <id|all>]",
                 "lists the keys by which agents use your vault, or takes one back", 2},
      SubCommand{"browser", BrowserFile::command, true, "[<rule> <value>]",
                 "shows the rules for the agents' browser, or changes one", 2},
      SubCommand{"devices", DeviceCommands::list, false, "", "lists the paired phones and tablets", 0},
      SubCommand{"forget", DeviceCommands::forget, true, "<name or the first digits of its key> [--all | --keep]",
                 "cuts off a phone or tablet; --all takes back what it let in too, --keep does not", 2},
      SubCommand{"handoff-keys", HandoffKeyFile::command, true, "[revoke <id|all>]",
                 "lists the programs that may ask to have secrets moved, or cuts one off", 2},
      SubCommand{"handoff-operations", HandoffOperationFile::command, false, "initialize"},
      SubCommand{"identity", HostKey::command, false, "FILE [PASSWORD]",
                 "makes the key by which phones know a machine, as a file for --identity", 2},
      SubCommand{"keeper", System::LoginAgent::keep},
      SubCommand{OwnerProgram::word, OwnerProgram::command},
      SubCommand{"launcher", Launcher::command},
      SubCommand{"open", openApplication},
      SubCommand{"pair", pairDevice, true, "[host flags]", "shows the code that connects a phone or tablet"},
      SubCommand{"relay", RelayUsage::command, false, "", "tells how much went through the relay, by month", 0},
      SubCommand{"service", ServiceCommands::command, true,
                 "[install [host flags] | restart [--now] | reload | uninstall]",
                 "tells whether plim starts at login, and changes it"},
      SubCommand{
          "shell", ShellFile::command, true, "[local|remote off|list|ask|all]",
          "which commands agents here (local) or from elsewhere (remote) run. off: none; list: those on your\n"
          "                 list, and what builds and tests; ask: your list, and others after asking you; all: any",
          2},
      SubCommand{"tokens", GrantFile::command, true, "[revoke <id|all>]",
                 "lists the sign-ins of agents from elsewhere, or ends one", 2},
      SubCommand{
          "vault", VaultImport::command, true, "open | import FILE [--without-notes]",
          "opens it where the desktop's keyring lost its key, or takes in what another password manager exported", 3},
      SubCommand{"vault-input", VaultInputCommand::command, true,
                 "[keychain <absolute-new-path> | initialize <absolute-existing-keychain-path> | grants | grant "
                 "<key-id> <name> --agents all [--shelf <name>]... | revoke <key-id> <name> | remove-copies]",
                 "a vault apart for secrets that agents from elsewhere ask you for"},
  };
  return commands;
}

/// Whether agents may do more afterwards, or somebody more may come in. What asks for the owner itself is meant only
/// where it writes what the host guards.
static bool loosens(const Arguments& arguments) {
  const std::string& word = arguments[0];
  if (word == "pair") return true;
  if (arguments.size() < 2) return false;  // it only shows something
  // It puts settings back to what they were, and most files do not tell that from a new choice.
  if (word == "forget") return std::ranges::find(arguments, "--keep") == arguments.end();
  // In an agent's command the new host would end with the old one, so nobody is asked there. "load" is a part of the
  // others, for which the person was asked.
  if (word == "service") return arguments[1] != "load" && !System::isInAgentShell(getpid());
  if (word == "vault-input") {
    return arguments[1] != "grants" && arguments[1] != "remove-copies" && !System::isInAgentShell(getpid());
  }
  constexpr size_t value = 2;  // behind the name of what is set
  return (word == "shell" || word == "browser") && (arguments.size() <= value || arguments[value] != "off");
}

/// As the person typed it, but for a password.
static std::string textOf(const Arguments& arguments) {
  std::string text = "plim-host";
  for (size_t i = 0; i < arguments.size(); i++) {
    text += " " + (i > 0 && arguments[i - 1] == "--password" ? "…" : arguments[i]);
  }
  return text;
}

std::optional<int> runSubCommand(const Arguments& arguments) {
  const auto commands = subCommands();
  const auto command = arguments.empty()
                           ? commands.end()
                           : std::ranges::find(commands, std::string_view(arguments[0]), &SubCommand::word);
  if (command == commands.end()) {
    const std::optional<std::string> strange = strangeIn(arguments);
    if (!strange) return std::nullopt;
    if (*strange == "--help") return help({});
    if (!ServiceCommands::isThisProcess()) return refuseWord(*strange);
    // An installed plim comes up all the same: its person may be away, with only a phone.
    logLine(whyStrange(*strange));
    return std::nullopt;
  }
  if (const auto answered = answerForUse(*command, std::span(arguments).subspan(1))) return answered;
  if (command->takes) requireOwnHome();
  CommandLeave::Leave leave;
  if (command->isPersons) {
    constexpr int notAllowed = 77;
    leave = CommandLeave::take(textOf(arguments), loosens(arguments));
    if (leave.refusal) {
      fmt::print(stderr, "{}\n", *leave.refusal);
      return notAllowed;
    }
    if (leave.restarts) {
      const bool isAll = arguments[0] == "service" && arguments.size() > 1 && arguments[1] == "restart";
      fmt::print(stderr, "plim starts anew, as its program was replaced.{}\n",
                 isAll ? "" : " Nothing else was done; run this once more.");
      return isAll ? 0 : notAllowed;
    }
  }
  int status = 0;
  const auto run = [&] { status = command->run({arguments.begin() + 1, arguments.end()}); };
  leave.by ? Guards::noting(leave.by, run) : run();
  return status;
}

std::string optionText(const Arguments& arguments, std::string_view name, std::string_view fallback) {
  auto flag = std::ranges::find(arguments, "--" + std::string(name));
  bool given = flag != arguments.end() && std::next(flag) != arguments.end();
  return given ? *std::next(flag) : std::string(fallback);
}

Launch launchOf(const Arguments& arguments) {
  const PlimCore::Policy& policy = PlimCore::Policy::standard();
  Launch launch;
  launch.arguments = arguments;
  launch.settings = LaunchFile::resolveSettings(arguments);
  launch.port = portOf(launch.settings, LaunchSetting::port);
  launch.mcpPort = portOf(launch.settings, LaunchSetting::mcpPort);
  launch.mcpRemotePort = portOf(launch.settings, LaunchSetting::mcpRemotePort);
  launch.agentApps = appsOf(launch.settings.at(LaunchSetting::agentApps));
  if (std::optional<std::string> problem = LaunchFile::problem()) {
    // The person may have kept agents to some applications there.
    if (!launch.agentApps) launch.agentApps.emplace();
    launch.agentAppsNote = "; launch.json cannot be read, so only those that --agent-apps names count: " + *problem;
  }
  launch.identityFile = optionText(arguments, "identity", "plim-spike.p12");
  launch.identityPassword = optionText(arguments, "password", policy.identityPassword);
  return launch;
}

System::KeyAndCertificates identityOf(const Launch& launch) {
  std::string problem = "there is no such file";
  try {
    if (const std::optional<std::string> bytes = Base::readFile(launch.identityFile)) {
      System::KeyAndCertificates identity = System::openPKCS12(*bytes, launch.identityPassword);
      if (PlimLink::KeyFingerprint::ofCertificate(identity.certificates.at(0))) return identity;
      problem = "its key cannot be read";
    }
  } catch (const std::exception& error) {
    problem = error.what();
  }
  if (problem.ends_with('.')) problem.pop_back();
  fail(launch.identityFile + ": " + problem + ". Make one with scripts/spike-cert.sh");
}

void setSwitches(Launch& launch, const Arguments& arguments) {
  launch.switches = LaunchFile::resolveSwitches(arguments);
  if (launch.mcpRemotePort == 0 && launch.on(LaunchSwitch::mcpRelay)) {
    launch.mcpRemotePort = static_cast<uint16_t>(PlimCore::Policy::standard().mcpRelayDoorPort);
  }
}

}  // namespace plim_host
