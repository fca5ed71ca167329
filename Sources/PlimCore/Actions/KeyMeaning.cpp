#include "PlimCore/Actions/KeyMeaning.h"

#include <algorithm>
#include <span>

#include "Base/Text/Text.h"
#include "PlimCore/Actions/Action.h"

namespace PlimCore {
namespace {

struct Row {
  std::string_view keys;  ///< with blanks between them
  KeyMeaning meaning;
};

/// Alone, or with Shift.
constexpr Row plain[] = {
    {"up down left right home end pageup pagedown", {.moves = true, .edits = true, .neverPastes = true}},
    {"delete forwarddelete", {.edits = true, .deletes = true, .neverPastes = true}},
    {"escape", {.edits = true, .neverPastes = true, .cancels = true}},
    {"space", {.edits = true, .neverPastes = true, .presses = true}},
    {"return", {.edits = true, .neverPastes = true, .presses = true, .enters = true}},
    {"tab", {.edits = true, .neverPastes = true, .leavesField = true}},
    {"insert", {.edits = true, .pastes = true, .pastesSelected = true}},
    {"f12", {.opensTools = true}},
};

/// Some editors paste with what others take for redoing.
constexpr Row withControl[] = {
    {"left right home end", {.moves = true, .edits = true, .neverPastes = true}},
    {"up down", {.moves = true, .neverPastes = true}},
    {"a", {.edits = true, .neverPastes = true}},
    {"c", {.edits = true, .copies = true, .neverPastes = true}},
    {"x", {.edits = true, .copies = true}},
    {"v y", {.edits = true, .pastes = true}},
    {"z", {.edits = true}},
    {"delete forwarddelete", {.edits = true, .deletes = true}},
    {"d k", {.deletes = true}},
    {"insert", {.copies = true, .pastes = true, .pastesSelected = true}},
    {"s q", {.neverPastes = true}},
    {"n t w", {.neverPastes = true, .leavesPage = true}},
    {"tab", {.neverPastes = true, .leavesField = true, .leavesPage = true}},
    {"l r pageup pagedown 0 1 2 3 4 5 6 7 8 9", {.leavesPage = true}},
    {"space", {.presses = true}},
    {"return", {.presses = true, .enters = true}},
    {"f12", {.opensTools = true}},
};

bool isAmong(std::string_view key, std::string_view keys) {
  return std::ranges::count(Base::split(keys, ' '), key) > 0;
}

KeyMeaning meaningIn(std::span<const Row> rows, std::string_view key) {
  const auto row = std::ranges::find_if(rows, [&](const Row& each) { return isAmong(key, each.keys); });
  return row == rows.end() ? KeyMeaning() : row->meaning;
}

}  // namespace

KeyMeaning meaningOf(const KeyCombo& combo) {
  const auto [key, modifiers] = combo.usual();
  const bool control = modifiers.contains("cmd"), shift = modifiers.contains("shift");
  const bool types = !control && Base::characters(key) == 1;
  KeyMeaning its = types     ? KeyMeaning{.edits = true, .neverPastes = true}
                   : control ? meaningIn(withControl, key)
                             : meaningIn(plain, key);
  its.hasKey = true;
  if (control && shift && isAmong(key, "c e i j k")) its.opensTools = true;
  if (modifiers.size() == size_t{control} + size_t{shift}) return its;
  // With Alt each program has keys of its own, so that what is harmless without is not known to be.
  its.moves = its.edits = its.neverPastes = its.cancels = false;
  its.leavesWindow = isAmong(key, "tab escape ` f4");
  its.leavesPage = !control && isAmong(key, "left right home d 0 1 2 3 4 5 6 7 8 9");
  return its;
}

KeyMeaning meaningOf(const Action& action) {
  const Action::Key* key = action.as<Action::Key>();
  return key ? meaningOf(key->combo) : KeyMeaning();
}

}  // namespace PlimCore
