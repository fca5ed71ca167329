#include "PlimMCP/Journal/JournalFolder.h"

#include "Base/Files/JSONFile.h"
#include "Base/Text/Coding.h"
#include "System/Crypto/Digest.h"

namespace PlimMCP {
namespace {

using Base::JSON;
using Kind = DurableJournalError::Kind;

constexpr int64_t version = 1;

struct Book {
  int64_t v = version;
  JSON identity;
  JSON::Array events;
};
BASE_FIELDS(Book) {
  field("v", it.v);
  field("identity", it.identity);
  field("events", it.events);
}

struct Anchor {
  int64_t v = version;
  JSON identity;
  uint64_t revision = 0;  ///< how many events count
  std::string digest;     ///< of the identity and these events
};
BASE_FIELDS(Anchor) {
  field("v", it.v);
  field("identity", it.identity);
  field("revision", it.revision);
  field("digest", it.digest);
}

Base::JSONFile<Book> bookFile(const Base::Path& folder) { return Base::JSONFile<Book>(folder / "journal.json"); }
Base::JSONFile<Anchor> anchorFile(const Base::Path& folder) { return Base::JSONFile<Anchor>(folder / "anchor.json"); }
Base::Path lockFile(const Base::Path& folder) { return folder / "operation.lock"; }

std::string_view sentence(Kind kind) {
  switch (kind) {
    case Kind::exists:
      return "There is a journal already.";
    case Kind::unavailable:
      return "The journal cannot be used.";
    case Kind::versionUnsupported:
      return "The journal is of a newer version.";
    case Kind::integrity:
      break;
  }
  return "The journal is damaged.";
}

/// Each step covers all before it.
std::string digestOf(const std::string& before, const JSON& next) {
  return Base::hex(System::sha256(before + next.encoded({.exactWholes = true})));
}

/// Throws `unavailable` when somebody else has it and it does not wait, or when it cannot be locked.
Base::FileLock held(const Base::Path& file, bool waits = true) {
  try {
    if (waits) return Base::FileLock(file);
    if (std::optional<Base::FileLock> lock = Base::FileLock::ifFree(file)) return std::move(*lock);
  } catch (const Base::FileError&) {
  }
  throw DurableJournalError(Kind::unavailable);
}

Base::FileLock heldJournal(const Base::Path& folder) {
  std::error_code unknown;  // counts as missing
  if (!std::filesystem::exists(lockFile(folder), unknown)) throw DurableJournalError(Kind::unavailable);
  return held(lockFile(folder));
}

template <class T>
T read(const Base::JSONFile<T>& file) {
  try {
    const std::optional<JSON> json = Base::JSONFile<JSON>(file.path()).read();
    if (!json) throw DurableJournalError(Kind::unavailable);
    const JSON* itsVersion = (*json)["v"];
    if (itsVersion && itsVersion->number() && *itsVersion != JSON(version)) {
      throw DurableJournalError(Kind::versionUnsupported);
    }
    return Base::fromJSON<T>(*json);
  } catch (const Base::JSONError&) {
  } catch (const Base::FileError&) {
  }
  throw DurableJournalError(Kind::integrity);
}

/// The anchor comes last: an event counts from the moment that the anchor covers it.
void write(const Base::Path& folder, const Book& book, const std::string& digest) {
  try {
    bookFile(folder).write(book);
    anchorFile(folder).write({.identity = book.identity, .revision = book.events.size(), .digest = digest});
  } catch (const Base::FileError&) {
    throw DurableJournalError(Kind::unavailable);
  }
}

}  // namespace

DurableJournalError::DurableJournalError(Kind kind) : std::runtime_error(std::string(sentence(kind))), kind(kind) {}

void JournalFolder::initialize(const Base::Path& folder, const JSON& identity) {
  const Base::FileLock lock = held(lockFile(folder));
  const Base::Path book = bookFile(folder).path(), anchor = anchorFile(folder).path();
  if (std::filesystem::exists(book) || std::filesystem::exists(anchor)) throw DurableJournalError(Kind::exists);
  try {
    write(folder, {.identity = identity}, digestOf({}, identity));
  } catch (const DurableJournalError&) {
    Base::removeFile(book);  // half a journal would stand in the way of the next try
    Base::removeFile(anchor);
    throw;
  }
}

JournalFolder::JournalFolder(const Base::Path& folder) : folder_(folder), lock_(heldJournal(folder)) {
  Book book = read(bookFile(folder));
  const Anchor anchor = read(anchorFile(folder));
  // The program was ended, or the disk full, before the anchor covered the last event: nobody was told that it counts.
  if (book.events.size() == anchor.revision + 1) book.events.pop_back();

  digest_ = digestOf({}, book.identity);
  for (const JSON& event : book.events) digest_ = digestOf(digest_, event);
  if (book.identity != anchor.identity || book.events.size() != anchor.revision || digest_ != anchor.digest) {
    throw DurableJournalError(Kind::integrity);
  }
  identity_ = std::move(book.identity);
  events_ = std::move(book.events);
}

void JournalFolder::append(const JSON& event) {
  Book book{.identity = identity_, .events = events_};
  book.events.push_back(event);
  std::string digest = digestOf(digest_, event);
  write(folder_, book, digest);
  events_ = std::move(book.events);
  digest_ = std::move(digest);
}

DurableJournalLease::DurableJournalLease(const Base::Path& folder) : lock_(held(folder / "owner.lock", false)) {}

}  // namespace PlimMCP
