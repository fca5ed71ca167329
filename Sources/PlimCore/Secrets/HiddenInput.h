#pragma once

#include <optional>

#include "Base/Threads/Bound.h"
#include "PlimCore/Shared/SignInPlace.h"

namespace PlimCore {

/// A file, or a value that its agent does not read, is being put in. Bound while the step runs: whoever carries it out
/// tells nothing of what the field holds, and fills no field elsewhere.
struct HiddenInput {
  std::optional<SignInPlace> at;  ///< where it is to go; missing when that is not known

  static const Base::Bound<HiddenInput> current;
};

inline const Base::Bound<HiddenInput> HiddenInput::current;

}  // namespace PlimCore
