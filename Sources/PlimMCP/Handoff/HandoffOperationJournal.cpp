#include "PlimMCP/Handoff/HandoffOperationJournal.h"

#include "Base/Random.h"
#include "Base/Text/ASCII.h"
#include "PlimMCP/Journal/DurableEventJournal.h"

namespace PlimMCP {
namespace {

struct Identity {
  std::string journalID;
  std::string serverID;
};
BASE_FIELDS(Identity) {
  field("journalID", it.journalID);
  field("serverID", it.serverID);
}

HandoffOperationError errorOf(const DurableJournalError& error) {
  using enum DurableJournalError::Kind;
  switch (error.kind) {
    case exists:
      return {"journal_exists", 409};
    case unavailable:
      return {"journal_unavailable", 503};
    case versionUnsupported:
      return {"journal_version_unsupported", 503};
    case integrity:
      break;
  }
  return {"journal_integrity", 503};
}

}  // namespace

void HandoffOperationJournal::initialize() const {
  const DurableEventJournal<Identity, Base::JSON> journal(folder_);
  try {
    journal.initialize({Base::ASCII::lower(Base::randomUUID()), Base::ASCII::lower(Base::randomUUID())});
  } catch (const DurableJournalError& error) {
    throw errorOf(error);
  }
}

}  // namespace PlimMCP
