#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "PlimFill/SignIn/SignInWatch.h"

namespace PlimMCP {

/// The sign-ins whose end is not known yet, one for each application or tab, as agents name them. Any thread may use
/// it.
class SignInBook {
 public:
  using Watch = std::shared_ptr<const PlimFill::SignInWatch>;

  /// In place of an earlier one there.
  void begin(const std::string& app, PlimFill::SignInWatch watch) {
    std::lock_guard hold(lock_);
    going_[app] = std::make_shared<const PlimFill::SignInWatch>(std::move(watch));
  }
  /// Missing when there is none that began at that time or later.
  Watch going(const std::string& app, double since) {
    std::lock_guard hold(lock_);
    auto found = going_.find(app);
    if (found == going_.end()) return nullptr;
    if (found->second->started >= since) return found->second;
    going_.erase(found);
    return nullptr;
  }
  /// Puts another one, or none, in its place. False when it is not there any more: another call settled it.
  bool replace(const std::string& app, const Watch& watch, Watch next = nullptr) {
    std::lock_guard hold(lock_);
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
  std::mutex lock_;
  std::map<std::string, Watch> going_;  // guarded by lock_
};

}  // namespace PlimMCP
