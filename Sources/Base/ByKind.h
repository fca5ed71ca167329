#pragma once

#include <type_traits>

namespace Base {

/// For `std::visit`: a function for each kind of thing that a variant holds. A kind without one does not compile.
template <class... Functions>
struct ByKind : Functions... {
  using Functions::operator()...;
};

/// Names the kinds that one of them takes: `[](const OneOf<Click, Drag> auto& it) { ... }`.
template <class Kind, class... Kinds>
concept OneOf = (std::is_same_v<Kind, Kinds> || ...);

}  // namespace Base
