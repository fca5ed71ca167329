#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace PlimCore {

/// Decides when the agents' own display is there: when the person wants it, or by itself where no monitor is attached.
/// After a failure it is not tried again until the person asks.
class PlimScreenRule {
 public:
  enum class Effect { none, make, remove };

  PlimScreenRule(bool asked, bool automatic) : asked_(asked), automatic_(automatic) {}

  bool asked() const { return asked_; }
  bool automatic() const { return automatic_; }
  bool wanted() const { return asked_ || (automatic_ && monitors_ == 0); }
  const std::optional<std::string>& failure() const { return failed_; }

  Effect ask(bool on);
  Effect setAutomatic(bool on);
  /// So many monitors are attached.
  Effect counted(int64_t monitors);
  void makeFailed(const std::string& why);
  /// The display is gone without having been removed.
  Effect ended();

 private:
  Effect settle();
  Effect make();

  bool asked_;
  bool automatic_;
  std::optional<int64_t> monitors_;  // missing until they were counted
  bool made_ = false;                // or being made
  std::optional<std::string> failed_;
};

}  // namespace PlimCore
