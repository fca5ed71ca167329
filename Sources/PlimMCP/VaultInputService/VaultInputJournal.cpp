#include "PlimMCP/VaultInputService/VaultInputJournal.h"

#include "Base/Random.h"
#include "Base/Text/ASCII.h"

namespace PlimMCP {

BASE_FIELDS(VaultInputCommit) {
  field("operationID", it.operationID);
  field("storeID", it.storeID);
  field("name", it.name);
  field("revision", it.revision);
}
BASE_FIELDS(VaultInputEvent::Accepted) {
  field("input", it.input);
  field("operationID", it.operationID);
  field("scope", it.scope);
}
BASE_FIELDS(VaultInputEvent::Confirmed) { field("_0", it.commit); }
BASE_FIELDS(VaultInputEvent::Rejected) { field("_0", it.code); }
BASE_CASES(VaultInputEvent::Fact, "accepted", "approved", "declined", "expired", "fenced", "attempted", "confirmed",
           "rejected")
BASE_FIELDS(VaultInputEvent) {
  field("owner", it.owner);
  field("requestID", it.requestID);
  field("at", it.at);
  field("fact", it.fact);
}

VaultInputJournal::Identity VaultInputJournal::initialize(const std::string& storeID) const {
  if (!Base::isUUID(storeID)) throw VaultInputError(VaultInputError::Code::badArguments);
  const Identity identity{storeID, Base::ASCII::lower(Base::randomUUID())};
  DurableEventJournal::initialize(identity);
  return identity;
}

VaultInputJournal::Identity VaultInputJournal::identity() const {
  return withBook([](const Book& book) { return book.identity(); });
}

}  // namespace PlimMCP
