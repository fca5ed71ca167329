#pragma once

#include <atomic>
#include <cstdint>
#include <deque>
#include <functional>
#include <limits>
#include <optional>
#include <string>

#include "Base/Threads/Monitor.h"

namespace PlimCore {
struct LinkPolicy;
}

namespace PlimLink {

/// The host's line to the relay, on which it hears of agents elsewhere who want to come in. Each gets a connection of
/// its own that leads to a port of this machine; what goes over it is encrypted, and for others than the relay.
class RelayClient {
 public:
  struct Services {
    const PlimCore::LinkPolicy& policy;
    std::string key;                                            ///< the host's public key
    std::function<std::string(const std::string& bytes)> sign;  ///< with the key's private half; may throw
    std::function<uint16_t()> port;                             ///< where agents are led now
    std::function<void(const std::string&)> log;
    /// The line is up, or is not for that reason.
    std::function<void(const std::optional<std::string>& why)> state;
  };

  explicit RelayClient(Services services) : services_(std::move(services)) {}

  /// Keeps the line up until the running task is stopped. Agents who came in stay until this object ends.
  void run();

 private:
  class Line;
  void lead(const std::string& ticket);
  std::optional<std::string> nextWaiting();
  void join(const std::string& ticket) const;
  void keepEnd(const Base::Answer<bool>& doorEnded) const;

  const Services services_;
  std::atomic<double> lost_ = -std::numeric_limits<double>::infinity();  ///< when the line ended last
  Base::Monitor monitor_;
  size_t led_ GUARDED_BY(monitor_) = 0;                   ///< agents who are in
  std::deque<std::string> waiting_ GUARDED_BY(monitor_);  ///< tickets, until one of them has gone
  Base::Tasks agents_{"relayed agent"};
};

}  // namespace PlimLink
