#pragma once

#include "Base/Files/Files.h"

namespace Base {

/// A file as whoever writes it left it: some editors empty it first and write it then.
struct Settled {
  std::optional<std::string> bytes;  ///< missing where there is no file
  bool isWritten = false;            ///< somebody still had it open for writing when the wait ended
};
/// Waits until `until` on the monotonic clock at most. Throws FileError when the file cannot be read.
Settled readSettled(const Path& path, double until);

}  // namespace Base
