#include "PlimCore/Browser/SessionCookies.h"

#include <fmt/format.h>

#include "Base/Text/Text.h"
#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

std::string SessionCookies::keep(double now, const CorePolicy& policy) {
  constexpr double from1601To1970 = 11644473600;
  return fmt::format("UPDATE cookies SET is_persistent = 1, has_expires = 1, expires_utc = {} WHERE is_persistent = 0",
                     Base::rounded((now + policy.browserSessionCookieLife + from1601To1970) * 1e6));
}

}  // namespace PlimCore
