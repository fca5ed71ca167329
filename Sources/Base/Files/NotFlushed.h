#pragma once

#include "Base/Files/Files.h"

namespace Base {

/// What `writeFile` throws when the file holds its new bytes, and a power cut may bring the old ones back. Whoever says
/// after another error that nothing changed must not say so after this one.
struct NotFlushed : FileError {
  using FileError::FileError;
};

}  // namespace Base
