#pragma once

#include <optional>

#include "Base/JSON/Record.h"

namespace plim_host {

/// The card by which a phone unlocks this machine's screen.
struct UnlockState {
  enum class Result { unlocked, noSetting, noItem, notTyped, overheard, refused };

  bool up = false;    ///< the screen is locked, and devices have the card
  bool busy = false;  ///< a try is under way
  std::optional<Result> result = {};
};
constexpr auto textsOf(UnlockState::Result) {
  using enum UnlockState::Result;
  return Base::texts<UnlockState::Result>({{unlocked, "unlocked"},
                                           {noSetting, "noSetting"},
                                           {noItem, "noItem"},
                                           {notTyped, "notTyped"},
                                           {overheard, "overheard"},
                                           {refused, "refused"}});
}

}  // namespace plim_host
