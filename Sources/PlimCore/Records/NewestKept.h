#pragma once

#include <algorithm>
#include <vector>

namespace PlimCore {

/// The newest `most` of those from the last `days`, oldest first. Each has its moment `at`, in seconds since 1970.
template <class Call>
std::vector<Call> newestKept(std::vector<Call> calls, double now, double days, size_t most) {
  std::erase_if(calls, [&](const Call& call) { return call.at < now - days * 86400; });
  std::ranges::stable_sort(calls, {}, &Call::at);
  if (calls.size() > most) calls.erase(calls.begin(), calls.end() - static_cast<ptrdiff_t>(most));
  return calls;
}

}  // namespace PlimCore
