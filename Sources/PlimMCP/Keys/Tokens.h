#pragma once

#include <string>
#include <string_view>

/// Secrets that callers show. Books keep only their hashes.
namespace PlimMCP {

/// 64 random digits in lower-case hexadecimal.
std::string randomToken();
/// SHA-256 in lower-case hexadecimal.
std::string tokenHash(std::string_view token);

}  // namespace PlimMCP
