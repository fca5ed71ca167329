#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <limits>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Desktop/Accessibility/Element.h"
#include "Desktop/Code.h"
#include "Desktop/Geometry.h"

namespace Desktop {

class Windows;

/// What an element is and shows.
struct Properties {
  Code code = Code::ok;            ///< `gone` or `noAnswer` when the element could not be read; all else is then empty
  std::string role = "AXUnknown";  ///< "AXButton", "AXTextField" …
  std::optional<std::string> subrole;
  std::string title;
  std::string description;  ///< a walk asks for it only where there is no title
  std::string placeholder;
  /// The text of a field, the choice of a pop-up button, the number of a slider, the level of a heading, "0" or "1"
  /// for a box to tick.
  std::optional<std::string> value;
  std::optional<bool> enabled;  ///< missing when it cannot be told
  bool focused = false;
  bool selected = false;
  bool readOnly = false;  ///< a field of one line that takes no text, as one beside a calendar
  std::optional<Rectangle> frame;
  std::optional<std::string> identifier;
  bool concealed = false;  ///< it reads as a password field, and is none
  std::string plainRole;   ///< of a concealed one: what its program calls it
  bool loading = false;    ///< more of it is still to come, as of a page
  bool answered = true;    ///< the program told all of this in time; of a walk the tree says so

  /// The first of title, description and placeholder that is not empty.
  const std::string& label() const;
  /// What the element itself is, concealed or not: how it takes texts and keys goes by that.
  const std::string& ownRole() const { return concealed ? plainRole : role; }
};

/// Where the keyboard is in a program.
struct Focus {
  struct Part {
    Element element;
    Properties properties;
  };
  Code code = Code::ok;
  std::optional<Part> window;   ///< missing for a program that is behind
  std::optional<Part> element;  ///< what has the keyboard when the program is in front
  size_t windows = 0;           ///< how many the program has
  bool answered = true;         ///< the program told all of this in time
};

/// Elements with what is inside of them, each element once, in the order in which a person reads: an element, then all
/// that it holds, then the next.
struct Tree {
  struct Node {
    Element element;
    Properties properties;
    size_t level = 1;     ///< 1 for the elements that the walk began with
    size_t children = 0;  ///< how many the element has, whether or not they are among the nodes
    size_t rowsAway = 0;  ///< how many rows of a list are left out since they are scrolled out of sight
    size_t columnsAway = 0;
  };
  std::vector<Node> nodes;
  size_t repeats = 0;    ///< how often an element was listed again under another parent
  bool cut = false;      ///< a limit left out elements, other than by `childrenEach` and `meeting`
  bool answered = true;  ///< false when a program did not tell all in time: elements, or what they show, may be missing
};

/// Where a walk ends, and what it asks for.
struct Walk {
  static constexpr size_t all = std::numeric_limits<size_t>::max();

  size_t levels = all;
  size_t elements = all;  ///< the elements that the walk begins with are always read
  size_t childrenEach = all;
  std::optional<Rectangle> meeting;  ///< leaves out elements whose frame lies outside of it, with all they hold
  double seconds = std::numeric_limits<double>::infinity();
  /// Leaves out names, but for the words of texts, and frames: two thirds of the questions tell whether something was
  /// done to a window.
  bool contentsOnly = false;
};

/// What a search found.
struct Matches {
  std::vector<Element> elements;
  bool whole = true;  ///< all was looked through
};

struct MenuItem {
  Element element;
  std::string title;            ///< empty for a separator
  std::optional<bool> enabled;  ///< missing when it cannot be told
  std::string key;              ///< what is pressed to choose it, without modifiers; empty when there is nothing
  int modifiers = 0;            ///< 1 shift, 2 option, 4 control, 8 no command key
  std::optional<Element> submenu;
  bool keepsMenu = false;  ///< its menu waits for a click or for Escape when it was pressed from here
  /// Its menus want to be opened on the way to it: some have no items before, and a field that had the keyboard does
  /// not know of it any more when an item was pressed in a closed one.
  bool wantsOpening = false;
  std::optional<bool> on;  ///< whether it is ticked; missing for an item that never is
};

/// A part of a text, counted in code points.
struct TextRange {
  int64_t from = 0, length = 0;
  bool operator==(const TextRange&) const = default;
};

/// Reads and works other programs through the desktop's accessibility service, without pointer and keys. Any thread.
///
/// A call waits for no answer longer than the time limit. After a program let it pass, its elements read as `noAnswer`
/// at once for as long again, until it answers; then it is waited for anew. Other programs are never slower for it.
/// Where the desktop has no such service every call says so at once, and it is looked for again later.
class Accessibility {
 public:
  virtual ~Accessibility() = default;

  /// Whether the service can be reached.
  virtual bool trusted() = 0;
  /// Whether programs told in time all that `look` asks them.
  virtual bool isTold(const std::function<void()>& look) = 0;

  // Programs and windows.

  /// Missing for our own process and for programs that do not show themselves.
  virtual std::optional<Element> application(int32_t pid) = 0;
  virtual std::optional<int32_t> pid(const Element& element) = 0;
  /// Also open menus and lists of choices that lie in no other window.
  virtual Reply<std::vector<Element>> windows(const Element& application) = 0;
  virtual Reply<std::optional<Element>> focusedWindow(const Element& application) = 0;
  /// The element that has the keyboard when its program is in front.
  virtual Reply<std::optional<Element>> focused(const Element& application) = 0;
  /// Both with what they show, all asked at once.
  virtual Focus focus(const Element& application) = 0;
  /// Of a window or an application.
  virtual Reply<std::optional<Element>> menuBar(const Element& of) = 0;
  /// Whether the window is a dialog that will act on one of its buttons in a moment, because a key chose it.
  virtual bool isActing(const Element& window) = 0;
  /// The window that an element lies in.
  virtual Element windowAround(const Element& element) = 0;
  /// Whether that window is closed, though its program still takes what one does in it.
  virtual bool isInClosedWindow(const Element& element) = 0;
  /// The number of a window element in `Windows`.
  virtual std::optional<uint32_t> windowNumber(const Element& window) = 0;
  /// Of each its number, for a fraction of the questions of one after the other.
  virtual std::vector<std::optional<uint32_t>> windowNumbers(const std::vector<Element>& windows) = 0;

  // Reading.

  /// To be called before rows of a window are told of or worked on: some programs name them by what stood in their
  /// place before they were sorted anew, and name them anew here. `noAttribute` for all others, `noAnswer` when names
  /// may still be old. With `sparesMany` rows keep their names where several are selected, as who goes on to select
  /// them from the keyboard would begin anew.
  virtual Code renewNames(const Element& /*inside*/, bool /*sparesMany*/) { return Code::noAttribute; }
  /// From now on the element reads as a password field, whatever its program calls it, with the whole text that it is a
  /// part of.
  virtual void conceal(const Element& /*element*/) {}
  /// Until that time on the monotonic clock the element is concealed once `isOpen` says so of the text in it, before
  /// anything else of its program is read.
  virtual void watch(const Element& /*element*/, std::function<bool(const std::string& text)> /*isOpen*/,
                     double /*until*/) {}
  /// What the program copied in that time counts as concealed. A time told before ends where this one begins.
  virtual void concealCopies(int32_t /*pid*/, double /*from*/, double /*to*/) {}
  /// Whether the program had something concealed at that time, on the monotonic clock. What is gone counts until this
  /// was asked.
  virtual bool concealed(int32_t /*pid*/, double /*at*/) { return false; }
  /// As many properties as elements, in their order.
  virtual std::vector<Properties> read(const std::vector<Element>& elements) = 0;
  Properties read(const Element& element);
  /// The same without their places, which take two more rounds of questions.
  virtual std::vector<Properties> readContents(const std::vector<Element>& elements) = 0;
  Properties readContents(const Element& element);
  virtual Tree walk(const std::vector<Element>& from, const Walk& limits) = 0;
  /// What is inside an element and shown. The contents of closed menus are `menuItems`.
  virtual Reply<std::vector<Element>> children(const Element& element) = 0;
  virtual Reply<std::optional<Element>> parent(const Element& element) = 0;
  /// The innermost element there.
  virtual Reply<std::optional<Element>> at(const Element& application, Point point) = 0;
  /// At most `most` elements that show and whose name holds the text, in whatever case, of all that the elements hold:
  /// also where a walk would be cut, as behind the first thousands of a page.
  virtual Matches search(const std::vector<Element>& from, std::string_view text, size_t most, double seconds) = 0;
  /// The address of the page that an "AXWebArea" shows.
  virtual Reply<std::string> pageAddress(const Element& area) = 0;
  /// The items of a menu bar or of a submenu, open or not.
  virtual Reply<std::vector<MenuItem>> menuItems(const Element& menu) = 0;
  /// One of them, without its place among the others: whether its menu stays open or wants opening is not told.
  virtual MenuItem menuItem(const Element& item) { return {.element = item}; }

  // Acting. Nothing is done twice: after `noAnswer` the act may have happened.

  /// "AXPress", "AXConfirm", as far as the element has them.
  virtual std::vector<std::string> actions(const Element& element) = 0;
  /// `ok` also when the program took the action and is still busy with it, as with a dialog that it brought up.
  virtual Code perform(const Element& element, std::string_view action) = 0;
  /// Whether a press may go unheard by the program, as those of some boxes to tick and items, while a click does not.
  virtual bool mayGoUnheard(const Element& element) = 0;
  /// Makes one of what a pop-up button offers its choice, counted from 0, where the choices themselves take no press.
  virtual Code choose(const Element& button, size_t choice) = 0;
  /// Gives it the keyboard within its window. That comes to the front for it when another window of its program has the
  /// keyboard, unless `staysBehind`.
  virtual Code setFocused(const Element& element, bool staysBehind = false) = 0;
  /// Whether its program tells places too roughly for the pointer to be sure. It takes no `setFocused` either.
  virtual bool placesAreRough(const Element& /*element*/) { return false; }
  /// Scrolls what lies around the element until it is in view, as far as its program can: `noValue` when it is not.
  virtual Code reveal(const Element& element) = 0;

  // Text.

  /// Fields, and sliders and the like, which take numbers.
  virtual bool canSetValue(const Element& element) = 0;
  /// Of what holds a number `notTaken` when it has another one then.
  virtual Code setValue(const Element& element, std::string_view text) = 0;
  /// Whether the element's value is a number, as of a slider or a field with arrows.
  virtual bool isNumber(const Element& element) = 0;
  /// Whether the field is one to write a choice in, which counts once Return is pressed there.
  virtual bool holdsChoice(const Element& field) = 0;
  /// For who is about to fill in a password. An empty field that shows dots may look like a plain one: a letter is put
  /// in and taken out again, and from then on it reads as what it is.
  virtual void tryLetter(const Element& /*field*/) {}
  /// Fields alone.
  virtual bool canInsert(const Element& element) = 0;
  /// Puts the text in place of the selection, with the caret behind it.
  virtual Code insert(const Element& element, std::string_view text) = 0;
  /// The selected part, or the place of the caret with a length of 0.
  virtual Reply<std::optional<TextRange>> selection(const Element& element) = 0;
  virtual Code select(const Element& element, TextRange range) = 0;
  virtual Reply<std::optional<int64_t>> length(const Element& element) = 0;
  virtual Reply<std::optional<Rectangle>> bounds(const Element& element, TextRange range) = 0;

  // Web pages of browsers.

  /// What a browser calls the parts of the box of its own in which the element lies, whatever the person's language:
  /// "PermissionPromptBubbleBaseView" where it asks for a page. None for what lies in a page or in the window itself.
  virtual std::vector<std::string> boxNames(const Element& /*element*/) { return {}; }
  /// Whether the program of the element is made of pages, as browsers are, by the way in which it draws.
  virtual bool drawsPages(const Element& /*element*/) { return false; }
  /// Asks a browser to show its pages to accessibility.
  virtual Code exposeWeb(int32_t pid) = 0;
};

/// `timeout`: seconds that one answer of another program may take. The first call turns the service on, and some
/// programs show themselves only when they start after that: make one when the host starts.
std::unique_ptr<Accessibility> makeAccessibility(double timeout, Windows& windows);

}  // namespace Desktop
