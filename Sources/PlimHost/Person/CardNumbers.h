#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "Base/Files/Files.h"
#include "PlimCore/Person/PersonCardID.h"

namespace plim_host {

/// The numbers that cards of one kind can have.
struct CardNumbers {
  int64_t first;
  int64_t end;
  int64_t ofOneRun;  ///< more than a run ever needs

  static const CardNumbers confirms, signIns;
};
inline constexpr CardNumbers CardNumbers::confirms = {PlimCore::PersonCardID::confirmBase,
                                                      -PlimCore::PersonCardID::unlockWire, 100'000};
inline constexpr CardNumbers CardNumbers::signIns = {1, PlimCore::PersonCardID::confirmBase, 1'000};

/// The number at which this run's cards begin, so that no answer to a card of an earlier run meets a card of this one.
/// The file keeps where the next run begins.
int64_t firstCardNumber(const Base::Path& file, const CardNumbers& numbers,
                        const std::function<void(const std::string&)>& log);

}  // namespace plim_host
