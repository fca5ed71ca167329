#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimCore/Secrets/WordForm.h"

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
  std::optional<std::string> role;   ///< of the element
  std::string command = {};          ///< tells commands apart whose results they are
  std::optional<int64_t> copy = {};  ///< tells apart what was copied
  std::vector<WordForm> held = {};   ///< of the values that the command was given and that could be guessed

  static TextSource element(std::string role, TextPlace place) {
    return {Kind::element, std::move(place), std::move(role)};
  }
  static const TextSource result;  ///< a tool's answer
  /// What a command wrote; no other has that number.
  static TextSource ofCommand(std::string number, std::vector<WordForm> held = {}) {
    return {.command = std::move(number), .held = std::move(held)};
  }
  /// What was copied; no other copy has that number.
  static TextSource ofCopy(int64_t number) { return {.copy = number}; }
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
