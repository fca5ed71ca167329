#include "PlimHost/Person/SettingsGuard.h"

#include <gtest/gtest.h>

#include <atomic>
#include <fstream>

#include "Base/Random.h"
#include "Fakes/Eventually.h"

using namespace plim_host;

namespace {

/// As an editor writes it: not through this program's own way.
void edit(const Base::Path& file, const std::string& text) {
  std::ofstream(file.string() + ".tmp") << text;
  std::filesystem::rename(file.string() + ".tmp", file);
}

}  // namespace

TEST(SettingsGuardTest, HoldsBackWhatAnAgentChangesWithAnEditor) {
  const Base::Path folder = Base::temporaryFolder() / ("guard-" + Base::randomUUID()), file = folder / "shell.json";
  std::atomic<bool> isAtWork = false, agrees = false;
  std::atomic<int> asked = 0;
  Base::writeFile(file, "off");
  SettingsGuard guard({folder, [&] { return isAtWork.load(); },
                       [&](const std::string& name) {
                         EXPECT_EQ(name, "shell.json");
                         asked++;
                         return agrees.load();
                       },
                       [](const std::string&) {}});
  edit(file, "ask");  // the person
  guard.look();
  EXPECT_EQ(Base::readFile(file), "ask");

  isAtWork = true;
  edit(file, "all");
  guard.look();
  EXPECT_EQ(Base::readFile(file), "ask") << "before anybody reads it";
  EXPECT_TRUE(eventually([&] { return asked == 1; }));
  Base::writeFile(file, "list");  // this program, for the person
  guard.look();
  EXPECT_EQ(Base::readFile(file), "list");

  agrees = true;
  edit(folder / "mcp-agent-keys.json", "");
  edit(file, "all");
  guard.look();
  EXPECT_TRUE(eventually([&] { return Base::readFile(file) == "all"; }));
  guard.look();
  EXPECT_EQ(asked, 2);
}
