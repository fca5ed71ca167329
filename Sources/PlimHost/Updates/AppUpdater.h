#pragma once

#include <stdexcept>
#include <string>

#include "PlimCore/Upkeep/MacUpdate.h"
#include "PlimHost/Updates/AppBundle.h"
#include "PlimHost/Updates/AppSignature.h"
#include "System/HTTPS/Client.h"

namespace plim_host {

/// Fetches releases and puts them in place. It decides nothing and keeps nothing; all of it takes time and throws
/// Failed.
class AppUpdater {
 public:
  struct Failed : std::runtime_error {
    using std::runtime_error::runtime_error;
  };

  /// `key` is the public half of the key of the releases.
  explicit AppUpdater(const System::HTTPS::Caller& web, std::string key = AppSignature::releaseKey())
      : web_(web), key_(std::move(key)) {}

  /// What the feed tells of the newest release.
  PlimCore::MacUpdate::Release latest(const std::string& url, double timeout) const;
  /// Downloads the release into the folder, whose content goes, and checks it; gives the application there.
  AppBundle prepare(const PlimCore::MacUpdate::Release& release, const Base::Path& folder, double limit) const;
  /// Whether it is a release of plim.
  void verify(const AppBundle& application) const;
  /// Puts it in the place of an older one, which stays whole when that fails.
  void install(const AppBundle& application, const AppBundle& target) const;

 private:
  const System::HTTPS::Caller& web_;
  const std::string key_;
};

}  // namespace plim_host
