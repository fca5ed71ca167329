#include "PlimCore/Outline/TextCursor.h"

#include <fmt/format.h>

#include <string_view>

namespace PlimCore {

std::optional<std::string> TextCursor::place() const {
  if (before.empty() && behind.empty()) return std::nullopt;
  if (selected.empty() && before.empty()) return "the beginning of the text";
  if (selected.empty() && behind.empty()) return "the end of the text";
  const std::string_view start = std::string_view(before).substr(before.rfind('\n') + 1);
  const std::string_view end = std::string_view(behind).substr(0, behind.find('\n'));
  const std::string marked = selected.empty() ? "|" : "|" + selected + "|";
  return fmt::format("the text at \"{}{}{}\"", start, marked, end);
}

}  // namespace PlimCore
