#pragma once

#include <optional>
#include <string>

#include "PlimCore/Actions/Action.h"
#include "PlimMCP/Runner/CoreRunner.h"
#include "PlimMCP/Tools/ToolArguments.h"

namespace PlimMCP {

/// Whether the action brings an application or a page to the front, and which application, as far as that is known.
bool opens(const PlimCore::Action& action);
std::optional<std::string> opened(const CoreRunner& runner, const PlimCore::Action& action);

/// The outline that comes with the answer to an action, so that the agent need not look again.
struct ActionOutline {
  std::optional<Observe> observe = {};      ///< what the call asks for
  std::optional<std::string> element = {};  ///< the first one that the action named
  bool opens = false;                       ///< the action brings another application or page to the front
  bool toFrontmost = false;                 ///< it aimed at no element, but at what is in front: keys, a menu
  std::optional<std::string> app = {};      ///< to read; the one in front when missing
  std::optional<std::string> in = {};       ///< in which the action was, as far as it is known
  std::optional<uint32_t> window = {};      ///< of the application that is read; the focused one when missing

  /// Adds what changed since the agent looked last, or the whole outline, or `observe_error` when it could not be read.
  /// What the answer says already is not said again.
  void add(JSON::Object& answer, CoreRunner& runner) const;

 private:
  bool isWanted(const CoreRunner& runner) const;
};

}  // namespace PlimMCP
