#pragma once

#include <cstdint>
#include <string_view>

namespace Desktop {

/// What the programs of a toolkit do in a way of their own. What is not said of one it does as most do.
struct Habits {
  std::string_view toolkit;  ///< as its programs call it
  std::string_view since;    ///< the first version that has them: "4.10"
  bool isBrowser = false;    ///< and has web pages in its windows

  // Texts.
  int32_t endOfText = -1;       ///< what stands for it when a text is asked for
  bool countsInUTF16 = false;   ///< places in texts; others count code points, and bytes of what is inserted
  bool setsNoContents = false;  ///< answers that it set those of a field, and does not, or leaves some of the old ones
  bool writesNoFields = false;  ///< answers that it changed the text of a page's field, and leaves it as it is
  bool refillsFields = false;   ///< one for a file's name takes no empty text, and its dialog chooses the folder then
  bool prefersChosenFile = false;   ///< a dialog behind takes the file chosen in its list, whatever its field says
  bool tellsPasswords = false;      ///< what was typed into a field that shows dots, which it calls a plain one
  bool datesTakeNoNumber = false;   ///< their parts answer that they took it
  bool paragraphsHoldWords = true;  ///< a text of their own, and no name or elements in it
  bool boxesHoldWords = false;      ///< the same of sections, cells and labels, as in web pages

  // Names.
  /// Of a button its own and that of the label in it. Where there is none, it gives that of the class.
  bool joinsNames = false;
  bool writesNamesAsPages = false;  ///< what shows beside the pointer comes with its tags
  bool describesByHints = false;    ///< what describes a field is the text that stands in it while it is empty
  bool hasAttributes = true;        ///< that tell more of an element
  bool hidesWordsOfItems = false;   ///< those of menus name the label that has them, which has no name either
  bool titlesLongTexts = false;     ///< a text that is a whole page of a wizard has the page's title as its name

  // What elements are.
  bool ticksAreCells = false;         ///< a box to tick in a list is a cell without words, which can be toggled
  bool tellsOnlyTicks = false;        ///< a box without a tick looks like a cell without a box
  bool tabsArePages = false;          ///< and cannot be pressed where the tabs are hidden
  bool tellsEditable = false;         ///< which fields take text
  bool callsNumbersReadOnly = false;  ///< fields for them
  bool focusesTabInFront = false;     ///< says so of it, wherever the keyboard is

  // What shows.
  bool tellsWhatShows = false;        ///< also of what is scrolled out of sight
  bool hiddenHasNoPlace = false;      ///< so only that tells what is drawn
  bool scrolledHasPlace = false;      ///< also where what is hidden has none
  bool hiddenRowsHavePlaces = false;  ///< those scrolled out of sight, some of which even say that they show
  bool movesPanelsAway = false;       ///< those that lie behind another, out of the window
  bool boxesTellNothing = false;      ///< nor do those between a window and a page of another process in it
  bool tellsPagesBehind = false;      ///< as if they still showed, when another took their place
  bool listsHiddenPages = false;      ///< of tabs that are not in front
  bool listsChoiceTwice = false;      ///< that of a closed list also as its only item
  bool listsClosedBoxes = false;      ///< those to tick in a closed menu
  bool listsBackwards = false;        ///< boxes and tables list what they hold as it was put in, often the last first

  // Menus.
  bool listsOnlyOpenMenus = false;  ///< and their items do not say that they show
  bool itemsTellNothing = false;    ///< whether they show; those of closed menus have no place, or that of before
  bool menusWantOpening = false;    ///< they hide entries, and some have none before

  // Windows.
  bool keepsClosedWindows = false;   ///< and takes a press in them
  bool listsOtherWindows = false;    ///< some that are hidden, and not the dialogs that another toolkit makes for it
  bool mayTellNoActive = false;      ///< window, or not while a menu is open
  bool activeBehindDialogs = false;  ///< a window goes on calling itself so
  bool focusesClosedRows = false;    ///< rows go on calling themselves focused where their list is not, or not open
  bool focusRaises = false;          ///< whoever gives an element the keyboard brings its window to the front
  bool tellsArmedButtons = false;    ///< those of a dialog that a key chose, a moment before they act

  // Places.
  bool tellsPlacesInWindow = false;  ///< and leaves its shadow out of the size
  bool tellsNoWindowPlace = false;   ///< though those of all that lies in it
  bool tellsNoPopupPlace = false;    ///< popovers and menus are windows of their own
  /// Of what lies in a popover, as if that began where its holder does. Others count on from the window.
  bool countsFromHolder = false;
  bool countsPagesTwice = false;  ///< the place of a page in those of all that lies in it
  /// Without the room that each box leaves around what it holds: all of it lies up to 30 points further right and down.
  bool tellsRoughPlaces = false;
  bool knowsWhatLiesAt = true;    ///< a place; others answer with what is hidden there
  bool pagesCountPixels = false;  ///< what is around them counts in points of several pixels
  int stepsOfFactor = 4;          ///< how finely it can enlarge all that it shows: 1 for whole factors alone
  bool followsLetters = false;    ///< enlarges by their size, which is set in dots for an inch

  // Acts.
  double pressLasts = 0;         ///< seconds for which a button looks pressed, and does not tell when that is over
  bool tellsPresses = false;     ///< until the button has acted
  bool pressesRows = false;      ///< others open them, or select them without choosing them
  bool boxesMayNotHear = false;  ///< a press of one to tick may go unheard by the program
  bool itemsMayNotHear = false;  ///< those of lists get a mark, and the program hears of nothing
  bool scrollsByFocus = false;   ///< only to what gets the keyboard
};

/// Those of a toolkit that calls itself so, in that version: "4.18.6".
const Habits& habitsNamed(std::string_view toolkit, std::string_view version);

/// For as long as nobody has asked a program for its toolkit.
extern const Habits unknownHabits;

}  // namespace Desktop
