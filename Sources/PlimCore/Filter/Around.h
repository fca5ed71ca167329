#pragma once

#include <string>

namespace PlimCore {

struct SignInPlace;
struct TextPlace;

/// What is put in somewhere may show all around it: on the whole site, or in the whole application. Both kinds of
/// places have the same names here.
namespace Around {

/// Empty when nobody knows the place.
std::string of(const TextPlace& place);
std::string of(const SignInPlace& place);
std::string ofApp(const std::string& bundleID);

}  // namespace Around

}  // namespace PlimCore
