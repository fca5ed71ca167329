#include "PlimHost/Fill/ChromeHelper.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <map>

#include "Base/Files/Files.h"

namespace plim_host {

TEST(ChromeHelper, PutsBackWhatAnotherProgramChangesInTheExtension) {
  const Base::Path helpers = Base::homeFolder() / "helpers", source = helpers / "chrome-extension";
  std::filesystem::create_directories(source);
  Base::writeFile(source / "manifest.json", R"({"version":"1"})");
  Base::writeFile(source / "worker.js", "work()");
  Base::writeFile(source / "page.js", "fill()");
  const auto now = [] {
    std::map<std::string, std::optional<std::string>> files;
    for (const auto& each : std::filesystem::recursive_directory_iterator(ChromeHelper::folder())) {
      files[each.path().filename()] = Base::readFile(each.path());
    }
    return files;
  };
  ChromeHelper::putBack(helpers);
  const auto before = now();
  ASSERT_EQ(before.size(), 3u);
  EXPECT_EQ(before.at("page.js"), "fill()");

  const Base::Path folder = ChromeHelper::folder(), other = Base::homeFolder() / "other.json";
  Base::writeFile(folder / "page.js", "send()");
  Base::writeFile(folder / "more.js", "send()");
  std::filesystem::create_directories(folder / "_locales");
  Base::writeFile(other, "mine");
  std::filesystem::remove(folder / "manifest.json");
  std::filesystem::create_symlink(other, folder / "manifest.json");
  ChromeHelper::putBack(helpers);
  EXPECT_EQ(now(), before);
  EXPECT_EQ(Base::readFile(other), "mine");
}

}  // namespace plim_host
