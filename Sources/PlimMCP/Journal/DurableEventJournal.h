#pragma once

#include <utility>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimMCP/Journal/JournalFolder.h"

namespace PlimMCP {

/// What happened, in order, in a folder of files. An event is on the disk before anybody acts on it, and a damaged
/// journal is refused as a whole. Both types are records. Any thread may use it, also of several programs.
template <class Identity, class Event>
class DurableEventJournal {
 public:
  class Book {
   public:
    explicit Book(const Base::Path& folder)
        : files_(folder),
          identity_(Base::fromJSON<Identity>(files_.identity())),
          events_(Base::fromJSON<std::vector<Event>>(files_.events())) {}

    const Identity& identity() const { return identity_; }
    const std::vector<Event>& events() const { return events_; }
    /// See JournalFolder.
    void append(Event event) {
      files_.append(Base::toJSON(event));
      events_.push_back(std::move(event));
    }

   private:
    JournalFolder files_;
    Identity identity_;
    std::vector<Event> events_;
  };

  explicit DurableEventJournal(Base::Path folder) : folder_(std::move(folder)) {}
  const Base::Path& folder() const { return folder_; }

  /// Begins the journal. Throws DurableJournalError; files that are there stay as they are.
  void initialize(const Identity& identity) const { JournalFolder::initialize(folder_, Base::toJSON(identity)); }

  /// Gives `body` the book, which nobody else reads or changes meanwhile, and returns what it returns. Throws
  /// DurableJournalError, and what `body` throws.
  template <class Body>
  auto withBook(Body body) const {
    Book book = open();
    return body(book);
  }

 private:
  Book open() const {
    try {
      return Book(folder_);
    } catch (const Base::JSONError&) {
      throw DurableJournalError(DurableJournalError::Kind::integrity);
    }
  }

  const Base::Path folder_;
};

}  // namespace PlimMCP
