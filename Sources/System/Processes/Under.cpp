#include "System/Processes/Under.h"

#include <unistd.h>

#include <algorithm>
#include <vector>

#include "System/Processes/Programs.h"

namespace System {

bool isUnder(const std::set<int64_t>& those, pid_t process) {
  if (process == getpid()) return false;
  const std::vector<pid_t> above = ancestorsOf(process);
  return std::any_of(above.begin(), std::ranges::find(above, getpid()),
                     [&](pid_t each) { return those.contains(each); });
}

}  // namespace System
