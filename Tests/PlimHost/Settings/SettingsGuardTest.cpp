#include "PlimHost/Settings/SettingsGuard.h"

#include <gtest/gtest.h>
#include <sys/fsuid.h>

#include <atomic>
#include <fstream>
#include <set>

#include "Base/Files/OwnWrites.h"
#include "Base/Random.h"
#include "Base/Threads/Monitor.h"
#include "Fakes/Eventually.h"
#include "PlimCore/Records/AgentCall.h"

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
              {
                Base::Monitor::Hold hold(monitor);
                last = change;
              }
              asked++;
              return agrees.wait().value_or(false) ? std::optional([this](const auto& put) { put(), counted++; })
                                                   : std::nullopt;
            },
            [](const std::string&) {}};
  }

  const Base::Path folder = Base::temporaryFolder() / ("guard-" + Base::randomUUID()), shell = folder / "shell.json";
  std::atomic<bool> isAtWork = true;
  Base::Answer<bool> agrees;  ///< the person's, once they have given it
  SettingsGuard::Change card() {
    Base::Monitor::Hold hold(monitor);
    return last;
  }

  Base::Monitor monitor;
  SettingsGuard::Change last;
  std::atomic<int> asked = 0, counted = 0;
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
  EXPECT_TRUE(eventually([&] { return asked == 1; }));
  EXPECT_EQ(card().difference, "+ all\n- ask");
  agrees.settle(true);
  EXPECT_TRUE(eventually([&] { return Base::readFile(shell) == "all, all\n"; })) << "after a card of its own";
  guard.look();
  EXPECT_EQ(asked, 2);
  EXPECT_TRUE(eventually([&] { return counted == 2; }));
  EXPECT_EQ(card().difference, "+ all, all\n- all");
}

TEST_F(SettingsGuardTest, GivesThePersonMoreTimeThanTheCallThatLookedHasLeft) {
  Base::writeFile(shell, "off\n");
  Base::Answer<double> time;
  SettingsGuard::Services asks = services();
  asks.agrees = [&](const auto&) {
    time.settle(PlimCore::CallBudget::cap(10));
    return std::nullopt;
  };
  SettingsGuard guard(asks);
  edit(shell, "all\n");
  {
    const auto call = PlimCore::CallBudget::left.with([] { return 0.0; });
    guard.look();
    EXPECT_EQ(PlimCore::CallBudget::cap(10), 0) << "the call goes on as before";
  }
  EXPECT_EQ(time.wait(), 10);
}

/// Editors empty a file or move it away before they write it. What a look sees in between is not the change.
TEST_F(SettingsGuardTest, TakesWhatAnEditorLeavesAndNotWhatItBeginsWith) {
  constexpr double moment = 0.03;
  const std::function<void()> editors[] = {[&] {
                                             std::ofstream out(shell);
                                             Base::pause(Base::monotonicClock(), moment);
                                             out << "all";
                                           },
                                           [&] {
                                             std::filesystem::rename(shell, shell.string() + "~");
                                             Base::pause(Base::monotonicClock(), moment);
                                             std::ofstream(shell) << "all";
                                           }};
  agrees.settle(true);
  for (const auto& edits : editors) {
    Base::writeFile(shell, "off");
    asked = 0;
    SettingsGuard guard(services());
    {
      Base::Task person("editor", edits);
      EXPECT_TRUE(eventually([&] {
        guard.look();
        return asked > 0;
      }));
    }
    EXPECT_TRUE(eventually([&] { return Base::readFile(shell) == "all"; }));
    guard.look();
    EXPECT_EQ(Base::readFile(shell), "all");
    EXPECT_EQ(asked, 1);
  }
}

/// Whoever takes longer to write goes on in the file that is kept, and the person is asked about all of it.
TEST_F(SettingsGuardTest, AsksAboutALongWriteOnceItIsDone) {
  Base::writeFile(shell, "off");
  SettingsGuard guard(services());
  std::ofstream out(shell);
  out << "a" << std::flush;
  guard.look();
  EXPECT_EQ(Base::readFile(shell), "off");
  out << "ll" << std::flush;
  guard.look();
  EXPECT_EQ(asked, 0);
  out.close();
  EXPECT_TRUE(eventually([&] { return asked == 1; }));
  EXPECT_EQ(card().difference, "+ all\n- off");
  EXPECT_EQ(Base::readFile(folder / card().kept), "all");
  agrees.settle(true);
  EXPECT_TRUE(eventually([&] { return Base::readFile(shell) == "all"; }));
}

TEST_F(SettingsGuardTest, KnowsNothingFromEmptyAndUnreadable) {
  agrees.settle(true);
  struct Case {
    std::function<void()> change;
    std::optional<std::string> after;
  };
  const Case cases[] = {{[&] { std::ofstream{shell}; }, ""},
                        {[&] { std::filesystem::remove(shell); }, std::nullopt},
                        {[&] {  // as one of another user
                           std::filesystem::remove(shell);
                           std::filesystem::create_directory(shell);
                         },
                         "off"}};
  for (const Case& each : cases) {
    Base::writeFile(shell, "off");
    asked = 0;
    SettingsGuard guard(services());
    each.change();
    guard.look();
    EXPECT_EQ(Base::readFile(shell), "off");
    EXPECT_TRUE(eventually([&] { return asked == 1 && Base::readFile(shell) == each.after; }));
  }
  EXPECT_EQ(card().difference, std::nullopt) << "nobody can agree to what cannot be shown";
  EXPECT_TRUE(std::filesystem::is_directory(folder / card().kept));
}

TEST_F(SettingsGuardTest, CountsAFileThatBecomesReadable) {
  const Base::Path open = Base::Path("/tmp") / folder.filename();
  Base::makeFolders(open);
  const Base::Path devices = open / "devices.json";
  std::ofstream(devices) << "phones";
  std::filesystem::permissions(devices, std::filesystem::perms::none);
  auto parts = services();
  parts.folder = open;
  const int own = setfsuid(65534);  // root reads all
  SettingsGuard guard(parts);
  guard.look();
  setfsuid(static_cast<uid_t>(own));
  std::filesystem::permissions(devices, std::filesystem::perms(0600));
  guard.look();
  EXPECT_EQ(Base::readFile(devices), "phones");
  edit(devices, "others");
  guard.look();
  EXPECT_EQ(Base::readFile(devices), "phones") << "another change is held back";
  std::filesystem::remove_all(open);
}

TEST_F(SettingsGuardTest, KeepsTheNewestFewOfWhatWasPutBack) {
  Base::writeFile(shell, "off");
  SettingsGuard guard(services());
  for (const char* text : {"1", "2", "3", "4", "5"}) {
    edit(shell, text);
    guard.look();
  }
  std::set<std::string> kept;
  for (const auto& each : std::filesystem::directory_iterator(folder)) {
    if (each.path().filename().string().find("changed") != std::string::npos) kept.insert(*Base::readFile(each.path()));
  }
  EXPECT_EQ(kept, (std::set<std::string>{"1", "3", "4", "5"})) << "and the one that the open card names";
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

/// A full disk takes no second file; a directory in its place refuses it in the same way.
TEST_F(SettingsGuardTest, PutsBackWhereThereIsNoRoomForAnotherFile) {
  Base::writeFile(shell, "off");
  SettingsGuard guard(services());
  std::filesystem::create_directory(shell.string() + ".changed-1.new");
  std::ofstream(shell) << "all, all";
  guard.look();
  EXPECT_EQ(Base::readFile(shell), "off");
  EXPECT_TRUE(eventually([&] { return asked == 1; }));
  EXPECT_EQ(card().difference, "+ all, all\n- off");
  agrees.settle(true);
  EXPECT_TRUE(eventually([&] { return Base::readFile(shell) == "all, all"; }));
}

TEST_F(SettingsGuardTest, RestsAfterAChangeThatCannotBePutBack) {
  const Base::Path own = folder / "diary", trails = folder / "trails.json";
  Base::writeFile(own, "all");
  Base::writeFile(shell, "off");
  Base::writeFile(trails, "off");
  SettingsGuard guard(services());
  const Base::Path unwritten = shell.string() + ".changed-1.new";
  std::filesystem::create_directory(unwritten);
  std::filesystem::remove(shell);
  std::filesystem::create_hard_link(own, shell);
  std::ofstream(trails) << "on";
  EXPECT_THROW(guard.look(), Base::FileError);
  EXPECT_EQ(Base::readFile(own), "all") << "the person's own file";
  EXPECT_EQ(Base::readFile(trails), "off") << "one that can be is put back all the same";

  std::filesystem::remove(unwritten);
  const auto changed = std::filesystem::last_write_time(folder);
  EXPECT_THROW(guard.look(), Base::FileError) << "until it tries again nothing may count";
  EXPECT_EQ(std::filesystem::last_write_time(folder), changed) << "else the change leads to the next look at once";
  EXPECT_TRUE(eventually([&] { return Base::readFile(shell) == "off"; })) << "though nobody looks";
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
