#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "PlimCore/Actions/MenuChoice.h"
#include "PlimCore/Admission/ActionCheck.h"
#include "PlimCore/Browser/Block.h"
#include "PlimCore/Browser/KeptTabs.h"
#include "PlimCore/Outline/AXFocus.h"
#include "PlimCore/Outline/AXSnapshot.h"
#include "PlimCore/Outline/MenuEntry.h"
#include "PlimCore/Outline/TextCursor.h"
#include "PlimCore/SignIn/FocusedInput.h"
#include "PlimCore/SignIn/SignInLook.h"
#include "PlimMCP/Runner/MacStatus.h"
#include "PlimMCP/Runner/Shot.h"

namespace PlimMCP {

/// What agents may know of the clipboard.
struct Copied {
  std::optional<std::string> text = {};  ///< missing when there is none, or none for agents
  int64_t number = 0;                    ///< another one with each copy
  bool isWritten = false;                ///< an agent put it there, and it reads as it was written
  bool isHidden = false;                 ///< there is one that agents are not to read
};

/// The desktop as the tools see it. Any thread may call, several at once. An "app" is a bundle id or the name of a tab
/// of the agent browser ("plim.browser/m3").
///
/// What may throw says so; everything else answers nothing when it cannot tell. Operations with a body here are for
/// hosts that have the facility, and answer for those that lack it.
class Observer {
 public:
  using App = std::optional<std::string>;  ///< the one in front when missing

  struct OutlineWish {
    App app = {};
    std::optional<uint32_t> window = {};  ///< the focused one when missing
    bool allWindows = false;
    std::optional<int64_t> maxDepth = {};
    std::optional<std::string> search = {};  ///< look also where an application shows only what is asked for
  };
  struct ChromeWish {
    std::string tab;
    std::string op;                                    ///< "read" or "click"
    std::optional<std::pair<double, double>> at = {};  ///< from 0 to 1 across and down the page
  };

  /// A focus that was seen at that moment of the host's clock.
  struct Seen {
    PlimCore::AXFocus focus;
    double at = 0;
  };

  virtual ~Observer() = default;

  virtual MacStatus status() = 0;
  /// The id of the one application that goes by that name or command; missing when none or several do.
  virtual std::optional<std::string> applicationCalled(const std::string& /*name*/) { return {}; }
  /// Throws.
  virtual std::vector<RunningApp> apps() = 0;
  /// Whether it has a window.
  virtual bool isRunning(const std::string& /*app*/) { return true; }
  /// Whether an application that an action found in front is no more. Its last window may go long before it
  /// does, or make way for its next one.
  virtual bool hasEnded(const std::string& app) { return !isRunning(app); }
  virtual std::vector<InstalledScriptable> scriptableApps() { return {}; }
  /// Throws when the action would fail whatever the person says: nothing is there that it is for.
  virtual void checkDoable(const PlimCore::Action& /*action*/, const App& /*app*/) {}

  /// A PNG with secrets covered, cut to the region (in points of the screen), its longer side at most `longEdge`
  /// pixels. Throws.
  virtual Capture capture(const ShotSource& source, const std::optional<PlimCore::AXNode::Rect>& region,
                          int64_t longEdge) = 0;

  /// Throws.
  virtual PlimCore::AXSnapshot outline(const OutlineWish& wish) = 0;
  /// What became of a browser's tab since its agent last heard of it; told once.
  virtual std::vector<std::string> news(const std::string& /*app*/) { return {}; }
  /// Lets go of what was kept for the elements of a snapshot.
  virtual void forget(const std::string& /*snapshot*/) {}
  /// The items under that path. Throws.
  virtual std::vector<PlimCore::MenuEntry> menus(const App& app, const std::vector<std::string>& under) = 0;

  /// The item of a menu that the action chooses, by its path or with a click; missing where it chooses none.
  virtual std::optional<PlimCore::MenuChoice> chosen(const PlimCore::Action& /*action*/, const App& /*app*/) {
    return {};
  }

  /// The focus once it holds still, or once the expected application is in front with a window; the last one seen when
  /// that takes too long. `last` is a look that was taken already.
  virtual std::optional<PlimCore::AXFocus> settledFocus(const App& expect, const std::optional<Seen>& last) = 0;
  /// A light look around an action.
  virtual std::optional<PlimCore::Glance> glance(const std::optional<std::string>& /*target*/) { return {}; }
  /// The same without the window's controls, which take most of the time.
  virtual std::optional<PlimCore::Glance> quickGlance(const std::optional<std::string>& target) {
    return glance(target);
  }

  /// The application in which the action would act, as whoever holds its window, element or address knows it; of
  /// several one that is not `said`. Missing when nobody can tell.
  virtual std::optional<std::string> workplace(const PlimCore::Action& /*action*/, const App& /*said*/) { return {}; }

  /// Whether closing a window of the application ends it, as it has no other.
  virtual bool hasOneWindow(const std::string& /*app*/) { return false; }

  /// The window that an element lies in, in front or not, as the focus would be told if it were there; missing when it
  /// is gone.
  virtual std::optional<PlimCore::AXFocus> surroundings(const std::string& /*element*/) { return {}; }

  /// The same of a window by its number, with its place and size; missing when there is none.
  virtual std::optional<PlimCore::AXFocus> window(uint32_t /*number*/) { return {}; }

  virtual Copied clipboard() = 0;
  virtual std::optional<uint32_t> frontWindow(const std::string& /*app*/) { return {}; }

  /// Whether this host has an agent browser.
  virtual bool hasBrowser() const { return false; }

  // The agent browser and the person's own. All of these throw.
  virtual Capture browserShot(const std::string& app);
  /// The tabs, after closing the named one.
  virtual std::vector<PlimCore::BrowserTabInfo> browserTabs(const std::optional<std::string>& close);
  /// What the extension in the person's browser answered; missing when nothing did.
  virtual std::optional<std::string> chromeTab(const ChromeWish& wish);
  /// Gives the tab to the person. Missing when they hold it now; a text about the page when it is over already.
  virtual std::optional<std::string> browserHandOver(PlimCore::BlockKind kind, const std::string& tab,
                                                     const std::string& detail);

  /// What the running call's agent pastes into pages of the agent browser; nothing when there is no text.
  virtual void givePages(std::optional<std::string> /*clipboard*/) {}
  /// The tab whose page waits for a file; missing when none does, or several do.
  virtual std::optional<std::string> tabWaitingForFile() { return {}; }
  /// An element of the agent browser as it is now, or the one that has the focus in that tab ("focused"); a text that
  /// it holds is whole. Missing when it cannot be told.
  virtual std::optional<PlimCore::AXNode> inPage(const std::string& /*element*/, const App& /*app*/) { return {}; }

  virtual std::optional<PlimCore::FocusedInput> focusedInput(const std::string& /*app*/) { return {}; }
  /// Whether what has the keyboard there holds nothing but what is selected: a field, or a document with all of its
  /// paragraphs. Missing when it cannot be told.
  virtual std::optional<bool> isEmptyText(const std::string& /*app*/) { return {}; }
  /// The text of many lines that has the keyboard there. Missing when none has it, and of pages and terminals.
  virtual std::optional<PlimCore::TextCursor> textCursor(const std::string& /*app*/) { return {}; }
  /// The lines that hold the text in a picture of the application's front window. Throws.
  virtual std::optional<TextRead> readText(const std::string& /*text*/, bool /*exact*/, const std::string& /*app*/) {
    return {};
  }
  /// Puts the focus into a page's only password field; false when that was not done.
  virtual bool focusLonePassword(const std::string& /*app*/) { return false; }
  /// What stands as the account beside the password field that has the focus; one that is to be replaced gets it.
  virtual PlimCore::AccountShown accountShown(const std::string& /*app*/, const std::string& /*account*/) {
    return PlimCore::AccountShown::fits;
  }
  virtual std::optional<PlimCore::SignInLook> signInLook(const std::string& /*app*/) { return {}; }

  /// For who is about to fill in a password: of an empty field some programs tell only then whether it hides what is
  /// typed. Of the field with the keyboard where no element is named.
  virtual void tryField(const std::optional<std::string>& /*element*/, const App& /*app*/) {}

  std::optional<PlimCore::FieldFocus> fieldFocused(const std::string& app);
  /// To be asked only by who is about to fill in a password.
  std::optional<bool> passwordFocused(const std::string& app);
};

}  // namespace PlimMCP
