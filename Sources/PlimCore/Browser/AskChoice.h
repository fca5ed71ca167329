#pragma once

#include <optional>

#include "Base/JSON/Record.h"

namespace PlimCore {

/// What is said to a page that asks something: a dialog, a download, a permission, a pop-up.
enum class PageAnswer { accept, dismiss, deny, save, follow };
constexpr auto textsOf(PageAnswer) {
  return Base::texts<PageAnswer>({{PageAnswer::accept, "accept"},
                                  {PageAnswer::dismiss, "dismiss"},
                                  {PageAnswer::deny, "deny"},
                                  {PageAnswer::save, "save"},
                                  {PageAnswer::follow, "follow"}});
}

/// A choice on the card about something that holds up a page of the agent browser.
struct AskChoice {
  enum class Kind {
    answer,     ///< the page is told `answer`
    live,       ///< the person does it in the tab itself
    show,       ///< in a new window on the desktop
    ownChrome,  ///< in their own browser
    decline,
    done,
    enter,
    back  ///< from a window that the person opened to the page before
  };

  Kind kind = Kind::answer;
  std::optional<PageAnswer> answer;  ///< present when the kind is `answer`

  static AskChoice answering(PageAnswer answer) { return {Kind::answer, answer}; }
  bool operator==(const AskChoice&) const = default;
};

}  // namespace PlimCore
