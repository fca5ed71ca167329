#include "Desktop/Accessibility/Habits.h"

#include <algorithm>
#include <iterator>
#include <vector>

#include "Base/Text/Text.h"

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
    .listsBackwards = true,
    .listsOnlyOpenMenus = true,
    .keepsClosedWindows = true,
    .mayTellNoActive = true,
    .tellsPlacesInWindow = true,
    .tellsNoPopupPlace = true,
    .countsFromHolder = true,
    .stepsOfFactor = 1,
    .pressLasts = 0.25,
};

/// It tells what shows, and less of places.
constexpr Habits newGTK4 = [] {
  Habits its = gtk4;
  its.since = "4.10";
  its.hidesWordsOfItems = true;
  its.tellsPagesBehind = false;
  its.countsFromHolder = false;
  its.countsPagesTwice = true;
  its.tellsRoughPlaces = true;
  its.knowsWhatLiesAt = false;
  return its;
}();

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
    .menusWantOpening = true,
};

/// Office programs have one of their own, for example.
constexpr Habits other{.boxesHoldWords = true};

/// Of a toolkit the newest first.
constexpr Habits all[] = {gtk3, gtk2, newGTK4, gtk4, qt, java, chromium, gecko};

/// Whether a version is not older than another one.
bool reaches(std::string_view version, std::string_view least) {
  const auto parts = [](std::string_view text) {
    std::vector<int64_t> all;
    for (const std::string_view each : Base::split(text, '.')) all.push_back(Base::wholeNumber(each).value_or(0));
    return all;
  };
  return parts(version) >= parts(least);
}

}  // namespace

const Habits unknownHabits{.boxesHoldWords = true, .boxesTellNothing = true};

const Habits& habitsNamed(std::string_view toolkit, std::string_view version) {
  const auto* its = std::ranges::find_if(all, [&](const Habits& each) {
    return each.toolkit == toolkit && (each.since.empty() || reaches(version, each.since));
  });
  return its == std::end(all) ? other : *its;
}

}  // namespace Desktop
