#include "PlimCore/Shared/LogText.h"

#include <fmt/format.h>

#include "Base/Text/Text.h"

namespace PlimCore::LogText {

std::string oneLine(std::string_view text) {
  std::string out;
  for (size_t at = 0; at < text.size();) {
    size_t from = at;
    char32_t point = Base::nextCodePoint(text, at);
    if (!Base::isControl(point)) {
      out += text.substr(from, at - from);
    } else if (point == '\t') {
      out += "\\t";
    } else if (point == '\n') {
      out += "\\n";
    } else if (point == '\r') {
      out += "\\r";
    } else {
      out += fmt::format("\\u{{{:x}}}", static_cast<uint32_t>(point));
    }
  }
  return out;
}

}  // namespace PlimCore::LogText
