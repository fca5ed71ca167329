#pragma once

#include <string>

namespace PlimCore {

struct CorePolicy;

namespace SessionCookies {
/// The SQL statement that lets the session cookies of a browser profile outlive the browser. `now`: seconds since 1970.
std::string keep(double now, const CorePolicy& policy);
}  // namespace SessionCookies

}  // namespace PlimCore
