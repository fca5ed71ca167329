#pragma once

#include <string_view>
#include <unordered_set>

namespace PlimCore {
struct FillPolicy;
}

/// How good a password is, as far as it tells by itself.
namespace PlimFill::PasswordStrength {

/// An estimate in bits: how many characters it could be made of, and how many that do not just go on from the last.
double bits(std::string_view password);
/// One of the most common, whatever its case and with whatever behind its letters.
bool isCommon(std::string_view password);
bool isWeak(std::string_view password, const PlimCore::FillPolicy& policy);

/// The most common ones, in lower case.
const std::unordered_set<std::string_view>& common();

}  // namespace PlimFill::PasswordStrength
