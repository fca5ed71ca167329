#include "PlimHost/Person/SettingsGuard.h"

#include <gtest/gtest.h>

#include <atomic>
#include <fstream>

#include "Base/Files/OwnWrites.h"
#include "Base/Random.h"
#include "Base/Threads/Monitor.h"
#include "Fakes/Eventually.h"

using namespace plim_host;

namespace {

/// As an editor writes it: not through this program's own way.
void edit(const Base::Path& file, const std::string& text) {
  std::ofstream(file.string() + ".tmp") << text;
  std::filesystem::rename(file.string() + ".tmp", file);
}

}  // namespace

class SettingsGuardTest : public testing::Test {
 protected:
  SettingsGuardTest() { Base::makeFolders(folder); }

  SettingsGuard::Services services() {
    return {folder, [this](double) { return isAtWork.load(); },
            [this](const SettingsGuard::Change& change) {
              lines = change.lines;
              asked++;
              return agrees.wait().value_or(false);
            },
            [](const std::string&) {}};
  }

  const Base::Path folder = Base::temporaryFolder() / ("guard-" + Base::randomUUID()), shell = folder / "shell.json";
  std::atomic<bool> isAtWork = true;
  Base::Answer<bool> agrees;  ///< the person's, once they have given it
  std::string lines;
  std::atomic<int> asked = 0;
};

TEST_F(SettingsGuardTest, HoldsBackWhatAnAgentChangesWithAnEditor) {
  isAtWork = false;
  Base::writeFile(shell, "off\n");
  SettingsGuard guard(services());
  edit(shell, "ask\n");  // the person
  guard.look();
  EXPECT_EQ(Base::readFile(shell), "ask\n");

  isAtWork = true;
  edit(shell, "all\n");
  guard.look();
  EXPECT_EQ(Base::readFile(shell), "ask\n") << "before anybody reads it";
  edit(shell, "all, all\n");
  guard.look();
  EXPECT_EQ(Base::readFile(shell), "ask\n") << "the card that is open is about the first change";
  agrees.settle(true);
  EXPECT_TRUE(eventually([&] { return Base::readFile(shell) == "all\n"; }));
  guard.look();
  EXPECT_EQ(asked, 1);
  EXPECT_EQ(lines, "all");
}

TEST_F(SettingsGuardTest, ALateYesChangesNothingThatThePersonHasSetSince) {
  Base::writeFile(shell, "ask");
  SettingsGuard guard(services());
  edit(shell, "all");
  guard.look();
  Base::writeFile(shell, "off");
  guard.look();
  agrees.settle(true);
  EXPECT_TRUE(eventually([&] { return asked == 1; }));
  guard.look();
  EXPECT_EQ(Base::readFile(shell), "off");
}

/// What stands in the file's place comes back too, not its text alone.
TEST_F(SettingsGuardTest, TakesNothingElseForTheFile) {
  Base::writeFile(shell, "off");
  const Base::Path elsewhere = folder / "elsewhere", linked = folder / "approvals.json", target = folder / "dotfile";
  Base::writeFile(target, "{}");
  std::filesystem::create_symlink(target, linked);
  SettingsGuard guard(services());

  std::ofstream(elsewhere) << "off";
  std::filesystem::remove(shell);
  std::filesystem::create_symlink(elsewhere, shell);
  guard.look();
  EXPECT_FALSE(std::filesystem::is_symlink(shell)) << "else the other file is changed later";

  std::filesystem::remove(shell);
  std::filesystem::create_directory(shell);
  guard.look();
  EXPECT_EQ(Base::readFile(shell), "off");

  std::ofstream(target) << "hands_only";  // behind the person's own link
  guard.look();
  EXPECT_EQ(Base::readFile(target), "{}");
  EXPECT_TRUE(std::filesystem::is_symlink(linked));

  std::filesystem::rename(folder, folder.string() + ".old");
  Base::makeFolders(folder);
  std::ofstream(shell) << "all";
  guard.look();
  EXPECT_EQ(Base::readFile(shell), "off") << "in a folder in the place of the first one";
}

/// An agent's change can follow the guard's own within the same tick of the disk's clock.
TEST_F(SettingsGuardTest, MissesNoChangeRightAfterItsOwn) {
  Base::writeFile(shell, "off");
  SettingsGuard guard(services());
  for (int tries = 0; tries < 200; tries++) {
    std::ofstream(shell) << "all";  // the same file, as long as before
    guard.look();
    ASSERT_EQ(Base::readFile(shell), "off") << tries;
  }
}

TEST_F(SettingsGuardTest, KnowsWhatThisProgramDidItself) {
  const Base::Path offer = folder / "pairing-offer.json";
  Base::writeFile(offer, "a code");
  agrees.settle(false);
  SettingsGuard guard(services());
  Base::removeFile(offer);
  guard.look();
  EXPECT_EQ(Base::readFile(offer), std::nullopt) << "a used invitation stays used";

  Base::writeFile(shell, "all");
  Base::noteWrite(shell, "off");  // a sub-command, for the person
  guard.look();
  EXPECT_EQ(Base::readFile(shell), "all") << "although the next write was announced already";
  edit(shell, "off");
  guard.look();
  EXPECT_EQ(Base::readFile(shell), "off");
  edit(shell, "all");
  guard.look();
  EXPECT_EQ(Base::readFile(shell), "off") << "what the person chose once is no yes for an agent";

  for (const std::string name :
       {"approval-queue.json", "services.json", "review-devices.json", "mcp-token", "loosened.json"}) {
    edit(folder / name, "an agent's");
    guard.look();
    EXPECT_EQ(Base::readFile(folder / name), std::nullopt) << name;
  }
}
