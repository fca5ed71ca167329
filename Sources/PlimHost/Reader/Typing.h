#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "Desktop/Accessibility/Element.h"

namespace plim_host {

class AXReader;

/// Typing into fields without the keyboard, and whether a key had its effect.

/// Puts the text in place of the selection. False when the field takes none, or shows no change within `wait` seconds.
/// Throws TargetError when its program did not answer, so that the text may still come.
bool insert(AXReader& reader, std::string_view text, const Desktop::Element& into, double wait);
/// The same in the element that has the keyboard.
bool insert(AXReader& reader, std::string_view text, double wait);
/// False unless the element holds a text of several lines.
bool insertLineBreak(AXReader& reader, const Desktop::Element& into);

/// What the element that has the keyboard takes.
struct Typing {
  bool text = false;   ///< without keys
  bool lines = false;  ///< it holds several, so that a line break stays in it
};
Typing typingInFront(AXReader& reader);

/// Whether a text has to come from the keyboard: a formula or a line break that is put into a cell or a page without
/// keys stays mere characters there.
bool wantsKeys(const AXReader& reader, const Desktop::Element& element, std::string_view text);
/// The same for the element that has the keyboard.
bool wantsKeys(const AXReader& reader, std::string_view text);

/// The most characters that are put into a text at once: a program that is busy for long with them looks hung.
constexpr int64_t longPiece = 2000;
/// Whether the element holds a text of several lines, which takes line breaks like any other character.
bool takesLines(AXReader& reader, const Desktop::Element& element);
/// Puts the beginning of a text, as far as the field takes it as text, into it, and gives its length in bytes. 0 as
/// with `insert`. In one piece a field that completes what one types cannot come between.
size_t insertMuch(AXReader& reader, std::string_view text, const Desktop::Element& into, double wait);

/// Selects all of a field of one line that selected its text but for an ending with which `text` ends too, as dialogs
/// do with a file's name: the ending would stand there twice.
void selectEnding(AXReader& reader, std::string_view text);

/// Whether the field that has the keyboard has put more behind the text that was just typed, selected, to complete it.
/// Fields for paths and addresses look for what fits, which is waited for a moment.
bool isCompleted(AXReader& reader, std::string_view text);

/// Stands for the element that has the keyboard, its selection and the length of its text; missing when there is none.
std::optional<std::string> caret(AXReader& reader);
/// Whether a cell has the keyboard, as in a sheet.
bool isInCell(AXReader& reader);
/// Whether it is one of a spreadsheet, which completes a word to one that stands in its column.
bool isInSpreadsheet(AXReader& reader);
/// How much of a text can be typed into a sheet before another cell has to have the keyboard. Where nothing is edited a
/// tab or return only leads on, and what follows at once would go into the cell before.
size_t untilNextCell(std::string_view text);
/// Waits until a cell has the keyboard and the caret is another. False when that takes longer than `wait` seconds.
bool awaitCell(AXReader& reader, const std::optional<std::string>& from, double wait);
/// How much of a text ends what is being edited, as in the line in which sheets have one write: the rest goes into
/// cells. 0 where that makes no difference.
size_t untilCells(std::string_view text);
/// Waits until the caret is another or a dialog has acted on the key, `wait` seconds at most. A table or terminal that
/// has none is not waited for: it takes all of a text from the keyboard, in order.
void settle(AXReader& reader, const std::optional<std::string>& from, double wait);

/// A key or a press may bring up a field a moment later, as file managers do for the name of a new folder. As long as a
/// list or a button has the keyboard, which would take a text for something else, this waits for it until `end` on the
/// monotonic clock.
void awaitField(AXReader& reader, double end);

/// Whether a list has the keyboard, or what lies in one; cells of a spreadsheet take text.
bool isInList(AXReader& reader);

/// Whether a button or a box to tick has the keyboard, which a text would press.
bool isOnButton(AXReader& reader);

/// Where the caret or the selection begins in the text that has the keyboard, in code points; missing when it has none.
std::optional<int64_t> caretPlace(AXReader& reader);
/// Waits until the caret has come that far or does not go on, `wait` seconds at most: browsers show the effect of many
/// keys late and at once.
void awaitCaret(AXReader& reader, int64_t place, double wait);

}  // namespace plim_host
