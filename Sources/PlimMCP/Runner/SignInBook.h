#pragma once

#include <map>
#include <memory>
#include <string>

#include "Base/Threads/Monitor.h"
#include "PlimFill/SignIn/SignInWatch.h"

namespace PlimMCP {

/// The sign-ins whose end is not known yet, one for each application or tab, as agents name them. Any thread may use
/// it.
class SignInBook {
 public:
  using Watch = std::shared_ptr<const PlimFill::SignInWatch>;

  /// In place of an earlier one there.
  void begin(const std::string& app, PlimFill::SignInWatch watch) {
    Base::Monitor::Hold hold(monitor_);
    tried_[app] = {watch.place, watch.started};
    going_[app] = std::make_shared<const PlimFill::SignInWatch>(std::move(watch));
    refused_.erase(app);
  }
  /// An agent tried to put a login in there, whatever came of it.
  void tried(const std::string& app, const std::string& place, double at) {
    Base::Monitor::Hold hold(monitor_);
    tried_[app] = {place, at};
  }
  /// Whether one did so at that time or later.
  bool wasTried(const std::string& app, const std::string& place, double since) const {
    Base::Monitor::Hold hold(monitor_);
    auto found = tried_.find(app);
    return found != tried_.end() && found->second.place == place && found->second.at >= since;
  }
  /// Its password was refused, and the vault says so.
  void refused(const std::string& app, const Watch& watch) {
    Base::Monitor::Hold hold(monitor_);
    refused_[app] = watch;
  }
  /// The last one there that was refused, if it began at that time or later; missing when another began since.
  Watch lastRefused(const std::string& app, double since) {
    Base::Monitor::Hold hold(monitor_);
    auto found = refused_.find(app);
    return found != refused_.end() && found->second->started >= since ? found->second : nullptr;
  }
  /// Missing when there is none that began at that time or later.
  Watch going(const std::string& app, double since) {
    Base::Monitor::Hold hold(monitor_);
    auto found = going_.find(app);
    if (found == going_.end()) return nullptr;
    if (found->second->started >= since) return found->second;
    going_.erase(found);
    return nullptr;
  }
  /// Puts another one, or none, in its place. False when it is not there any more: another call settled it.
  bool replace(const std::string& app, const Watch& watch, Watch next = nullptr) {
    Base::Monitor::Hold hold(monitor_);
    auto found = going_.find(app);
    if (found == going_.end() || found->second != watch) return false;
    if (next) {
      found->second = std::move(next);
    } else {
      going_.erase(found);
    }
    return true;
  }

 private:
  struct Try {
    std::string place;
    double at = 0;
  };

  mutable Base::Monitor monitor_;
  std::map<std::string, Try> tried_ GUARDED_BY(monitor_);  // the last in each
  std::map<std::string, Watch> going_ GUARDED_BY(monitor_);
  std::map<std::string, Watch> refused_ GUARDED_BY(monitor_);
};

}  // namespace PlimMCP
