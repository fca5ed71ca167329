#include "PlimCore/Actions/KeyCombo.h"

#include <algorithm>
#include <map>
#include <span>
#include <utility>

#include "Base/Text/Text.h"

namespace PlimCore {

BASE_FIELDS(KeyCombo) {
  field("key", it.key);
  field("modifiers", it.modifiers);
}

namespace {

using Modifiers = std::set<std::string>;

/// Other names for keys, as toolkits and people write them, without the signs that part their words.
const std::map<std::string_view, std::string_view> names = {
    {"plus", "+"},
    {"minus", "-"},
    {"equal", "="},
    {"equals", "="},
    {"underscore", "_"},
    {"comma", ","},
    {"period", "."},
    {"dot", "."},
    {"slash", "/"},
    {"backslash", "\\"},
    {"semicolon", ";"},
    {"colon", ":"},
    {"quote", "'"},
    {"apostrophe", "'"},
    {"backtick", "`"},
    {"grave", "`"},
    {"leftbracket", "["},
    {"rightbracket", "]"},
    {"bracketleft", "["},
    {"bracketright", "]"},
    {"asterisk", "*"},
    {"question", "?"},
    {"exclam", "!"},
    {"numbersign", "#"},
    {"kpadd", "+"},
    {"kpsubtract", "-"},
    {"kpenter", "return"},
    {" ", "space"},
    {"spacebar", "space"},
    {"del", "forwarddelete"},
    {"deleteforward", "forwarddelete"},
    {"pgup", "pageup"},
    {"prior", "pageup"},
    {"pgdn", "pagedown"},
    {"pgdown", "pagedown"},
    {"next", "pagedown"},
    {"arrowleft", "left"},
    {"arrowright", "right"},
    {"arrowup", "up"},
    {"arrowdown", "down"},
    {"leftarrow", "left"},
    {"rightarrow", "right"},
    {"uparrow", "up"},
    {"downarrow", "down"},
    {"ins", "insert"},
};

const std::map<std::string_view, std::string_view> shifted = {
    {"+", "="}, {"_", "-"}, {"{", "["},  {"}", "]"}, {":", ";"}, {"\"", "'"}, {"<", ","},
    {">", "."}, {"?", "/"}, {"|", "\\"}, {"~", "`"}, {"!", "1"}, {"@", "2"},  {"#", "3"},
    {"$", "4"}, {"%", "5"}, {"^", "6"},  {"&", "7"}, {"*", "8"}, {"(", "9"},  {")", "0"},
};

/// Command and control are one key on this desktop: ctrl+q quits as cmd+q does.
std::string usualModifier(const std::string& name) {
  static const std::map<std::string_view, std::string_view> usual = {
      {"command", "cmd"}, {"⌘", "cmd"},    {"alt", "option"}, {"⌥", "option"},
      {"control", "cmd"}, {"ctrl", "cmd"}, {"⌃", "cmd"},      {"⇧", "shift"},
  };
  auto found = usual.find(name);
  return found == usual.end() ? name : std::string(found->second);
}

}  // namespace

std::string keyName(std::string_view written) {
  std::string name(written);
  if (written.size() > 1) {
    name = Base::lower(written);
    std::erase_if(name, [](char each) { return each == '_' || each == '-' || each == ' '; });
  }
  auto known = names.find(name);
  return known == names.end() ? name : std::string(known->second);
}

KeyCombo KeyCombo::spelled() const {
  const std::string name = keyName(key);
  auto base = shifted.find(name);
  if (base == shifted.end()) return {name, modifiers};
  KeyCombo combo{std::string(base->second), modifiers};
  combo.modifiers.insert("shift");
  return combo;
}

KeyCombo KeyCombo::usual() const {
  static const std::map<std::string_view, std::string_view> same = {
      {"esc", "escape"}, {"enter", "return"}, {"backspace", "delete"}};
  const KeyCombo spelled = this->spelled();
  KeyCombo usual{Base::lower(spelled.key)};
  if (const auto found = same.find(usual.key); found != same.end()) usual.key = found->second;
  for (const std::string& each : spelled.modifiers) usual.modifiers.insert(usualModifier(Base::lower(each)));
  usual.modifiers.erase("fn");  // no keyboard of this desktop sends it
  return usual;
}

namespace {

using Keys = std::span<const std::pair<std::string_view, Modifiers>>;

bool isOneOf(const KeyCombo& combo, Keys keys) {
  const KeyCombo usual = combo.usual();
  return std::ranges::any_of(keys,
                             [&](const auto& row) { return row.first == usual.key && row.second == usual.modifiers; });
}

/// A menu item as it is compared.
std::string titleOf(std::string_view menuItem) {
  return std::string(Base::trimmedBlanks(Base::nfc(Base::lower(menuItem))));
}

}  // namespace

bool EndingInput::ends(const KeyCombo& combo) {
  static const std::pair<std::string_view, Modifiers> keys[] = {
      {"q", {"cmd"}},
      {"q", {"cmd", "option"}},
      {"q", {"cmd", "shift"}},
      {"q", {"cmd", "shift", "option"}},
      {"escape", {"cmd", "option"}},
      {"escape", {"cmd", "option", "shift"}},
      // This ends the login on this desktop.
      {"delete", {"cmd", "option"}},
  };
  return isOneOf(combo, keys);
}

bool EndingInput::ends(std::string_view menuItem) {
  constexpr std::string_view starts[] = {
      "quit", "force quit", "log out", "shut down", "restart", "로그아웃", "재시동", "재시작",
      // As the programs of this desktop say it.
      "exit", "log off", "sign out", "power off", "reboot", "다시 시작", "전원 끄기"};
  constexpr std::string_view within[] = {"종료", "끝내기"};
  const std::string title = titleOf(menuItem);
  if (title.starts_with("exit full")) return false;  // the screen
  return std::ranges::any_of(starts, [&](std::string_view start) { return title.starts_with(start); }) ||
         std::ranges::any_of(within, [&](std::string_view part) { return title.find(part) != std::string::npos; });
}

bool EndingInput::closes(const KeyCombo& combo) {
  static const std::pair<std::string_view, Modifiers> keys[] = {
      {"f4", {"option"}}, {"w", {"cmd"}}, {"w", {"cmd", "shift"}}};
  return isOneOf(combo, keys);
}

bool EndingInput::closes(std::string_view menuItem) {
  constexpr std::string_view titles[] = {"close",   "close window", "close tab", "닫기",
                                         "창 닫기", "창닫기",       "탭 닫기",   "탭닫기"};
  return std::ranges::find(titles, titleOf(menuItem)) != std::end(titles);
}

std::optional<QuietKey> quietKey(const KeyCombo& combo) {
  Modifiers modifiers;
  for (const std::string& each : combo.modifiers) {
    std::string name = Base::lower(each);
    modifiers.insert(name == "command" ? "cmd" : name);
  }
  std::string key = Base::lower(combo.key);
  if (key == "a" && modifiers == Modifiers{"cmd"}) return QuietKey::selectAll;
  if (!modifiers.empty()) return std::nullopt;
  if (key == "return" || key == "enter") return QuietKey::confirm;
  if (key == "escape" || key == "esc") return QuietKey::cancel;
  if (key == "delete" || key == "backspace") return QuietKey::deleteBack;
  return std::nullopt;
}

}  // namespace PlimCore
