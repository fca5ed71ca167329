#include "PlimDevice/Remote/ShortcutPicks.h"

#include <gtest/gtest.h>

namespace PlimCore::ShortcutPicks {
namespace {

TEST(ShortcutPicks, TakeTheApplicationsOwnFirst) {
  const std::vector<std::string> menus = {"Apple", "Safari", "File", "Edit", "View", "Bookmarks", "Window", "Help"};
  const std::vector<Item> items = {{{"File", "New"}, "cmd+n"},           {{"Edit", "Copy"}, "CMD+C"},
                                   {{"View", "Zoom", "In"}, "cmd+plus"}, {{"View", "Reader"}, "Cmd+N"},
                                   {{"Bookmarks", "Add"}, "cmd+d"},      {{"Help", "Search"}, "cmd+?"}};
  auto titles = [&](const std::vector<std::string>& bar, size_t limit) {
    std::vector<std::string> out;
    for (const Item& each : pick(bar, items, limit)) out.emplace_back(each.title());
    return out;
  };
  EXPECT_EQ(titles(menus, 9), (std::vector<std::string>{"Reader", "Add", "Search"}));
  EXPECT_EQ(titles(menus, 1), (std::vector<std::string>{"Reader"}));
  EXPECT_EQ(titles({"Apple", "Safari", "File", "Edit", "View", "Help"}, 9),
            (std::vector<std::string>{"New", "Add", "Search"}));
  EXPECT_EQ(titles(menus, 0), std::vector<std::string>());
}

}  // namespace
}  // namespace PlimCore::ShortcutPicks
