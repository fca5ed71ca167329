#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace Base {

/// Bytes from the system's secure source.
std::string randomBytes(size_t count);
uint64_t randomNumber();
/// A random UUID in upper case, "XXXXXXXX-XXXX-4XXX-XXXX-XXXXXXXXXXXX".
std::string randomUUID();
/// Whether the text is a UUID in that form, in either case.
bool isUUID(std::string_view text);

}  // namespace Base
