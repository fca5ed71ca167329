#include "PlimVault/Book/VaultServer.h"

namespace PlimVault {

BASE_FIELDS(VaultHeld) {
  field("vault", it.vault);
  field("seen", it.seen);
  field("key", it.key);
}

}  // namespace PlimVault
