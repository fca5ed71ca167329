#pragma once

#include <cstddef>
#include <string_view>

namespace PlimCore {

/// Keys that say by their form what they are. docs/secret-filter.md lists the forms.
namespace ServiceKeys {

/// The length of the key with which the text begins; 0 when there is none.
size_t at(std::string_view text);

/// Whether it begins as such a key does, whatever follows.
bool begins(std::string_view text);

/// Whether a text read in a picture begins with a service's key: of its beginning a sign may be gone or another, and a
/// blank may part it from the rest.
bool beginsRead(std::string_view text);

/// The length of the signed token with which the text begins: three or more parts in Base64 with points between.
size_t signedToken(std::string_view text);

}  // namespace ServiceKeys

}  // namespace PlimCore
