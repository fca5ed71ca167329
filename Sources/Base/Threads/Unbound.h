#pragma once

#include "Base/Threads/Bound.h"

namespace Base {

/// Nothing is bound within its scope. A task that is started there is no part of the running call and outlasts it.
class [[nodiscard]] Unbound {
 public:
  Unbound() : outer_(bindings()) { setBindings(nullptr); }
  ~Unbound() { setBindings(std::move(outer_)); }
  Unbound(const Unbound&) = delete;
  Unbound& operator=(const Unbound&) = delete;

 private:
  Bindings outer_;
};

}  // namespace Base
