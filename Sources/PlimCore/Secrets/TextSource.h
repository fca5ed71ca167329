#pragma once

#include <optional>
#include <string>

#include "Base/JSON/Record.h"

namespace PlimCore {

/// Where a text was read.
struct TextPlace {
  std::optional<std::string> app;  ///< its bundle id
  std::optional<std::string> site;
  std::optional<std::string> title;  ///< of the window
  bool operator==(const TextPlace&) const = default;
};

/// Where a text that goes to an agent came from. Every such text passes the secret filter together with its source.
struct TextSource {
  enum class Kind { element, result, summary, screenText };

  Kind kind = Kind::result;
  TextPlace place;
  std::optional<std::string> role;  ///< of the element
  std::string command = {};         ///< tells commands apart whose results they are

  static TextSource element(std::string role, TextPlace place) {
    return {Kind::element, std::move(place), std::move(role)};
  }
  static const TextSource result;     ///< a tool's answer
  static const TextSource clipboard;  ///< what was copied
  /// What a command wrote; no other has that number.
  static TextSource ofCommand(std::string number) { return {Kind::result, {}, {}, std::move(number)}; }
  static const TextSource summary;     ///< summaries, notes and the texts of cards
  static const TextSource screenText;  ///< read off a picture

  bool operator==(const TextSource&) const = default;
};
constexpr auto textsOf(TextSource::Kind) {
  using enum TextSource::Kind;
  return Base::texts<TextSource::Kind>(
      {{element, "element"}, {result, "result"}, {summary, "summary"}, {screenText, "screenText"}});
}

}  // namespace PlimCore
