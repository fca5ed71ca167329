#pragma once

#include <map>
#include <optional>
#include <string>

#include "Base/Threads/Monitor.h"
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
  mutable Base::Monitor monitor_;
  /// By credential, missing where they differ.
  std::map<std::string, std::optional<std::string>> names_ GUARDED_BY(monitor_);
};

}  // namespace PlimMCP
