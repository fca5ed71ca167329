#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "PlimCore/Person/PersonInput.h"
#include "PlimCore/Person/PromptAnswer.h"
#include "PlimCore/Shell/CommandSteps.h"
#include "PlimWords/Phrase.h"

namespace PlimCore {

/// A card as devices show it. A button is named by its index, counted from 0.
struct PromptCard {
  int64_t id = 0;
  std::string app;  ///< whose prompt it is; "plim" for the system's own cards
  std::string text;
  std::vector<std::string> buttons;
  std::optional<std::string> note;
  bool field = false;  ///< it takes a password
  std::optional<std::string> code;
  std::optional<std::string> command;  ///< the last line of the text, then
  std::optional<double> until;
  std::optional<std::string> said;  ///< an agent's words, behind the last ": " of the text
  PromptAnswers answers;            ///< empty when the labels of the buttons tell
  std::optional<std::string> value;
  std::vector<int64_t> opens;  ///< buttons that open the locked vault first
  bool oneTimeCode = false;
  std::vector<int64_t> owner;  ///< buttons that need the owner's check
  std::optional<PersonInput> entry;
  std::optional<std::string> tab;  ///< of the agent browser
  std::optional<uint32_t> window;
  bool captcha = false;
  std::optional<int64_t> primary;  ///< the button that carries the step out, when it is not yes

  bool takesText() const { return field || oneTimeCode || captcha || entry; }
  /// The button that gives the answer.
  std::optional<int64_t> button(PromptAnswer answer) const;
  /// The button that carries the step out; only the system's own cards have one.
  std::optional<int64_t> doing() const;
  /// The order in which to put buttons under each other.
  std::vector<int64_t> stacked(const std::vector<int64_t>& buttons) const;
  bool asksOwner(int64_t button) const;
  /// The text without the command and the agent's words.
  std::string question() const;
  std::vector<CommandRun> commandRuns() const;

  std::string appTitle(PlimWords::Lang lang) const { return appTitle(app, lang); }
  static std::string appTitle(const std::string& app, PlimWords::Lang lang);

  bool operator==(const PromptCard&) const = default;
};

/// The open cards of a device.
struct PromptCards {
  struct Choice {
    int64_t id = 0;
    int64_t button = 0;
    bool operator==(const Choice&) const = default;
  };

  std::vector<PromptCard> cards;

  void shown(PromptCard card);
  void gone(int64_t id);
  /// Takes the card away; nothing when there is no such card or button.
  std::optional<Choice> choose(int64_t id, int64_t button);
  void clear() { cards.clear(); }

  bool operator==(const PromptCards&) const = default;
};

}  // namespace PlimCore
