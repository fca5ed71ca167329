#pragma once

#include <map>
#include <mutex>
#include <optional>
#include <string>

#include "PlimMCP/Server/Caller.h"

namespace PlimMCP {

/// The names that clients gave when they introduced themselves. Any thread may use it.
class ClientNames {
 public:
  /// The id of a new session for a client of that name. The name is part of it, so that both outlive the host.
  std::string begin(const Caller& caller, const std::optional<std::string>& name);
  /// The name that began the caller's session. A caller without one has the name that all clients with its credential
  /// gave; where they differ nobody knows.
  std::optional<std::string> of(const Caller& caller) const;

 private:
  mutable std::mutex lock_;
  std::map<std::string, std::optional<std::string>>
      names_;  // guarded by lock_; by credential, missing where they differ
};

}  // namespace PlimMCP
