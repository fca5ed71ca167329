#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "Base/Files/Files.h"

namespace plim_host {

/// The number at which this run's cards begin, so that no answer to a card of an earlier run meets a card of this one.
/// The file keeps where the next run begins.
int64_t firstCardNumber(const Base::Path& file, const std::function<void(const std::string&)>& log);

}  // namespace plim_host
