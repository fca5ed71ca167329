#pragma once

#include <stdexcept>
#include <string>

#include "Base/Files/Files.h"

namespace PlimMCP {

/// A hand-off operation was refused or failed; the message is its code.
struct HandoffOperationError : std::runtime_error {
  HandoffOperationError(const std::string& code, int status) : std::runtime_error(code), status(status) {}
  int status;  ///< with which a door passes it on
};

/// The journal of hand-off operations, kept in a folder of its own.
class HandoffOperationJournal {
 public:
  explicit HandoffOperationJournal(Base::Path folder) : folder_(std::move(folder)) {}

  /// Begins the journal with an identity of its own. Throws HandoffOperationError; files that are there stay as they
  /// are.
  void initialize() const;

 private:
  const Base::Path folder_;
};

}  // namespace PlimMCP
