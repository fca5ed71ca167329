#pragma once

#include <optional>
#include <string>

#include "Base/JSON/Record.h"

namespace PlimCore {

/// Where a text was read.
struct TextPlace {
  std::optional<std::string> app;    ///< bundle id
  std::optional<std::string> site;   ///< the web site that the window showed
  std::optional<std::string> title;  ///< of the window

  bool operator==(const TextPlace&) const = default;
};

/// Where a text that is bound for an agent came from. The secret filter chooses its rules by it and keeps it beside
/// each value that it hides.
struct TextSource {
  enum class Kind { element, result, summary, screenText };

  Kind kind = Kind::result;
  TextPlace place;
  std::optional<std::string> role;  ///< of the element, as the outline names it

  static TextSource element(std::string role, TextPlace at) { return {Kind::element, std::move(at), std::move(role)}; }
  static TextSource result() { return {Kind::result}; }
  static TextSource summary() { return {Kind::summary}; }
  static TextSource screenText() { return {Kind::screenText}; }

  bool operator==(const TextSource&) const = default;
};
constexpr auto textsOf(TextSource::Kind) {
  using enum TextSource::Kind;
  return Base::texts<TextSource::Kind>(
      {{element, "element"}, {result, "result"}, {summary, "summary"}, {screenText, "screenText"}});
}

}  // namespace PlimCore
