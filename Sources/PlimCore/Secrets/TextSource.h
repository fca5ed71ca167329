#pragma once

#include <optional>
#include <string>
#include <utility>

#include "Base/JSON/Record.h"

namespace PlimCore {

struct TextPlace {
  std::optional<std::string> app;    ///< bundle id of the application the text was read from
  std::optional<std::string> site;   ///< the site its window showed, when known
  std::optional<std::string> title;  ///< the window's title

  bool operator==(const TextPlace&) const = default;
};

/// Where a text bound for an agent came from. The secret filter chooses its rules by it and keeps it beside each value
/// it hides, so that the person can be told where the value was seen.
struct TextSource {
  enum class Kind { element, result, summary, screenText };

  Kind kind = Kind::result;
  TextPlace place;
  std::optional<std::string> role;  ///< an element's role as the outline names it

  static TextSource element(std::string role, TextPlace at) { return {Kind::element, std::move(at), std::move(role)}; }
  static const TextSource result;      ///< what a tool answers
  static const TextSource summary;     ///< what an agent says about its own step
  static const TextSource screenText;  ///< text read in a screenshot

  bool operator==(const TextSource&) const = default;
};
constexpr auto textsOf(TextSource::Kind) {
  using enum TextSource::Kind;
  return Base::texts<TextSource::Kind>(
      {{element, "element"}, {result, "result"}, {summary, "summary"}, {screenText, "screenText"}});
}

inline const TextSource TextSource::result{Kind::result, {}, {}};
inline const TextSource TextSource::summary{Kind::summary, {}, {}};
inline const TextSource TextSource::screenText{Kind::screenText, {}, {}};

}  // namespace PlimCore
