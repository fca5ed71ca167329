#include "PlimCore/Launch/LaunchSettings.h"

#include <algorithm>

#include "Base/Text/Text.h"

namespace PlimCore {

using PlimWords::phrase;

std::string_view flagOf(LaunchSwitch which) {
  switch (which) {
    case LaunchSwitch::mapPort:
      return "--map-port";
    case LaunchSwitch::rendezvous:
      return "--rendezvous";
    case LaunchSwitch::pathLayer:
      return "--path-layer";
    case LaunchSwitch::relayOnly:
      return "--relay-only";
    case LaunchSwitch::menuBar:
      return "--no-menu-bar";
    case LaunchSwitch::mcpRelay:
      return "--mcp-relay";
  }
  return {};
}

bool standardOf(LaunchSwitch which) { return which == LaunchSwitch::menuBar; }

ResolvedSwitch resolve(LaunchSwitch which, const std::vector<std::string>& arguments,
                       const std::map<std::string, bool>& saved) {
  // A flag always turns its switch away from the default.
  if (std::ranges::find(arguments, flagOf(which)) != arguments.end()) return {!standardOf(which), true};
  auto kept = saved.find(std::string(Base::textOf(which)));
  return {kept == saved.end() ? standardOf(which) : kept->second, false};
}

std::string_view flagOf(LaunchSetting which) {
  switch (which) {
    case LaunchSetting::port:
      return "port";
    case LaunchSetting::mcpPort:
      return "mcp-port";
    case LaunchSetting::mcpRemotePort:
      return "mcp-remote-port";
    case LaunchSetting::agentApps:
      return "agent-apps";
  }
  return {};
}

std::string_view standardOf(LaunchSetting which) {
  switch (which) {
    case LaunchSetting::port:
      return "4433";
    case LaunchSetting::mcpPort:
      return "4434";
    case LaunchSetting::mcpRemotePort:
      return "0";
    case LaunchSetting::agentApps:
      return "";
  }
  return {};
}

ResolvedSetting resolve(LaunchSetting which, const std::vector<std::string>& arguments,
                        const std::map<std::string, std::string>& saved) {
  auto flag = std::ranges::find(arguments, "--" + std::string(flagOf(which)));
  if (flag != arguments.end()) return {flag + 1 == arguments.end() ? "" : *(flag + 1), true};
  auto kept = saved.find(std::string(Base::textOf(which)));
  return {kept == saved.end() ? std::string(standardOf(which)) : kept->second, false};
}

std::string cleaned(std::string_view text) {
  text = Base::trimmed(text);
  if (text.find(',') == std::string_view::npos) return std::string(text);
  std::vector<std::string_view> entries = Base::split(text, ',');
  for (std::string_view& each : entries) each = Base::trimmedBlanks(each);
  std::erase(entries, "");
  return Base::joined(entries, ",");
}

std::optional<uint16_t> portOf(std::string_view text) {
  const int64_t port = Base::wholeNumber(cleaned(text)).value_or(-1);
  return port >= 0 && port <= 65535 ? std::optional(static_cast<uint16_t>(port)) : std::nullopt;
}

std::optional<std::string> problem(LaunchSetting which, std::string_view text, PlimWords::Lang lang) {
  switch (which) {
    case LaunchSetting::port:
      if (portOf(text).value_or(0) != 0) return std::nullopt;
      return say(phrase("포트는 1부터 65535까지의 숫자예요"), lang);
    case LaunchSetting::mcpPort:
    case LaunchSetting::mcpRemotePort:
      if (portOf(text)) return std::nullopt;
      return say(phrase("포트는 0(꺼짐)부터 65535까지의 숫자예요"), lang);
    case LaunchSetting::agentApps:
      if (cleaned(text).find(' ') == std::string::npos) return std::nullopt;
      return say(
          phrase("앱은 번들 id를 쉼표로 나눠 적어요 (com.apple.Safari, com.google.Chrome). 비우면 모든 앱이에요"),
          lang);
  }
  return std::nullopt;
}

std::optional<PortClash> portClash(uint16_t port, uint16_t mcpPort, uint16_t mcpRemotePort, const CorePolicy& policy) {
  if (port == policy.quicLoopbackPort) {
    return PortClash{{LaunchSetting::port}, phrase("QUIC 포트 %@는 경로 계층이 안쪽에서 쓰는 포트예요", port)};
  }
  if (mcpPort == 0) return std::nullopt;
  if (mcpRemotePort == mcpPort) {
    return PortClash{{LaunchSetting::mcpPort, LaunchSetting::mcpRemotePort},
                     phrase("MCP 문과 원격 문이 같은 포트 %@을 써요", mcpPort)};
  }
  if (mcpPort == policy.mcpRelayDoorPort) {
    return PortClash{{LaunchSetting::mcpPort},
                     phrase("MCP 문 포트 %@은 %@ 문이 쓰는 포트예요", mcpPort, policy.serviceDomain)};
  }
  return std::nullopt;
}

}  // namespace PlimCore
