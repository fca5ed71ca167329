#pragma once

#include <stdexcept>
#include <string>

#include "Base/Files/Files.h"
#include "Base/JSON/JSON.h"

namespace PlimMCP {

struct DurableJournalError : std::runtime_error {
  enum class Kind {
    exists,              ///< the folder has one already, or a part of one
    unavailable,         ///< there is none, or its files could not be read or written
    versionUnsupported,  ///< a newer plim wrote it
    integrity            ///< its files are damaged or do not belong together
  };
  explicit DurableJournalError(Kind kind);
  Kind kind;
};

/// A journal's files, opened: nobody else reads or changes them meanwhile. journal.json holds an identity and the
/// events, anchor.json how many of them count and their digest.
class JournalFolder {
 public:
  /// Begins a journal without events. Throws DurableJournalError; files that are there stay as they are.
  static void initialize(const Base::Path& folder, const Base::JSON& identity);

  /// Waits until the journal is free. Throws DurableJournalError.
  explicit JournalFolder(const Base::Path& folder);

  const Base::JSON& identity() const { return identity_; }
  const Base::JSON::Array& events() const { return events_; }

  /// The event is on the disk when this returns. When it throws DurableJournalError, the journal is as it was. When the
  /// program is killed meanwhile, the journal has the whole event or nothing of it.
  void append(const Base::JSON& event);

 private:
  const Base::Path folder_;
  const Base::FileLock lock_;
  Base::JSON identity_;
  Base::JSON::Array events_;
  std::string digest_;  // of the identity and all events
};

/// Held by the one process that acts on a journal's events.
class DurableJournalLease {
 public:
  /// Throws DurableJournalError when another has it.
  explicit DurableJournalLease(const Base::Path& folder);

 private:
  Base::FileLock lock_;
};

}  // namespace PlimMCP
