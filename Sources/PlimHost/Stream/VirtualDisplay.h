#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "PlimCore/Shared/Errors.h"

namespace Desktop {
class Windows;
}

namespace plim_host {

/// A display that no monitor shows, for agents. It lasts as long as this object.
class VirtualDisplay {
 public:
  struct Failure : PlimCore::AgentError {
    using AgentError::AgentError;
  };

  /// Throws Failure.
  VirtualDisplay(Desktop::Windows& windows, const std::string& name, int width, int height);
  ~VirtualDisplay();
  VirtualDisplay(const VirtualDisplay&) = delete;
  VirtualDisplay& operator=(const VirtualDisplay&) = delete;

  uint32_t id() const { return id_; }
  /// Waits until it is there at its size; false when that takes longer than so many seconds.
  bool online(double timeout) const;
  /// What this desktop lacks for one; empty when nothing.
  static std::vector<std::string> missing(Desktop::Windows& windows, int width, int height);

 private:
  Desktop::Windows& windows_;
  const int width_, height_;
  uint32_t id_ = 0;
};

}  // namespace plim_host
