#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "Base/JSON/Record.h"

namespace PlimCore {

struct AXNode;

/// A window or sheet of the system that waits for the person. One whose text changes is another prompt.
struct PersonPrompt {
  std::string app;
  std::string text;
  std::vector<std::string> buttons;
  bool field = false;     ///< there is something to type into
  bool isAgents = false;  ///< a program that an agent's command started asks
  uint64_t window = 0;    ///< tells it from another one with the same words, as after a wrong password

  /// The prompts of an application, one for each window or sheet directly under its node.
  static std::vector<PersonPrompt> read(const AXNode& root, const std::string& app);
  /// The tree without what is typed in its fields.
  static AXNode withoutFieldValues(const AXNode& node);
  /// Roles of nodes that a person types into.
  static bool isField(std::string_view role);

  bool operator==(const PersonPrompt&) const = default;
};

}  // namespace PlimCore
