#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "Base/Files/JSONFile.h"
#include "Base/Threads/Mailbox.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// Counts what goes through the relay, which may be billed, in the file relay.json.
class RelayUsage {
 public:
  struct Month {
    int64_t fromCloudflare = 0;
    int64_t toCloudflare = 0;
    bool operator==(const Month&) const = default;
  };
  using Months = std::map<std::string, Month>;  ///< by "2026-03"

  /// References outlive it.
  RelayUsage(const PlimCore::Policy& policy, std::function<void(const std::string&)> log)
      : policy_(policy), log_(std::move(log)) {}

  /// So many bytes went through since the last call. Returns at once.
  void used(int64_t fromServer, int64_t toServer);

  /// The sub-command `relay`: prints the months.
  static int command(const std::vector<std::string>& arguments);

  static std::string monthOf(Base::Date date);
  static std::string size(int64_t bytes);

 private:
  Month add(int64_t fromServer, int64_t toServer, Base::Date date) const;

  const PlimCore::Policy& policy_;
  const std::function<void(const std::string&)> log_;
  Base::Worker worker_{"relay usage"};
};
BASE_JSON(RelayUsage::Month);

}  // namespace plim_host
