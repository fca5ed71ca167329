#pragma once

#include <optional>
#include <string>

#include "PlimCore/Actions/Action.h"
#include "PlimCore/Shared/SignInPlace.h"
#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimCore {
class GivenCodes;
}

/// A value that the person types on a card and this machine puts into a field.
namespace PlimMCP {

/// The field that it is for: the named element, or the one with the focus.
struct GivenField {
  std::string app;
  std::optional<std::string> element;
  std::optional<PlimCore::AXNode> focus = {};  ///< what had it when the person was asked

  /// The action that puts a text into it.
  PlimCore::Action entering(const std::string& text) const;
  /// Throws ToolFailure when it takes no text. `what` would go there: "the code".
  void check(const CoreRunner& runner, const char* what) const;
  /// Notes which field has the focus now, as the value goes into no other.
  void noteFocus(const CoreRunner& runner);
  /// Throws ToolFailure when another one has it by now.
  void checkFocus(const CoreRunner& runner) const;
};

/// Brings the application back to the front, as the person may have answered in a window of plim's. What takes no text
/// from behind would get nothing.
void comeBack(CoreRunner& runner, const Caller& caller, const std::string& step, const std::string& app);

/// Who holds the value until it is in. Throws ToolFailure when this host has nobody.
PlimCore::GivenCodes& holderOf(const CoreRunner& runner, const char* what);

/// The answer when the person puts it in without a card.
ToolResult enteredByHand(const std::string& place);

/// Puts it in like any action of the agent, but without a second card. The agent never sees it. `step` names it in the
/// record of the call.
ToolResult enterGiven(CoreRunner& runner, const Caller& caller, const std::string& step, const GivenField& field,
                      const std::string& value, const PlimCore::SignInPlace& at);

}  // namespace PlimMCP
