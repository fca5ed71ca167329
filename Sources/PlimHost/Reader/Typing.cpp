#include "PlimHost/Reader/Typing.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/Text/Text.h"
#include "Base/Threads/Within.h"
#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Apps/Apps.h"
#include "PlimCore/Actions/Action.h"
#include "PlimCore/Outline/CellPlace.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/Focus.h"
#include "PlimHost/Reader/Surroundings.h"

namespace plim_host {

using Desktop::Element;

namespace {

/// Selection and length of a text; missing when neither can be read.
std::optional<std::string> markOf(Desktop::Accessibility& accessibility, const Element& element) {
  auto selection = accessibility.selection(element).value;
  auto length = accessibility.length(element).value;
  if (!selection && !length) return std::nullopt;
  Desktop::TextRange range = selection.value_or(Desktop::TextRange{-1, -1});
  return fmt::format("{}:{}:{}", range.from, range.length, length.value_or(-1));
}

std::optional<Element> focused(const AXReader& reader) {
  try {
    return reader.focusedElement();
  } catch (const PlimCore::TargetError&) {
    return std::nullopt;
  }
}

}  // namespace

bool insert(AXReader& reader, std::string_view text, const Element& into, double wait) {
  Desktop::Accessibility& accessibility = reader.accessibility();
  if (!accessibility.canInsert(into)) return false;
  auto before = markOf(accessibility, into);
  Desktop::Code code = accessibility.insert(into, text);
  // Whoever is told that it did not land types it again.
  if (code == Desktop::Code::noAnswer) {
    throw PlimCore::TargetError(PlimCore::TargetError::Kind::uncertain, "the typing did not answer in time");
  }
  if (code != Desktop::Code::ok) return false;
  if (!before || wait <= 0 || text.empty()) return true;
  return Base::within(wait, reader.policy().typeKeyPoll, [&] { return markOf(accessibility, into) != before; });
}

bool insert(AXReader& reader, std::string_view text, double wait) {
  auto element = focused(reader);
  return element && insert(reader, text, *element, wait);
}

Typing typingInFront(AXReader& reader) {
  auto element = focused(reader);
  if (!element) return {};
  return {reader.accessibility().canInsert(*element), takesLines(reader, *element)};
}

bool wantsKeys(const AXReader& reader, const Element& element, std::string_view text) {
  const bool means = text.starts_with('=') || text.find_first_of("\r\n") != text.npos;
  return means && enclosing(reader, element, {"AXCell", "AXTable", "AXOutline", "AXWebArea"});
}

bool wantsKeys(const AXReader& reader, std::string_view text) {
  auto element = focused(reader);
  return element && wantsKeys(reader, *element, text);
}

bool takesLines(AXReader& reader, const Element& element) {
  return reader.accessibility().readContents(element).ownRole() == "AXTextArea";
}

bool insertLineBreak(AXReader& reader, const Element& into) {
  return takesLines(reader, into) && insert(reader, "\n", into, 0);
}

size_t insertMuch(AXReader& reader, std::string_view text, const Element& into, double wait) {
  const char* keys = takesLines(reader, into) ? "\t\b" : "\t\b\r\n";
  const std::string_view piece = Base::first(text.substr(0, text.find_first_of(keys)), longPiece);
  const bool taken = !piece.empty() && insert(reader, PlimCore::withLineFeeds(piece), into, wait);
  return taken ? piece.size() : 0;
}

void selectEnding(AXReader& reader, std::string_view text) {
  const auto field = focused(reader);
  if (!field || takesLines(reader, *field)) return;
  const auto selection = reader.accessibility().selection(*field).value;
  if (!selection || selection->from != 0 || selection->length == 0) return;
  const std::u32string value = Base::codePoints(reader.accessibility().readContents(*field).value.value_or(""));
  const std::u32string typed = Base::codePoints(text);
  const auto selected = static_cast<size_t>(selection->length);
  if (selected >= value.size() || value.size() - selected >= typed.size()) return;
  if (typed.ends_with(value.substr(selected))) reader.accessibility().select(*field, {0, std::ssize(value)});
}

namespace {

bool isCompletedNow(AXReader& reader, const Element& field, std::string_view text) {
  const auto selection = reader.accessibility().selection(field).value;
  const auto length = reader.accessibility().length(field).value;
  if (!selection || selection->length == 0 || selection->from + selection->length != length) return false;
  const std::u32string value = Base::codePoints(reader.accessibility().readContents(field).value.value_or(""));
  return value.substr(0, static_cast<size_t>(selection->from)).ends_with(Base::codePoints(text));
}

}  // namespace

bool isCompleted(AXReader& reader, std::string_view text) {
  constexpr double moment = 0.15;
  auto field = focused(reader);
  if (!field || text.empty() || text.find_first_of("\t\b\r\n") != text.npos || takesLines(reader, *field)) return false;
  if (text.find('/') == text.npos) return isCompletedNow(reader, *field, text);
  return Base::within(moment, reader.policy().typeKeyPoll, [&] { return isCompletedNow(reader, *field, text); });
}

namespace {

constexpr std::string_view noCaret = ":-", cell = ":cell";

/// A sheet may call itself focused in place of its cell.
bool isCell(const AXReader& reader, const Element& element) {
  const std::string role = reader.accessibility().readContents(element).role;
  return role == "AXCell" || role == "AXTable";
}

}  // namespace

std::optional<std::string> caret(AXReader& reader) {
  auto element = focused(reader);
  if (!element) return std::nullopt;
  auto mark = markOf(reader.accessibility(), *element);
  // The next cell of a sheet is an element of its own.
  if (!mark && isCell(reader, *element)) return std::to_string(element->hash()) + std::string(cell);
  return std::to_string(element->hash()) + (mark ? ":" + *mark : std::string(noCaret));
}

bool isInCell(AXReader& reader) {
  auto element = focused(reader);
  return element && isCell(reader, *element);
}

bool isInSpreadsheet(AXReader& reader) {
  const auto element = focused(reader);
  return element && PlimCore::isCellPlace(reader.accessibility().readContents(*element).label());
}

namespace {

bool leadsOn(char c) { return c == '\t' || c == '\r' || c == '\n'; }

}  // namespace

size_t untilNextCell(std::string_view text) {
  for (size_t i = 0; i < text.size(); i++) {
    const bool isAtEnd = i == 0 || i + 1 == text.size();
    if (leadsOn(text[i]) && (isAtEnd || leadsOn(text[i - 1]) || leadsOn(text[i + 1]))) return i + 1;
  }
  return text.size();
}

bool awaitCell(AXReader& reader, const std::optional<std::string>& from, double wait) {
  return Base::within(wait, reader.policy().typeKeyPoll, [&] { return caret(reader) != from && isInCell(reader); });
}

size_t untilCells(std::string_view text) {
  const auto passesCell = std::ranges::adjacent_find(text, [](char a, char b) { return leadsOn(a) && leadsOn(b); });
  return passesCell == text.end() ? 0 : static_cast<size_t>(std::ranges::find_if(text, leadsOn) - text.begin()) + 1;
}

void settle(AXReader& reader, const std::optional<std::string>& from, double wait) {
  if (!from || from->ends_with(noCaret)) return;
  auto hasActed = [&] { return caret(reader) != from || awaitDialog(reader); };
  if (wait > 0) Base::within(wait, reader.policy().typeKeyPoll, hasActed);
}

void awaitField(AXReader& reader, double end) {
  const std::optional<Element> before = focused(reader);
  const auto front = reader.services().apps.front();
  if (!before && !(front && reader.application(*front))) return;
  const auto roleOf = [&](const std::optional<Element>& element) {
    return element ? reader.accessibility().readContents(*element).role : "";
  };
  // A page has the keyboard, or nothing, while that goes to an element in there.
  const auto isUnderWay = [](std::string_view role) { return role.empty() || role == "AXWebArea"; };
  const std::string role = roleOf(before);
  const bool isIcon = role == "AXImage";  // their names have carets, as pages do
  if (!isIcon && !isUnderWay(role) && markOf(reader.accessibility(), *before)) return;
  std::optional<Element> last = before;
  // Between two windows nothing has the keyboard for a moment.
  Base::within(end - Base::monotonicClock().now(), reader.policy().agentSettleStep, [&] {
    const std::optional<Element> now = focused(reader);
    const bool holds = now == last;
    last = now;
    return holds && now != before && !isUnderWay(roleOf(now));
  });
}

bool isInList(AXReader& reader) {
  constexpr std::string_view lists[] = {"AXTable", "AXOutline", "AXList", "AXRow", "AXCell", "AXImage"};
  const std::optional<Element> element = focused(reader);
  if (!element) return false;
  const Desktop::Properties its = reader.accessibility().readContents(*element);
  return std::ranges::count(lists, its.ownRole()) > 0 && !PlimCore::isCellPlace(its.label());
}

bool isOnButton(AXReader& reader) {
  constexpr std::string_view pressed[] = {"AXButton", "AXCheckBox", "AXRadioButton", "AXSwitch"};
  const std::optional<Element> element = focused(reader);
  return element && std::ranges::count(pressed, reader.accessibility().readContents(*element).role) > 0;
}

std::optional<int64_t> caretPlace(AXReader& reader) {
  auto element = focused(reader);
  auto selection = element ? reader.accessibility().selection(*element).value : std::nullopt;
  return selection ? std::optional(selection->from) : std::nullopt;
}

void awaitCaret(AXReader& reader, int64_t place, double wait) {
  constexpr double step = 0.05;
  constexpr int still = 8;
  std::optional<int64_t> last;
  int same = 0;
  Base::within(wait, step, [&] {
    std::optional<int64_t> now = caretPlace(reader);
    same = now == last ? same + 1 : 0;
    last = now;
    return !now || *now >= place || same >= still;
  });
}

}  // namespace plim_host
