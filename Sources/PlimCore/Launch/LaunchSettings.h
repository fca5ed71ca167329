#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimCore/Settings/CorePolicy.h"
#include "PlimWords/Phrase.h"

/// What the host is started with: a flag on its command line wins over the saved choice, that over the default.
namespace PlimCore {

// Switches.

enum class LaunchSwitch { mapPort, rendezvous, pathLayer, relayOnly, menuBar, mcpRelay };
constexpr auto textsOf(LaunchSwitch) {
  return Base::texts<LaunchSwitch>({{LaunchSwitch::mapPort, "mapPort"},
                                    {LaunchSwitch::rendezvous, "rendezvous"},
                                    {LaunchSwitch::pathLayer, "pathLayer"},
                                    {LaunchSwitch::relayOnly, "relayOnly"},
                                    {LaunchSwitch::menuBar, "menuBar"},
                                    {LaunchSwitch::mcpRelay, "mcpRelay"}});
}

struct ResolvedSwitch {
  bool on = false;
  bool byFlag = false;  ///< the command line decided
  bool operator==(const ResolvedSwitch&) const = default;
};

std::string_view flagOf(LaunchSwitch which);  ///< with its dashes
bool standardOf(LaunchSwitch which);
ResolvedSwitch resolve(LaunchSwitch which, const std::vector<std::string>& arguments,
                       const std::map<std::string, bool>& saved);

// Settings with a text.

enum class LaunchSetting {
  port,           ///< of the listener for devices
  mcpPort,        ///< of the agents' door on this machine; 0 is off
  mcpRemotePort,  ///< of the remote door; 0 is off
  agentApps,      ///< bundle ids with commas between, the applications agents may act in; empty is every one
};
constexpr auto textsOf(LaunchSetting) {
  return Base::texts<LaunchSetting>({{LaunchSetting::port, "port"},
                                     {LaunchSetting::mcpPort, "mcpPort"},
                                     {LaunchSetting::mcpRemotePort, "mcpRemotePort"},
                                     {LaunchSetting::agentApps, "agentApps"}});
}

struct ResolvedSetting {
  std::string text;  ///< not cleaned yet
  bool byFlag = false;
  bool operator==(const ResolvedSetting&) const = default;
};

std::string_view flagOf(LaunchSetting which);  ///< without its dashes
std::string_view standardOf(LaunchSetting which);
/// A flag's value is the argument behind it, whatever that is; none there is the empty text.
ResolvedSetting resolve(LaunchSetting which, const std::vector<std::string>& arguments,
                        const std::map<std::string, std::string>& saved);

/// Without white space around the text and around the entries of a list, and without empty entries.
std::string cleaned(std::string_view text);
/// The port that a setting's text names; missing when it names none.
std::optional<uint16_t> portOf(std::string_view text);
/// What is wrong with a setting's text, for the person; missing when it can be used.
std::optional<std::string> problem(LaunchSetting which, std::string_view text, PlimWords::Lang lang);

struct PortClash {
  std::vector<LaunchSetting> settings;
  PlimWords::Phrase why;
  bool operator==(const PortClash&) const = default;
};
std::optional<PortClash> portClash(uint16_t port, uint16_t mcpPort, uint16_t mcpRemotePort, const CorePolicy& policy);

}  // namespace PlimCore
