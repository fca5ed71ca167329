#pragma once

#include <functional>
#include <string>

#include "PlimCore/Shared/BearerKey.h"
#include "System/HTTPS/Client.h"

namespace plim_host {

/// How the host reports about itself to services of the person's. Each takes a key that the vault keeps. Any thread may
/// use it.
struct ReportLine {
  const System::HTTPS::Caller& web;
  std::function<PlimCore::BearerKey(const std::string& item)> key;  ///< throws while the vault does not give it
  std::function<void(const std::string&)> log;

  struct Report {
    std::string url;
    std::string body = {};  ///< JSON; none when empty
    double seconds = 20;
  };
  /// Waits for the answer. Throws System::HTTPS::Error when none came, and for an address that `check` refuses.
  System::HTTPS::Response post(const Report& report, const PlimCore::BearerKey& key) const;
  /// Throws System::HTTPS::Error for an address that nobody serves, or over which the key would be read by others.
  static void check(const std::string& url);
};

}  // namespace plim_host
