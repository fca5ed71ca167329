#pragma once

#include "Base/Files/Files.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host::SessionCookieFile {

/// Lets the session cookies in a browser's profile outlive the browser, which must not run with it. What fails is
/// logged.
void keep(const Base::Path& profile, const PlimCore::Policy& policy);

}  // namespace plim_host::SessionCookieFile
