#include "Desktop/Accessibility/Habits.h"

#include <algorithm>
#include <iterator>

namespace Desktop {

namespace {

constexpr Habits gtk3{
    .toolkit = "gtk",
    .titlesLongTexts = true,
    .ticksAreCells = true,
    .tabsArePages = true,
    .tellsEditable = true,
    .hiddenHasNoPlace = true,
    .boxesTellNothing = true,
    .listsBackwards = true,
    .menusWantOpening = true,
    .focusRaises = true,
    .tellsArmedButtons = true,
    .stepsOfFactor = 1,
    .scrollsByFocus = true,
};

/// The forerunner of GTK 3, which differs in little.
constexpr Habits gtk2 = [] {
  Habits its = gtk3;
  its.toolkit = "GAIL";
  its.itemsTellNothing = true;
  its.mayTellNoActive = true;
  its.tellsNoPopupPlace = true;
  return its;
}();

constexpr Habits gtk4{
    .toolkit = "GTK",
    .endOfText = INT32_MAX,
    .setsNoContents = true,
    .tellsPasswords = true,
    .joinsNames = true,
    .hiddenHasNoPlace = true,
    .scrolledHasPlace = true,
    .tellsPagesBehind = true,
    .listsOnlyOpenMenus = true,
    .keepsClosedWindows = true,
    .mayTellNoActive = true,
    .tellsPlacesInWindow = true,
    .tellsNoPopupPlace = true,
    .stepsOfFactor = 1,
    .pressLasts = 0.25,
};

constexpr Habits qt{
    .toolkit = "Qt",
    .countsInUTF16 = true,
    .setsNoContents = true,
    .refillsFields = true,
    .prefersChosenFile = true,
    .writesNamesAsPages = true,
    .describesByHints = true,
    .hasAttributes = false,
    .tellsOnlyTicks = true,
    .tellsEditable = true,
    .callsNumbersReadOnly = true,
    .focusesTabInFront = true,
    .tellsWhatShows = true,
    .hiddenRowsHavePlaces = true,
    .movesPanelsAway = true,
    .focusesClosedRows = true,
    .followsLetters = true,
    .tellsPresses = true,
    .boxesMayNotHear = true,
};

constexpr Habits java{
    .toolkit = "J2SE-access-bridge",
    .boxesHoldWords = true,
    .listsClosedBoxes = true,
    .tellsNoWindowPlace = true,
    .itemsMayNotHear = true,
};

constexpr Habits chromium{
    .toolkit = "Chromium",
    .isBrowser = true,
    .datesTakeNoNumber = true,
    .paragraphsHoldWords = false,
    .tellsWhatShows = true,
    .listsOtherWindows = true,
    .activeBehindDialogs = true,
    .pagesCountPixels = true,
    .pressesRows = true,
};

/// That of Firefox.
constexpr Habits gecko{
    .toolkit = "Gecko",
    .isBrowser = true,
    .writesNoFields = true,
    .boxesHoldWords = true,
    .tellsWhatShows = true,
    .listsHiddenPages = true,
    .listsChoiceTwice = true,
};

/// Office programs have one of their own, for example.
constexpr Habits other{.boxesHoldWords = true};

constexpr Habits all[] = {gtk3, gtk2, gtk4, qt, java, chromium, gecko};

}  // namespace

const Habits unknownHabits{.boxesHoldWords = true, .boxesTellNothing = true};

const Habits& habitsNamed(std::string_view toolkit) {
  const auto* its = std::ranges::find(all, toolkit, &Habits::toolkit);
  return its == std::end(all) ? other : *its;
}

}  // namespace Desktop
