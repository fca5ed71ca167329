#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "PlimFill/Import/ExchangedItem.h"

namespace PlimFill {

/// A JSON file in which a password manager hands everything over, passkeys too: in the exchange format of the FIDO
/// Alliance, or in Bitwarden's own.
struct ExchangeFile {
  std::string from;  ///< the password manager
  std::vector<ExchangedItem> items;

  /// Missing when it is neither.
  static std::optional<ExchangeFile> read(std::string_view bytes);
};

}  // namespace PlimFill
