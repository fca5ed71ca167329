#include "PlimBrowserEngine/Acting/Keys.h"

#include <algorithm>
#include <cctype>
#include <unordered_map>

#include "PlimCore/Actions/KeyCombo.h"

namespace PlimBrowserEngine {
namespace {

struct Named {
  std::string_view key, code;
  int64_t number;
  std::string_view text = {};
};

const std::unordered_map<std::string_view, Named> named = {
    {"return", {"Enter", "Enter", 13, "\r"}},
    {"enter", {"Enter", "Enter", 13, "\r"}},
    {"tab", {"Tab", "Tab", 9}},
    {"space", {" ", "Space", 32, " "}},
    {"delete", {"Backspace", "Backspace", 8}},
    {"backspace", {"Backspace", "Backspace", 8}},
    {"forwarddelete", {"Delete", "Delete", 46}},
    {"escape", {"Escape", "Escape", 27}},
    {"left", {"ArrowLeft", "ArrowLeft", 37}},
    {"up", {"ArrowUp", "ArrowUp", 38}},
    {"right", {"ArrowRight", "ArrowRight", 39}},
    {"down", {"ArrowDown", "ArrowDown", 40}},
    {"home", {"Home", "Home", 36}},
    {"end", {"End", "End", 35}},
    {"pageup", {"PageUp", "PageUp", 33}},
    {"pagedown", {"PageDown", "PageDown", 34}},
    {"insert", {"Insert", "Insert", 45}},
};

/// Signs with what shift makes of them, on the keyboard that pages expect.
struct Sign {
  char plain, shifted;
  std::string_view code;
  int64_t number;
};
constexpr Sign signs[] = {
    {'1', '!', "Digit1", 49},       {'2', '@', "Digit2", 50},        {'3', '#', "Digit3", 51},
    {'4', '$', "Digit4", 52},       {'5', '%', "Digit5", 53},        {'6', '^', "Digit6", 54},
    {'7', '&', "Digit7", 55},       {'8', '*', "Digit8", 56},        {'9', '(', "Digit9", 57},
    {'0', ')', "Digit0", 48},       {'-', '_', "Minus", 189},        {'=', '+', "Equal", 187},
    {'[', '{', "BracketLeft", 219}, {']', '}', "BracketRight", 221}, {'\\', '|', "Backslash", 220},
    {';', ':', "Semicolon", 186},   {'\'', '"', "Quote", 222},       {',', '<', "Comma", 188},
    {'.', '>', "Period", 190},      {'/', '?', "Slash", 191},        {'`', '~', "Backquote", 192},
};

}  // namespace

std::optional<PageKey> PageKey::named(std::string_view name, bool shift) {
  if (auto found = PlimBrowserEngine::named.find(name); found != PlimBrowserEngine::named.end()) {
    const Named& it = found->second;
    return PageKey{std::string(it.key), std::string(it.code), it.number, std::string(it.text)};
  }
  if (name.size() == 1) {
    const char sign = name.front();
    if (std::isalpha(static_cast<unsigned char>(sign))) {
      const char upper = static_cast<char>(std::toupper(sign)), lower = static_cast<char>(std::tolower(sign));
      const std::string typed(1, shift ? upper : lower);
      return PageKey{typed, std::string("Key") + upper, upper, typed};
    }
    for (const Sign& each : signs) {
      if (sign != each.plain && sign != each.shifted) continue;
      const std::string typed(1, shift ? each.shifted : sign);
      return PageKey{typed, std::string(each.code), each.number, typed};
    }
  }
  if (name.size() < 2 || name.size() > 3 || name.front() != 'f') return std::nullopt;
  const int number = std::atoi(std::string(name.substr(1)).c_str());
  if (number < 1 || number > 12) return std::nullopt;
  const std::string key = "F" + std::to_string(number);
  return PageKey{key, key, 111 + number, ""};
}

std::optional<PageKey> PageKey::typing(char sign) {
  if (sign == '\n') return named("return", false);
  if (sign == '\t') return named("tab", false);
  if (sign == ' ') return named("space", false);
  const bool upper = std::isupper(static_cast<unsigned char>(sign));
  std::optional<PageKey> key = named(std::string(1, sign), upper);
  if (key) key->shifted = upper || std::ranges::find(signs, sign, &Sign::shifted) != std::end(signs);
  return key;
}

Base::JSON::Object PageKey::event(std::string_view type, int64_t modifiers) const {
  constexpr int64_t shortcuts = 1 | 2 | 4;  // with these a key types nothing
  Base::JSON::Object event = {{"type", type},
                              {"key", key},
                              {"code", code},
                              {"windowsVirtualKeyCode", number},
                              {"nativeVirtualKeyCode", number},
                              {"modifiers", modifiers}};
  if (type == "keyDown" && !text.empty() && !(modifiers & shortcuts)) event["text"] = text;
  return event;
}

int64_t modifiersOf(const PlimCore::KeyCombo& combo) {
  int64_t all = 0;
  for (const std::string& each : combo.modifiers) {
    if (each == "alt" || each == "option" || each == "opt") all |= 1;
    if (each == "cmd" || each == "command" || each == "ctrl" || each == "control") all |= 2;
    if (each == "shift") all |= 8;
  }
  return all;
}

std::vector<std::pair<int64_t, PageKey>> heldFor(int64_t modifiers) {
  std::vector<std::pair<int64_t, PageKey>> all = {
      {2, {"Control", "ControlLeft", 17, ""}}, {1, {"Alt", "AltLeft", 18, ""}}, {8, {"Shift", "ShiftLeft", 16, ""}}};
  std::erase_if(all, [&](const auto& each) { return !(modifiers & each.first); });
  return all;
}

}  // namespace PlimBrowserEngine
