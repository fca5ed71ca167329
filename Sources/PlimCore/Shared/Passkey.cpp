#include "PlimCore/Shared/Passkey.h"

#include "PlimCore/Shared/WebOrigin.h"

namespace PlimCore {

BASE_FIELDS(Passkey) {
  field("rp", it.site);
  field("account", it.user);
  field("credential", it.credential);
  field("handle", it.userHandle);
}

bool Passkey::fits(const WebOrigin& origin) const {
  return origin.scheme == WebOrigin::Scheme::https && (origin.host == site || origin.host.ends_with("." + site));
}

}  // namespace PlimCore
