#include "PlimDevice/Remote/ShortcutPicks.h"

#include <algorithm>
#include <set>
#include <span>

#include "Base/Text/Text.h"

namespace PlimCore::ShortcutPicks {
namespace {

const std::set<std::string_view> common = {
    "cmd+c",        "cmd+v", "cmd+x",       "cmd+a", "cmd+z", "cmd+shift+z",       "cmd+q",       "cmd+h",
    "cmd+option+h", "cmd+w", "cmd+shift+w", "cmd+m", "cmd+,", "cmd+option+escape", "cmd+shift+q", "cmd+option+w"};

/// Without the first four (the system's, the application's, File and Edit) and the last two (Window and Help).
std::span<const std::string> middleOf(std::span<const std::string> menus) {
  if (menus.size() <= 6) return {};
  return menus.subspan(4, menus.size() - 6);
}

}  // namespace

std::vector<Item> pick(const std::vector<std::string>& menus, const std::vector<Item>& items, size_t limit) {
  std::span<const std::string> middle = middleOf(menus);
  std::vector<Item> picked;
  std::ranges::copy_if(items, std::back_inserter(picked), [](const Item& each) {
    return each.path.size() == 2 && !common.contains(Base::lower(each.shortcut));
  });
  std::ranges::stable_partition(
      picked, [&](const Item& each) { return std::ranges::find(middle, each.path.front()) != middle.end(); });
  std::set<std::string> taken;
  std::erase_if(picked, [&](const Item& each) { return !taken.insert(Base::lower(each.shortcut)).second; });
  if (picked.size() > limit) picked.resize(limit);
  return picked;
}

}  // namespace PlimCore::ShortcutPicks
