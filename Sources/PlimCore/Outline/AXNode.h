#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace PlimCore {

/// One element of an outline, with what is inside of it.
struct AXNode {
  struct Rect {
    double x = 0;
    double y = 0;
    double width = 0;
    double height = 0;
    bool operator==(const Rect&) const = default;
  };

  int64_t handle = 0;  ///< its number in the snapshot; the "e12" of an outline line
  std::string role;    ///< "AXButton", "AXTextField" …
  std::string label;
  std::optional<std::string> value;
  std::optional<bool> enabled;  ///< missing when it cannot be told
  bool focused = false;
  bool selected = false;
  std::optional<Rect> frame;  ///< in points of the screen
  std::vector<std::string> actions;
  std::optional<std::string> identifier;
  std::string state = {};  ///< what else holds for it, in words: "collapsed required"
  static constexpr std::string_view hiddenState = "(hidden from you)";  ///< of a text that is no password field
  bool answered = true;    ///< false when the application did not tell all of it in time
  bool asWritten = false;  ///< the blanks before its first word belong to its label
  std::vector<AXNode> children;

  /// The first node with that handle: this one, or one inside of it in reading order.
  const AXNode* find(int64_t wanted) const;

  bool operator==(const AXNode&) const = default;
};

}  // namespace PlimCore
