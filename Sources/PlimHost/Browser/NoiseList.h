#pragma once

#include <functional>
#include <memory>
#include <string>

#include "Base/Files/Files.h"
#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "PlimCore/Browser/HidingRules.h"
#include "System/HTTPS/Client.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// The public list of what the agent browser hides in pages. A copy lies in easylist.txt; it is fetched anew when it is
/// missing or old, once in a run of the host.
class NoiseList {
 public:
  /// References outlive the list.
  struct Services {
    const PlimCore::Policy& policy;
    const System::HTTPS::Caller& web;
    const Base::WallClock& wall;
    std::function<void(const std::string&)> log;
  };

  /// Reads the copy on the disk and does not wait for a new one. `folder` is plim's own.
  NoiseList(const Base::Path& folder, Services services);

  /// The newest rules; missing until there is a list.
  std::shared_ptr<const PlimCore::HidingRules> rules() const;

 private:
  bool isOld() const;
  void use(const std::string& text, const std::string& source);
  void fetch();

  const Services services_;
  const Base::Path file_;
  mutable Base::Monitor monitor_;
  std::shared_ptr<const PlimCore::HidingRules> rules_ GUARDED_BY(monitor_);
  Base::Task fetching_;  // ends first
};

}  // namespace plim_host
