#pragma once

#include <string>

namespace PlimCore {

/// A file that a step lets out, as it was when its call came in: what is agreed to then holds for no other.
struct LeavingFile {
  std::string digest;
  bool holdsHidden = false;  ///< its text has something in it that agents are not to read
  bool mayHide = false;      ///< nobody can tell what is in it, and it may be an agent's work
};

}  // namespace PlimCore
