#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"

namespace PlimCore {

struct Policy;

/// Where outside services are, as the file services.json tells it (docs/services.md). What it does not name stays as in
/// the settings.
struct Services {
  std::optional<std::string> service, relay, breaches, twoFactor, noise, updates, monitor, traces, certificates, stun,
      welcome;
  std::optional<std::string> authorities;  ///< a PEM file in place of the system's certificate authorities
  std::vector<std::string> redirects;      ///< more addresses to which a sign-in may lead the agent's browser back

  /// The settings with these addresses. A service whose address cannot be used is not set up, never another's; `log` is
  /// told.
  Policy over(const Policy& settings, const std::function<void(const std::string&)>& log) const;
  /// With none of them set up, as while the file cannot be read.
  static Policy none(const Policy& settings);

  bool operator==(const Services&) const = default;
};
BASE_JSON(Services);

}  // namespace PlimCore
