#pragma once

#include "Base/JSON/JSON.h"

namespace Base {

/// What a file is to hold after a change: the new content, and with it all of the old that this build cannot read, as a
/// newer one may have written it. `known` is the old content as this build reads and writes it, so a member or an entry
/// that is there and not in `fresh` was taken out on purpose. Entries of a list are told apart by `idOf`.
JSON carryingOver(const JSON& fresh, const JSON& known, const JSON& old);

/// What tells an entry of a list from others: its "id", "key", "name" or "at", else all of it.
std::string idOf(const JSON& entry);

}  // namespace Base
