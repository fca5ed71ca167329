#pragma once

#include "PlimBrowserEngine/Acting/Hands.h"
#include "PlimBrowserEngine/Acting/PageClipboard.h"
#include "PlimBrowserEngine/AgentBrowser.h"
#include "PlimBrowserEngine/Looking/PageTexts.h"
#include "PlimBrowserEngine/Looking/QuietPages.h"
#include "PlimBrowserEngine/Passkeys/TabPasskeys.h"
#include "PlimBrowserEngine/Stops/Stops.h"
#include "PlimBrowserEngine/WatchedBrowser.h"
#include "PlimBrowserEngine/Whole/LocalPages.h"
#include "PlimCore/Actions/KeyMeaning.h"

namespace PlimBrowserEngine {

/// The agents' own browser: a process of its own without a window, driven through a pipe. It starts with the first tab
/// and ends when nobody has used it for a while, and with this object.
class PrivateBrowser : public AgentBrowser, public WatchedBrowser {
 public:
  /// All of it outlives the browser.
  struct Services {
    ChromeHost& host;
    ShotPainter& painter;
    const PlimCore::SecretFilter& filter;
    const PlimCore::BrowserPolicy& policy;
    Base::Path folder;  ///< plim's own
    BrowserPerson person;
    std::function<void(const std::string&)> log;
    LocalPages::Read readFile;
    QuietPages::Styles quiet;
    std::function<bool(const PlimCore::Passkey&, const std::string& pkcs8)> keepPasskey;  ///< that a page has made
    Hands::Told pointed;
    Tabs::Told told;
  };

  explicit PrivateBrowser(Services services);
  ~PrivateBrowser() override;

  void click(const std::string& element, PlimCore::MouseButton button, int64_t count) override;
  void hover(const std::string& element) override;
  void scroll(const std::string& element, double dx, double dy) override;
  void drag(const std::string& from, const std::string& to) override;
  void setValue(const std::string& element, const std::string& value, const Place& tab) override;
  void type(const std::string& text, const Place& tab) override;
  void key(const PlimCore::KeyCombo& combo, const Place& tab) override;
  void open(const std::string& address, const Place& tab) override;
  void attach(const std::vector<std::string>& paths, const std::optional<std::string>& element,
              const Place& tab) override;
  Place waitingForFile() override;
  void checkTakesFiles(size_t count, const std::optional<std::string>& element, const Place& tab) override;
  void giveClipboard(std::optional<std::string> text) override { clipboard_.give(std::move(text)); }
  void close(const std::string& tab) override;
  bool focusLonePassword(const Place& tab) override;
  PlimCore::AccountShown accountShown(const std::string& account, const Place& tab) override;
  void conceal(const std::string& element, const Place& tab) override;
  bool isPassword(const std::string& element, const Place& tab) override;
  std::optional<std::string> reported(const PlimCore::Block& block, const std::string& tab) override;
  PlimCore::WebOrigin site(const std::string& tab) override;

  /// Gives a tab a passkey, with its private key in PKCS#8, for one sign-in.
  void lend(const PlimCore::Passkey& passkey, const std::string& pkcs8, const std::string& tab);

  std::vector<PlimCore::BrowserTabInfo> list() override;
  PlimCore::AXSnapshot read(const Place& tab) override;
  std::vector<std::string> news(const std::string& tab) override;
  std::optional<PlimCore::AXNode> element(const std::string& id, const Place& tab) override;
  void forget(const std::string& snapshot) override;
  ShotPainter::Covered screenshot(const Place& tab, const PlimCore::SecretFilter& filter) override;
  std::optional<PlimCore::AXFocus> focus(const Place& tab) override;
  std::optional<PlimCore::FocusedInput> focusedInput(const Place& tab) override;
  std::optional<bool> isEmptyText(const Place& tab) override;
  std::optional<PlimCore::SignInLook> signInLook(const Place& tab, int64_t frames) override;
  std::optional<PlimCore::SignInPlace> place(const PlimCore::Action& action, const Place& tab) override;

  void watch(std::optional<Watcher> watcher) override { watch_.watch(std::move(watcher)); }
  void hand(PlimProtocol::BrowserHand hand, std::string device) override {
    stops_.turn().hand(std::move(hand), std::move(device));
  }
  void unseen(const std::string& tab) override { stops_.turn().unseen(tab); }

 private:
  std::vector<PlimCore::AXNode::Rect> hiddenPlaces(const std::string& tab, const PlimCore::SecretFilter& filter);
  /// Does something in a tab, with whatever holds it up met before and afterwards.
  void act(const std::string& tab, const std::function<void()>& work);
  void onElement(const std::string& element, const std::function<void(const PageReader::Found&)>& work);
  /// The tab to look at: what a window did that has closed itself shows in the page that opened it.
  std::string shown(const Place& tab);
  /// Runs a step that may copy, and tells the tab's agent what it has now.
  void copying(const std::string& tab, const std::function<void()>& step);
  /// An element as it is now, with all of its text.
  std::optional<PlimCore::AXNode> described(const std::string& tab, const PageObject& object);
  std::optional<PlimCore::AXFocus::Typed> typedField(const std::string& tab);
  /// Why the browser itself did not let a form go.
  void addComplaint(const PageObject& field, std::vector<std::string>& notes);
  struct Opening;
  void started(Connection& connection);
  void event(const Connection::Event& event);
  void quitWhenIdle();
  std::string readFile(const std::string& path) const;
  void closeUnused(const std::string& tab);
  bool holdsHidden(const std::string& tab);
  /// From now on nothing reads what the field holds: the one way to hide it, whoever has put something into it.
  void hide(const std::string& tab, const PageObject& field);
  /// Hides the fields of a page in which an agent's last step has opened a hidden value. Whether there were any.
  bool hideOpened(const std::string& tab, const PlimCore::AXSnapshot& page);
  /// The same of the fields that are known, and the one with the focus, before anything of them is told.
  bool checkTexts(const std::string& tab);
  /// An agent's step begins in the tab: the text that it puts in, or the element that it presses.
  void beginStep(const std::string& tab, std::string written = {}, const Place& pressed = {});
  /// Refuses a step that could save a text in which an agent has left a value open: the page would show it.
  void checkWhole(const std::string& tab);
  /// Whether a key, or a text that is typed, may press something or send what its field holds.
  bool maySend(const std::string& tab, const PlimCore::KeyMeaning& key, const std::string& text);
  bool selectsPartOfValue(const std::string& tab);
  /// An element of an outline, or the one with the focus, with its tab.
  std::pair<std::string, std::optional<PageObject>> field(const std::string& element, const Place& tab);
  /// The field that the page waits with for a file, and its tab. Throws when it does not wait.
  std::pair<std::string, PageObject> fieldWaiting(const Place& tab);

  const Services services_;
  Chrome chrome_;
  Tabs tabs_;
  PageReader reader_;
  PageTexts texts_;
  Hands hands_;
  PageClipboard clipboard_;
  TabWatch watch_;
  Stops stops_;
  LocalPages local_;
  QuietPages quiet_;
  TabPasskeys passkeys_;
  Base::Monitor openingMonitor_;
  int opening_ GUARDED_BY(openingMonitor_) = 0;  // so many are opening a page
  Base::Task idle_;                              // ends first
};

}  // namespace PlimBrowserEngine
