#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "PlimCore/Actions/Action.h"

/// The key row and the text line of a device that works the desktop from afar.
namespace PlimCore {

/// Modifiers that were tapped on and count for the next key.
class ModifierKeys {
 public:
  enum class Modifier { control, option, command, shift };

  const std::set<Modifier>& on() const { return on_; }
  bool locked = false;  ///< they stay on after a key

  void toggle(Modifier modifier);
  Action press(const std::string& key);
  /// The text as keys; missing when nothing is on, so that it is typed as it is.
  std::optional<std::vector<Action>> keys(std::string_view text);

 private:
  std::set<std::string> names() const;
  void used();

  std::set<Modifier> on_;
};
constexpr auto textsOf(ModifierKeys::Modifier) {
  using enum ModifierKeys::Modifier;
  return Base::texts<ModifierKeys::Modifier>(
      {{control, "ctrl"}, {option, "option"}, {command, "cmd"}, {shift, "shift"}});
}

/// Mirrors a text line on the desktop, by deleting at its end and typing.
class CompositionLine {
 public:
  struct Delete {
    size_t characters;
    bool operator==(const Delete&) const = default;
  };
  struct Type {
    std::string text;
    bool operator==(const Type&) const = default;
  };
  using Edits = std::vector<std::variant<Delete, Type>>;

  const std::string& sent() const { return sent_; }
  /// The line has changed. A syllable that is still being put together waits: what the input method marks from that
  /// character on, else a Korean one at the end.
  Edits changed(std::string_view text, std::optional<size_t> markedFrom);
  Edits send(std::string_view text);
  /// Sends all of it and begins a new line.
  Edits flush(std::string_view text);

 private:
  std::string sent_;
};

/// A text by way of the clipboard.
std::vector<Action> paste(const std::string& text);

/// Who gets the keys that the person presses.
class KeyFocus {
 public:
  enum class Owner { none, screen, line };

  Owner owner() const { return line_ ? Owner::line : hardware_ ? Owner::screen : Owner::none; }
  void hardware(bool attached) { hardware_ = attached; }
  void line(bool open) { line_ = open; }

 private:
  bool hardware_ = false;
  bool line_ = false;
};

}  // namespace PlimCore
