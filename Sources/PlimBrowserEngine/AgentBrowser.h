#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "PlimBrowserEngine/ChromeHost.h"
#include "PlimCore/Actions/Action.h"
#include "PlimCore/Browser/Block.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Browser/KeptTabs.h"
#include "PlimCore/Outline/AXFocus.h"
#include "PlimCore/Outline/AXSnapshot.h"
#include "PlimCore/Shared/SignInPlace.h"
#include "PlimCore/SignIn/FocusedInput.h"
#include "PlimCore/SignIn/SignInLook.h"

namespace PlimBrowserEngine {

/// The browser that agents have to themselves. Any thread. Elements have the ids of its snapshots; a missing tab is the
/// one in use. What cannot be done throws an AgentError, unless an operation gives something that may be missing.
class AgentBrowser {
 public:
  using Place = std::optional<std::string>;

  virtual ~AgentBrowser() = default;

  // Acting.
  virtual void click(const std::string& element, PlimCore::MouseButton button, int64_t count) = 0;
  virtual void hover(const std::string& element) = 0;
  virtual void scroll(const std::string& element, double dx, double dy) = 0;
  virtual void drag(const std::string& from, const std::string& to) = 0;
  virtual void setValue(const std::string& element, const std::string& value, const Place& tab) = 0;
  virtual void type(const std::string& text, const Place& tab) = 0;
  virtual void key(const PlimCore::KeyCombo& combo, const Place& tab) = 0;
  virtual void open(const std::string& address, const Place& tab) = 0;
  /// Gives files to the page; without an element to the field that it waits with.
  virtual void attach(const std::vector<std::string>& paths, const std::optional<std::string>& element,
                      const Place& tab) = 0;
  /// The tab whose page waits for a file, of several the one that the running call's agent used last.
  virtual Place waitingForFile() { return {}; }
  /// Throws what `attach` would when the page takes no files there, or not so many.
  virtual void checkTakesFiles(size_t /*count*/, const std::optional<std::string>& /*element*/, const Place& /*tab*/) {}
  /// What the running call's agent pastes from now on; nothing when there is no text.
  virtual void giveClipboard(std::optional<std::string> /*text*/) {}
  virtual void close(const std::string& tab) = 0;
  /// Puts the focus into the only password field that shows; false when that was not done.
  virtual bool focusLonePassword(const Place& tab) = 0;
  /// What stands as the account beside the password field that has the focus; one that is to be replaced gets it.
  virtual PlimCore::AccountShown accountShown(const std::string& /*account*/, const Place& /*tab*/) {
    return PlimCore::AccountShown::fits;
  }
  /// From now on nothing reads what that element holds, or the one with the focus ("focused").
  virtual void conceal(const std::string& /*element*/, const Place& /*tab*/) {}
  /// Whether it is a password field by itself, which never shows what it holds.
  virtual bool isPassword(const std::string& /*element*/, const Place& /*tab*/) { return false; }
  /// The site that an open tab of the running call's agent shows. Throws for all else.
  virtual PlimCore::WebOrigin site(const std::string& /*tab*/) {
    throw PlimCore::BrowserUnavailable("this browser has no sites");
  }
  /// A block that the agent reports: missing when the person has the tab now, a text for the agent when it is over.
  virtual std::optional<std::string> reported(const PlimCore::Block& block, const std::string& tab) = 0;

  // Looking.
  virtual std::vector<PlimCore::BrowserTabInfo> list() = 0;
  virtual PlimCore::AXSnapshot read(const Place& tab) = 0;
  /// Takes what its agent has not heard of the tab yet; `focus` takes it too.
  virtual std::vector<std::string> news(const std::string& /*tab*/) { return {}; }
  /// An element as it is now, or the one with the focus ("focused"); a text that it holds is whole. Missing when it
  /// cannot be told.
  virtual std::optional<PlimCore::AXNode> element(const std::string& /*id*/, const Place& /*tab*/) { return {}; }
  /// Lets go of what was kept for the elements of a snapshot.
  virtual void forget(const std::string& snapshot) = 0;
  virtual ShotPainter::Covered screenshot(const Place& tab, const PlimCore::SecretFilter& filter) = 0;
  virtual std::optional<PlimCore::AXFocus> focus(const Place& tab) = 0;
  virtual std::optional<PlimCore::FocusedInput> focusedInput(const Place& tab) = 0;
  /// Whether the field with the keyboard holds nothing but what is selected; missing when none takes text.
  virtual std::optional<bool> isEmptyText(const Place& /*tab*/) { return {}; }
  /// Looks into so many frames of the page.
  virtual std::optional<PlimCore::SignInLook> signInLook(const Place& tab, int64_t frames) = 0;
  /// Where the action would put its text.
  virtual std::optional<PlimCore::SignInPlace> place(const PlimCore::Action& action, const Place& tab) = 0;
};

}  // namespace PlimBrowserEngine
