#include "PlimCore/Vault/RefusedSignIn.h"

namespace PlimCore {

BASE_FIELDS(RefusedSignIn) {
  field("site", it.site);
  field("at", it.at);
  field("by", it.by);
}

}  // namespace PlimCore
