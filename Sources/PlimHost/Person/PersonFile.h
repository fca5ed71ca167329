#pragma once

#include <functional>
#include <memory>
#include <string>
#include <utility>

#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Log/StandingTrouble.h"

namespace plim_host {

/// A setting file: what the person chose. Each call reads it anew.
template <class T>
class PersonFile : public Base::JSONFile<T> {
 public:
  struct Terms {
    std::string name;
    T whenMissing = {};
    T whenUnreadable = {};
    std::string then;  ///< what that comes to, for the log
    /// The log's line about another choice. Without one it has none.
    std::function<std::string(const T& before, const T& now)> told = {};
  };
  explicit PersonFile(Terms terms)
      : Base::JSONFile<T>(PlimCore::PlimFolder::path() / terms.name), terms_(std::move(terms)) {}

  /// The present choice. The log tells when the file cannot be read.
  T load() const {
    T now = terms_.whenUnreadable;
    try {
      now = this->read().value_or(terms_.whenMissing);
    } catch (const std::exception& error) {
      logStanding(terms_.name + ": " + error.what() + "; " + terms_.then);
    }
    if (!terms_.told) return now;
    if (const std::optional<T> before = seen_->changed(now)) logLine(terms_.told(*before, now));
    return now;
  }

  /// Changes what the file holds. Throws when it cannot be read or written; then it stays as it is.
  void change(const std::function<void(T&)>& change) const { Base::JSONFile<T>::change(terms_.whenMissing, change); }

 private:
  const Terms terms_;
  const std::shared_ptr<Base::LastSeen<T>> seen_ = std::make_shared<Base::LastSeen<T>>();
};

}  // namespace plim_host
