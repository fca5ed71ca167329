#include <gtest/gtest.h>
#include <signal.h>

#include "Base/Text/Text.h"
#include "Base/Time/Clock.h"
#include "Fakes/Eventually.h"
#include "System/Processes/CommandTree.h"
#include "System/Processes/Opened.h"
#include "System/Processes/Programs.h"

namespace {

std::vector<pid_t> editorsOf(const std::string& document) {
  std::vector<pid_t> found;
  for (const auto& each : std::filesystem::directory_iterator("/proc")) {
    const auto pid = Base::wholeNumber(each.path().filename().string());
    if (!pid || System::programOf(static_cast<pid_t>(*pid)).filename() != "mousepad") continue;
    const std::string words = Base::readFile(each.path() / "cmdline").value_or("");
    if (words.find(document) != words.npos) found.push_back(static_cast<pid_t>(*pid));
  }
  return found;
}

}  // namespace

/// The person may have unsaved work in an application that a command opened for them.
TEST(OpenedApps, OutliveTheCommandThatOpenedThem) {
  const std::string document = Base::homeFolder() / "document.txt", other = Base::homeFolder() / "other.txt";
  Base::writeFile(document, "text");
  const std::string openers = System::companion("plim-shell").replace_filename("openers");
  const System::CommandTree tree(
      {.program = "/bin/sh",
       .arguments = {"-c", "GIO_LAUNCHED_DESKTOP_FILE_PID=1 setsid mousepad --disable-server " + other + " & " +
                               openers + "/gio launch /usr/share/applications/org.xfce.mousepad.desktop " + document}},
      1);
  EXPECT_TRUE(eventually([&] { return tree.exit().has_value(); }));
  EXPECT_TRUE(tree.exit()->good());
  ASSERT_TRUE(eventually([&] { return editorsOf(document).size() == 1 && editorsOf(other).size() == 1; }));
  tree.endAll();
  EXPECT_TRUE(tree.gone(System::Limit::in(20)));
  EXPECT_TRUE(editorsOf(other).empty()) << "it only said that it was opened so";
  ASSERT_EQ(editorsOf(document).size(), 1u);
  kill(editorsOf(document)[0], SIGKILL);
}

/// Without a desktop to start it, the system's program waits until the application has ended.
TEST(OpenedApps, KeepNoCommandWaitingAndAreThePersons) {
  const Base::Path config = Base::homeFolder() / ".config", entries = Base::homeFolder() / ".local/share/applications";
  Base::makeFolders(config);
  Base::makeFolders(entries);
  Base::writeFile(config / "mimeapps.list",
                  "[Default Applications]\ntext/plain=org.xfce.mousepad.desktop\n"
                  "x-scheme-handler/http=org.xfce.mousepad.desktop\n");
  const double before = Base::systemWallClock().since1970();
  const std::string openers = System::companion("plim-shell").replace_filename("openers"),
                    site = "http://127.0.0.1:9/" + std::to_string(getpid()) + "/";
  const Base::Path file = Base::homeFolder() / "opened.txt";
  Base::writeFile(file, "text");

  struct Case {
    std::string words, opened;
    bool isPersons;
  };
  const Case cases[] = {{"", site + "1", true},
                        {"XDG_DATA_HOME=/tmp ", site + "2", false},  // an agent may have set it up there
                        {"", file, false}};                          // which can be a program
  for (const Case& each : cases) {
    const System::CommandTree tree(
        {.program = "/bin/sh", .arguments = {"-c", each.words + openers + "/xdg-open " + each.opened}}, 1);
    ASSERT_TRUE(eventually([&] { return tree.exit().has_value(); }));
    EXPECT_TRUE(tree.exit()->good());
    ASSERT_TRUE(eventually([&] { return editorsOf(each.opened).size() == 1; }));  // perhaps after the command's end
    const pid_t editor = editorsOf(each.opened)[0];
    EXPECT_TRUE(System::isInAgentShell(editor));
    EXPECT_EQ(System::isOpenedForPerson(editor, before), each.isPersons) << each.words << each.opened;
    Base::writeFile(entries / "other.desktop", "[Desktop Entry]\nExec=mousepad --another-way\n");
    EXPECT_FALSE(System::isOpenedForPerson(editor, before)) << "an agent may have chosen the program";
    Base::removeFile(entries / "other.desktop");
    kill(editor, SIGKILL);
  }
}
