#pragma once

#include <string>
#include <utility>
#include <vector>

#include "PlimBrowserEngine/Acting/PressGuard.h"
#include "PlimCore/Actions/Action.h"
#include "PlimProtocol/Messages/Browser.h"

namespace PlimBrowserEngine {

struct PageKey;

/// Does in pages what a person's hands would do. Each call returns as soon as the page has the input; it throws what
/// the agent reads, or TabStopped when the page is held up meanwhile. Any thread, one at a time for a tab.
class Hands {
 public:
  /// What the hands do, for whoever watches; called as each step begins.
  using Told = std::function<void(const PlimProtocol::BrowserPointer&)>;

  Hands(Tabs& tabs, PageReader& reader, const PlimCore::BrowserPolicy& policy, Told told)
      : tabs_(tabs), reader_(reader), policy_(policy), told_(std::move(told)) {}

  using Found = PageReader::Found;

  void click(const Found& element, PlimCore::MouseButton button, int64_t count);
  void hover(const Found& element);
  void scroll(const Found& element, double dx, double dy);
  void drag(const Found& from, const Found& to);
  void setValue(const Found& element, const std::string& value);
  void type(const std::string& tab, const std::string& text);
  /// A field that a text went into, with what it held before.
  struct Typed {
    PageObject field;
    std::string before;
  };
  /// The last one of a tab, given once.
  std::optional<Typed> typed(const std::string& tab);
  void key(const std::string& tab, const PlimCore::KeyCombo& combo);
  /// The same for the person's own hands: a text, and a key by its name.
  void insert(const std::string& tab, const std::string& text);
  void press(const std::string& tab, const std::string& key) { press(tabs_.at(tab).session, key, 0); }
  /// The person or a sign-in has moved the keyboard: it need not be in the field that an agent clicked.
  /// True when one had been clicked and no key pressed since.
  bool forget(const std::string& tab);
  /// What has the keyboard, for a text. Throws when that is not what its agent clicked: a frame of another site took
  /// the keyboard, or the page has signed out and wants an account.
  PageObject fieldInUse(const std::string& tab);
  void attach(const std::string& tab, const PageObject& field, const std::vector<std::string>& paths);
  /// Throws when it takes no files, or not so many.
  void checkTakes(const PageObject& field, size_t files);

  /// An event of the browser: a drag that the page has begun.
  void event(const Connection::Event& event);

 private:
  struct Point {
    double x, y;
    bool isCovered;  ///< by something else
    bool isFrame;    ///< another page is shown there, which the element holds
    bool isAway;     ///< it is out of sight
  };

  using Pointer = PlimProtocol::BrowserPointer;
  void tell(const std::string& tab, Pointer::Kind kind, int64_t count);
  void tell(const std::string& tab, Pointer::Kind kind, Point at, std::optional<Point> to = {}, Point wheel = {0, 0});

  /// Brings the element into sight, as `Scripts::aim` says, and gives a place of it on its tab's page. Throws when a
  /// press would not reach it.
  Point aim(const Found& element, bool toPress, std::string_view sight = "center");
  /// The same for a press, with some patience for what lies over it, such as a menu that fades out.
  Point reach(const Found& element, std::string_view sight = "center");
  /// With a little patience. Throws when it stays disabled.
  void waitUntilEnabled(const Found& element);
  /// Until the browser gives the pointer to the element's frame, or with `isInside` to the page that the element shows
  /// there. It finds frames of other sites by what it has drawn, and what is done on a new one would go to the page
  /// around it.
  void waitForFrame(const Found& element, Point at, bool isInside);
  /// Where on the tab's page a point lies that a script found in the element's frame, once the pointer reaches it
  /// there.
  Point outOf(const Found& element, const Base::JSON& inside, bool toPress);
  static Connection::Step mouse(std::string_view type, Point at, std::string_view button = "none", int64_t count = 0);
  /// Plays steps of the mouse on the element, or on nothing.
  PressGuard::End play(const Found& element, Point at, PressGuard::Way way, std::vector<Connection::Step> steps);
  void press(const std::string& session, std::string_view key, int64_t modifiers);
  void press(const std::string& session, const PageKey& key, int64_t modifiers);
  /// A text as single keys, all or none of them, as long as the element's page has the keyboard. `isLast`: no Return or
  /// Tab comes behind it.
  void pressAll(const PageObject& element, const std::string& page, const std::string& text, bool isLast = true);
  /// Rests as `Scripts::rest` or `Scripts::settled` says, unless its page went on.
  void rest(const PageObject& element, std::string_view script, Base::JSON::Array arguments = {});
  /// Tab, out of the browser's own field for a date: it has one for each part and for its button.
  void leaveDate(const PageObject& field, const std::string& page);
  /// A text without line breaks, as a part of a longer one.
  struct Piece {
    bool isFirst, isLast;
  };
  /// As `Scripts::fieldKind` says; "no" for what is gone.
  std::string kindOf(const PageObject& element);
  void remember(const Found& element, std::string kind);
  /// As `Scripts::takes` says. Throws for what takes no text.
  std::string howItTakes(const PageObject& field);
  /// Puts it into what has the keyboard: `field`, or what that has passed it on to, which is `field` then.
  /// True where that opened a cell of a sheet.
  bool enter(const std::string& tab, PageObject& field, std::string text, Piece piece);
  /// Types the first letter as a key where `Scripts::isUnseen` says so; `field` is what has the keyboard then.
  bool beginUnseen(const std::string& tab, PageObject& field, std::string& text);
  /// False when the field has lost the keyboard: then nothing was put in.
  bool putInto(const PageObject& field, const std::string& page, const std::string& text, bool isLast);
  /// What has the keyboard, with a little patience for a page that passes it on.
  PageObject focused(const std::string& tab);
  std::optional<PageObject> awaitFocus(const std::string& tab);
  /// How a value was set.
  struct Set {
    bool isTaken;          ///< the field held something right after it
    std::string was;       ///< what it held before
    bool isTried = false;  ///< as single keys too
  };
  /// Looks whether the page has kept the value that was set.
  void checkKept(const Found& element, const std::string& value, const Set& set);
  /// Many pages check a text, or drop it, only when its field is left: the agent hears of that with its next step.
  void watchLeaving(const std::string& tab, const PageObject& field);
  void tellOfLeft(const std::string& tab);
  bool goThroughHistory(const std::string& session, const PlimCore::KeyCombo& combo);

  Tabs& tabs_;
  PageReader& reader_;
  const PlimCore::BrowserPolicy& policy_;
  const Told told_;
  Base::Monitor monitor_;
  std::map<std::string, Base::JSON> drags_ GUARDED_BY(monitor_);                // what is dragged, by the session
  std::map<std::string, std::vector<PageObject>> filled_ GUARDED_BY(monitor_);  // by the tab, until they are left
  std::map<std::string, Typed> typed_ GUARDED_BY(monitor_);                     // by the tab
  struct Clicked {
    PageObject element;
    std::string kind;  ///< when it was clicked
  };
  std::map<std::string, Clicked> clicked_ GUARDED_BY(monitor_);  // by the tab, as long as no key was pressed since
};

}  // namespace PlimBrowserEngine
