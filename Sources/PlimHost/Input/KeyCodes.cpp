#include "PlimHost/Input/KeyCodes.h"

#include <array>
#include <map>

#include "Base/Text/Text.h"
#include "Desktop/Input/Input.h"
#include "PlimHost/Input/InputPoster.h"

namespace plim_host::KeyCodes {
namespace {

const std::map<std::string_view, uint16_t> codes = {
    {"a", 0},
    {"b", 11},
    {"c", 8},
    {"d", 2},
    {"e", 14},
    {"f", 3},
    {"g", 5},
    {"h", 4},
    {"i", 34},
    {"j", 38},
    {"k", 40},
    {"l", 37},
    {"m", 46},
    {"n", 45},
    {"o", 31},
    {"p", 35},
    {"q", 12},
    {"r", 15},
    {"s", 1},
    {"t", 17},
    {"u", 32},
    {"v", 9},
    {"w", 13},
    {"x", 7},
    {"y", 16},
    {"z", 6},
    {"0", 29},
    {"1", 18},
    {"2", 19},
    {"3", 20},
    {"4", 21},
    {"5", 23},
    {"6", 22},
    {"7", 26},
    {"8", 28},
    {"9", 25},
    {"return", 36},
    {"enter", 36},
    {"tab", 48},
    {"space", 49},
    {"delete", 51},
    {"backspace", 51},
    {"forwarddelete", 117},
    {"escape", 53},
    {"esc", 53},
    {"left", 123},
    {"right", 124},
    {"up", 126},
    {"down", 125},
    {"home", 115},
    {"end", 119},
    {"pageup", 116},
    {"pagedown", 121},
    {"insert", 114},
    {"-", 27},
    {"=", 24},
    {"[", 33},
    {"]", 30},
    {";", 41},
    {"'", 39},
    {",", 43},
    {".", 47},
    {"/", 44},
    {"\\", 42},
    {"`", 50},
    {"f1", 122},
    {"f2", 120},
    {"f3", 99},
    {"f4", 118},
    {"f5", 96},
    {"f6", 97},
    {"f7", 98},
    {"f8", 100},
    {"f9", 101},
    {"f10", 109},
    {"f11", 103},
    {"f12", 111},
};

/// From USB number 30, the digit 1.
constexpr std::array<uint16_t, 28> fromDigits = {18, 19, 20, 21,    23, 22,     26, 28, 25, 29,  // 1 to 0
                                                 36, 53, 51, 48,    49,  // return, escape, backspace, tab, space
                                                 27, 24, 33, 30,    42, 0xFFFF, 41, 39, 50,  // - = [ ] \ none ; ' `
                                                 43, 47, 44, 0xFFFF};                        // , . / Caps Lock
constexpr std::array<uint16_t, 12> fromF1 = {122, 120, 99, 118, 96, 97, 98, 100, 101, 109, 103, 111};
/// From 73: insert, home, page up, delete, end, page down, the arrows, and the number pad to its point; then the key
/// left of Z.
constexpr std::array<uint16_t, 28> fromInsert = {114, 115, 116, 117, 119, 121, 124, 123, 125, 126, 71, 75, 67, 78,
                                                 69,  76,  83,  84,  85,  86,  87,  88,  89,  91,  92, 82, 65, 10};
constexpr std::array<uint16_t, 8> fromF13 = {105, 107, 113, 106, 64, 79, 80, 90};
constexpr std::array<uint16_t, 8> fromControl = {59, 56, 58, 55, 62, 60, 61, 54};

}  // namespace

std::optional<uint16_t> code(std::string_view name) {
  auto found = codes.find(Base::lower(name));
  return found == codes.end() ? std::nullopt : std::optional(found->second);
}

std::optional<uint16_t> codeOfUsage(uint16_t usage) {
  auto in = [&](const auto& table, uint16_t first) -> std::optional<uint16_t> {
    if (usage < first || usage >= first + table.size() || table[usage - first] == 0xFFFF) return std::nullopt;
    return table[usage - first];
  };
  if (usage >= 4 && usage <= 29) return code(std::string(1, static_cast<char>('a' + usage - 4)));
  if (usage == 103) return 81;
  if (auto found = in(fromDigits, 30)) return found;
  if (auto found = in(fromF1, 58)) return found;
  if (auto found = in(fromInsert, 73)) return found;
  if (auto found = in(fromF13, 104)) return found;
  return in(fromControl, 224);
}

std::optional<char> digitOfUsage(uint16_t usage) {
  constexpr std::string_view pad = "1234567890.";
  constexpr uint16_t first = 89;
  return usage >= first && usage < first + pad.size() ? std::optional(pad[usage - first]) : std::nullopt;
}

std::string names() {
  std::vector<std::string> words;
  for (const auto& [name, code] : codes) {
    if (name.size() > 1) words.emplace_back(name);
  }
  return "a letter, digit or sign, " + Base::joined(words, ", ");
}

uint64_t modifiers(const std::set<std::string>& names) {
  static const std::map<std::string_view, uint64_t> bits = {
      {"cmd", Desktop::Modifier::command},     {"command", Desktop::Modifier::command},
      {"shift", Desktop::Modifier::shift},     {"option", Desktop::Modifier::option},
      {"alt", Desktop::Modifier::option},      {"ctrl", Desktop::Modifier::control},
      {"control", Desktop::Modifier::control}, {"fn", Desktop::Modifier::function}};
  uint64_t all = 0;
  for (const std::string& name : names) {
    auto found = bits.find(Base::lower(name));
    if (found == bits.end()) {
      throw InputError("unknown modifier \"" + name + "\"; there are ctrl, shift, option and fn");
    }
    all |= found->second;
  }
  return all;
}

}  // namespace plim_host::KeyCodes
