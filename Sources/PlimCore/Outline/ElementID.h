#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace PlimCore {

/// How an agent names an element of an outline: the snapshot and the element's line in it, "s3.e17".
struct ElementID {
  std::string snapshot;  ///< "s3" of the screen, "b4" of the agent browser
  int64_t handle = 0;

  /// Stands for the element that has the keyboard, where an action may aim at it.
  static constexpr std::string_view focused = "focused";

  /// Missing when the text is no element id; `focused` is none.
  static std::optional<ElementID> parse(std::string_view text);
  std::string text() const;
  bool inBrowser() const { return snapshot.starts_with('b'); }

  bool operator==(const ElementID&) const = default;
};

}  // namespace PlimCore
