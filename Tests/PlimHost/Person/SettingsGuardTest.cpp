#include "PlimHost/Person/SettingsGuard.h"

#include <gtest/gtest.h>

#include <atomic>
#include <fstream>

#include "Base/Files/OwnWrites.h"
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

TEST(SettingsGuardTest, KnowsWhatThisProgramDidItself) {
  const Base::Path folder = Base::temporaryFolder() / ("guard-" + Base::randomUUID());
  const Base::Path shell = folder / "shell.json", offer = folder / "pairing-offer.json";
  Base::writeFile(offer, "a code");
  SettingsGuard guard({folder, [] { return true; }, [](const std::string&) { return false; }, [](const auto&) {}});
  Base::removeFile(offer);
  guard.look();
  EXPECT_EQ(Base::readFile(offer), std::nullopt) << "a used invitation stays used";

  Base::writeFile(shell, "all");
  guard.look();
  Base::noteWrite(shell, "off");  // a sub-command, for the person
  edit(shell, "off");
  guard.look();
  EXPECT_EQ(Base::readFile(shell), "off");
  edit(shell, "all");
  guard.look();
  EXPECT_EQ(Base::readFile(shell), "off") << "what the person chose once is no yes for an agent";

  for (const std::string name : {"approval-queue.json", "services.json", "review-devices.json", "mcp-token"}) {
    edit(folder / name, "an agent's");
    guard.look();
    EXPECT_EQ(Base::readFile(folder / name), std::nullopt) << name;
  }
}
