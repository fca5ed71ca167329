#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <string_view>

/// The system's codes of keys and the bits of modifiers, by the names that agents write and the numbers that phones
/// send.
namespace plim_host::KeyCodes {
/// What a key of a keyboard's number pad types. Devices have no Num Lock, and this machine's may be off.
std::optional<char> digitOfUsage(uint16_t usage);

/// In any case: a letter, a digit, a sign or a name such as "return" or "f5".
std::optional<uint16_t> code(std::string_view name);
/// What `code` knows, for people to read.
std::string names();
/// The code of a key by its USB number; missing for those that are not passed on, such as Caps Lock.
std::optional<uint16_t> codeOfUsage(uint16_t usage);
/// Throws InputError for a name that is none.
uint64_t modifiers(const std::set<std::string>& names);

}  // namespace plim_host::KeyCodes
