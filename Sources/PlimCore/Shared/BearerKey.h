#pragma once

#include <string>
#include <string_view>
#include <variant>

#include "Base/JSON/Record.h"

namespace PlimCore {

/// A key that the host shows to an outside service in the Authorization header. Its JSON form is the bare text, and
/// reading refuses what `check` refuses.
struct BearerKey {
  struct Refusal {
    enum class Why { notHeaderText, empty, trailingSpace, leadingSpace };
    Why why = Why::empty;
    size_t position = 0;  ///< of the first character that a header cannot carry, for that reason alone

    std::string text() const;
    bool operator==(const Refusal&) const = default;
  };

  std::string value;

  static std::variant<BearerKey, Refusal> check(std::string_view text);
  std::string header() const { return "Bearer " + value; }
  bool operator==(const BearerKey&) const = default;
};
BASE_JSON(BearerKey);

}  // namespace PlimCore
