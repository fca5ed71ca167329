#include "PlimCore/Texts/AgentText.h"

#include <algorithm>

#include "Base/Text/Text.h"

namespace PlimCore {
namespace {

/// A line feed of its own: behind a carriage return it is part of one character, at which no text is cut.
bool isLineFeed(std::string_view text, size_t at) { return text[at] == '\n' && (at == 0 || text[at - 1] != '\r'); }

std::string_view upToLastLineFeed(std::string_view text) {
  for (size_t at = text.size(); at-- > 1;) {
    if (isLineFeed(text, at)) return text.substr(0, at);
  }
  return text;
}

std::string_view behindFirstLineFeed(std::string_view text) {
  for (size_t at = 0; at + 1 < text.size(); at++) {
    if (isLineFeed(text, at)) return text.substr(at + 1);
  }
  return text;
}

}  // namespace

std::optional<std::string> AgentClient::cleaned(std::optional<std::string_view> name, const CorePolicy& policy) {
  std::vector<std::string_view> lines = Base::lines(name.value_or(""));
  auto line = std::ranges::find_if(lines, [](std::string_view each) { return !each.empty(); });
  if (line == lines.end()) return std::nullopt;
  std::string_view clean = Base::trimmedBlanks(*line);
  if (clean.empty()) return std::nullopt;
  return std::string(Base::first(clean, static_cast<size_t>(policy.agentClientNameChars)));
}

std::string AgentText::cut(std::string_view text, size_t limit, bool fromEnd) {
  size_t length = Base::characters(text);
  if (length <= limit) return std::string(text);
  std::string_view kept =
      fromEnd ? behindFirstLineFeed(Base::last(text, limit)) : upToLastLineFeed(Base::first(text, limit));
  std::string left = std::to_string(length - Base::characters(kept));
  if (fromEnd) return "(… " + left + " earlier characters)\n" + std::string(kept);
  return std::string(kept) + "\n(… " + left + " more characters)";
}

}  // namespace PlimCore
