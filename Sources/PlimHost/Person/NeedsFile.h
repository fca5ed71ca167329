#pragma once

#include "PlimCore/Person/PlimNeeds.h"
#include "PlimHost/Person/ListFile.h"

namespace Base {
class Clock;
class WallClock;
}  // namespace Base

namespace plim_host {

/// What the file holds. Times that an early version took from the machine's start are moved to the calendar, in the
/// file too.
std::vector<PlimCore::PlimNeed> loadNeeds(const ListFile<PlimCore::PlimNeed>& file, const Base::Clock& clock,
                                          const Base::WallClock& wall,
                                          const std::function<void(const std::string&)>& log);

}  // namespace plim_host
