#include "System/Processes/CommandTree.h"

#include <gtest/gtest.h>
#include <signal.h>

#include "Base/Random.h"
#include "Base/Text/Text.h"
#include "Fakes/Eventually.h"
#include "System/Processes/Programs.h"

using System::CommandTree;

namespace {

struct CommandTreeTest : testing::Test {
  const std::string mark =
      "87" + std::to_string(Base::randomNumber() % 100'000'000);  // what each process shows of itself

  const std::string openers = System::companion("plim-shell").replace_filename("openers");

  size_t running(std::string_view program = "") const { return all(program).size(); }
  std::vector<pid_t> all(std::string_view program) const {
    std::vector<pid_t> found;
    for (const auto& entry : std::filesystem::directory_iterator("/proc")) {
      const auto pid = Base::wholeNumber(entry.path().filename().string());
      if (!pid) continue;
      try {
        const std::string words = Base::readFile(entry.path() / "cmdline").value_or("");
        if (Base::Path(words.c_str()).filename().string().starts_with(program) && words.find(mark) != words.npos)
          found.push_back(static_cast<pid_t>(*pid));
      } catch (const Base::FileError&) {
        // It has just ended.
      }
    }
    return found;
  }
  CommandTree start(const std::string& command) const {
    return {{.program = "/bin/zsh", .arguments = {"-c", Base::replaced(command, "MARK", mark)}}, 0.3};
  }
};

}  // namespace

TEST_F(CommandTreeTest, EndsWhatLeftTheCommandWhenTheHostIsGone) {
  const struct {
    const char* command;
    size_t count;
  } cases[] = {
      {"sleep MARK &", 1},
      {"nohup setsid sleep MARK &", 1},
      {"(setsid env -i sleep MARK &) &", 1},
      {"zsh -c 'trap \"\" TERM HUP; while :; do sleep 0.1; : MARK; done' &", 1},
      {"zsh -c 'kill -STOP $$; : MARK' &", 1},
      {"for i in {1..50}; do setsid sleep MARK & done", 50},
  };
  for (const auto& each : cases) {
    {
      CommandTree tree = start(each.command);
      ASSERT_TRUE(eventually([&] { return tree.exit().has_value(); })) << each.command;
      EXPECT_TRUE(tree.exit()->good());
      EXPECT_TRUE(eventually([&] { return running() == each.count; })) << each.command << ": " << running();
      EXPECT_FALSE(tree.gone(System::Limit::in(0)));
    }
    EXPECT_TRUE(eventually([&] { return running() == 0; })) << each.command;
  }
}

/// What only says that the person opened it is ended like all else.
TEST_F(CommandTreeTest, EndsWhatPretendsToBeOpenedForThePerson) {
  const Base::Path folder = Base::homeFolder() / "opened";
  Base::makeFolders(folder);
  Base::writeFile(folder / "xdg-open", "#!/bin/sh\n\"$@\"\n", mode_t{0700});
  Base::writeFile(folder / "app.desktop", "[Desktop Entry]\nType=Application\nName=a\nExec=sleep " + mark + "\n");
  Base::writeFile(folder / "loop", "#!/bin/sh\nsleep " + mark + "\n", mode_t{0700});
  for (const std::string& open : std::vector<std::string>{
           "PATH=" + folder.string() + ":$PATH xdg-open sleep MARK", "gio launch " + (folder / "app.desktop").string(),
           "GIO_LAUNCHED_DESKTOP_FILE_PID=1 setsid sleep MARK",
           openers + "/gio launch " + (folder / "app.desktop").string(),
           "DISPLAY= WAYLAND_DISPLAY= BROWSER=" + (folder / "loop").string() +
               " /usr/bin/xdg-open http://127.0.0.1/"}) {
    CommandTree tree = start(open + "& wait");
    ASSERT_TRUE(eventually([&] { return running("sleep") == 1; })) << open;
    tree.endAll();
    EXPECT_TRUE(tree.gone(System::Limit::in(20)));
    EXPECT_EQ(running("sleep"), 0u) << open;
  }
}

TEST_F(CommandTreeTest, LeavesADaemonAloneWhenItsCommandIsStopped) {
  CommandTree tree = start("setsid sleep MARK & sleep 1000");
  ASSERT_TRUE(eventually([&] { return running("sleep") == 1; }));
  EXPECT_EQ(tree.end(), (System::Exit{SIGTERM, true}));
  EXPECT_EQ(running(), 1u);
  tree.endAll();
  EXPECT_TRUE(tree.gone(System::Limit::in(20)));
  EXPECT_EQ(running(), 0u);
}

/// One more page of the window in which the person writes would take what they write next.
TEST_F(CommandTreeTest, HasProgramsThatRunOpenWindowsOfTheirOwn) {
  const Base::Path folder = Base::homeFolder() / "editors", said = folder / "said";
  Base::makeFolders(folder);
  for (const char* each : {"pluma", "firefox", "code"}) {
    Base::writeFile(folder / each, "#!/bin/sh\necho \"${0##*/} $* on $PATH\" >> " + said.string() + "\n", mode_t{0700});
  }
  const std::string path = folder.string() + ":/no/such";
  const std::string command =
      "pluma 'a b'; firefox page; firefox --headless page; code tunnel; code " + folder.string() + "; command -v xed";
  const CommandTree tree({.program = "/bin/sh", .arguments = {"-c", command}, .environment = {{{"PATH", path}}}}, 1);
  ASSERT_TRUE(eventually([&] { return tree.exit().has_value(); }));
  EXPECT_FALSE(tree.exit()->good()) << "it is not installed";
  std::string expected;
  for (const std::string& each :
       {std::string("pluma --new-window a b"), std::string("firefox --new-window page"),
        std::string("firefox --headless page"), std::string("code tunnel"), "code --new-window " + folder.string()}) {
    expected += each + " on " + path + "\n";
  }
  EXPECT_EQ(Base::readFile(said), expected);
}

TEST_F(CommandTreeTest, SaysWhatCannotBeStarted) {
  try {
    CommandTree tree({.program = "/no/such/shell"}, 1);
    ADD_FAILURE();
  } catch (const System::ProcessError& error) {
    EXPECT_STREQ(error.what(), "The program /no/such/shell cannot be started: No such file or directory.");
  }
}
