#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "Desktop/Accessibility/Element.h"
#include "Desktop/Geometry.h"
#include "PlimCore/Actions/Action.h"

namespace plim_host {

class AXReader;

/// Acts on elements by their ids. Each throws a PlimCore::AgentError when nothing was done or its end is unknown.

/// Presses the element; gives the point to click instead when it cannot be pressed without the pointer.
std::optional<Desktop::Point> click(AXReader& reader, const std::string& id, PlimCore::MouseButton button,
                                    int64_t count);
/// Some fields take what they hold only when the keyboard leaves them, as a person's click on a button makes it. Gives
/// the point to click of a button beside a field that has the keyboard; missing for all else.
std::optional<Desktop::Point> buttonToClick(AXReader& reader, const std::string& id);
/// Whether the element itself can be pressed.
bool canPress(AXReader& reader, const Desktop::Element& element);
/// Its middle, when its application is in front and nothing covers that point.
Desktop::Point center(AXReader& reader, const std::string& id);
/// Where the wheel brings an element nearer that is scrolled out of its list, and how far it has to go.
struct Away {
  Desktop::Point at;
  double dx = 0, dy = 0;
};
/// Missing for what is in sight, or cannot be brought there by the wheel. Scrolls it itself where its program can.
std::optional<Away> scrolledAway(AXReader& reader, const std::string& id);

/// Also for "focused", the element that has the keyboard. Of a pop-up button the value is one of its choices. Throws
/// ChoiceNotTaken when it has that choice and does not take it so. `staysBehind`: its window does not come to the
/// front.
void setValue(AXReader& reader, const std::string& id, const std::string& value, bool staysBehind = false);

/// The application of an element whose window has the keyboard.
std::optional<Desktop::Element> activeApplication(AXReader& reader, const Desktop::Element& element);

/// Gives the keyboard to the field of one line whose value is to be set, if it is in the window with the keyboard;
/// gives the point to click instead when it gets it from nothing else, as in GTK 4.
std::optional<Desktop::Point> fieldToClick(AXReader& reader, const std::string& id);

/// How a pop-up button that has the keyboard takes a choice from there.
struct ChoiceKeys {
  std::string app;
  bool takesLetters = false;  ///< those that the choice begins with
  int64_t down = 0;           ///< how often the key "down" leads to it; "up" when negative
};
/// Gives the keyboard to a pop-up button; missing when it does not get it.
std::optional<ChoiceKeys> focusChoice(AXReader& reader, const std::string& id, const std::string& value);
bool hasChoice(AXReader& reader, const std::string& id, const std::string& value);

/// Opens the list of a pop-up button that tells its choices only then, as those of GTK 4 do, and gives the place to
/// press for one of them; missing where no such list opens. Throws when the choice is not in it.
std::optional<Desktop::Point> openChoice(AXReader& reader, const std::string& id, const std::string& value);

/// A field that has the keyboard and waits for text from there.
struct TypedField {
  std::string app;
  bool selected = false;  ///< what is typed takes the place of all its text
};
/// Browsers take text for their fields from the keyboard alone. Gives such a field the keyboard; missing for a field
/// whose value can be set, or that cannot hold `value`.
std::optional<TypedField> focusTypedField(AXReader& reader, const std::string& id, const std::string& value);

/// Selects a field's text. False unless all of it is selected then, or it has none.
bool selectAll(AXReader& reader, const Desktop::Element& field);

/// Whether a field certainly holds no text; `id` as with `setValue`.
bool isEmpty(AXReader& reader, const std::string& id);

}  // namespace plim_host
