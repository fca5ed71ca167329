#include "plim-host/Start/CommandLine.h"

#include <gtest/gtest.h>

#include "PlimHost/Shell/ShellFile.h"
#include "System/Processes/Child.h"
#include "System/Processes/Programs.h"

using namespace plim_host;

TEST(CommandLine, TellsWhatItKnows) {
  const std::string host = System::companion("plim-host");
  const System::Finished misspelt = System::run(host, {"shel", "local", "off"});
  EXPECT_EQ(misspelt.exit.status, 2);
  EXPECT_EQ(misspelt.errors, "plim-host knows no \"shel\". plim-host --help lists what it does.\n");
  const std::string help = System::run(host, {"--help"}).output;
  EXPECT_EQ(System::run(host, {"launcher", "--help"}).output, help) << "and installs nothing";
  for (const SubCommand& each : subCommands()) {
    if (!each.does.empty()) EXPECT_NE(help.find("\n  " + std::string(each.word) + " "), std::string::npos) << each.word;
  }
}

/// A word behind the value could pass for it.
TEST(CommandLine, TakesNoWordsTooMany) {
  const std::string host = System::companion("plim-host");
  using Words = std::vector<std::string>;
  for (const Words& words : {Words{"shell", "local", "all", "off"}, Words{"browser", "remote", "on", "off"},
                             Words{"agent-keys", "revoke", "all", "off"}, Words{"devices", "off"},
                             Words{"service", "restart", "off"}, Words{"service", "uninstall", "off"}}) {
    EXPECT_EQ(System::run(host, words).exit.status, 2) << words[0];
  }
  EXPECT_FALSE(std::filesystem::exists(ShellFile::file().path()));
}

/// A host that left one out would let agents into every application.
TEST(CommandLine, StartsWithNoFlagThatItDoesNotKnow) {
  const std::string host = System::companion("plim-host");
  using Words = std::vector<std::string>;
  for (const Words& words :
       {Words{"--agent-app", "org.mail"}, Words{"--port", "0", "--no-menubar"},
        Words{"--agent-apps", "org.mail,", "org.notes"}, Words{"--agent-apps", "mousepad,mausepad"},
        Words{"pair", "--prot", "4433"}, Words{"service", "install", "--agent-app", "org.mail"}}) {
    const System::Finished refused = System::run(host, words);
    EXPECT_EQ(refused.exit.status, 2) << words.back();
    EXPECT_NE(refused.errors.find("plim-host knows no "), std::string::npos) << refused.errors;
  }
  const System::Finished joined = System::run(host, {"--password=secret", "--port", "0"});
  EXPECT_EQ(joined.exit.status, 2);
  EXPECT_EQ(joined.errors, "plim-host takes values behind a blank: --password VALUE\n");
  EXPECT_EQ(System::run(host, {"--port", "0", "--help"}).exit.status, 0);
}

TEST(CommandLine, AgentsDoNotSetWhatTheyMayDo) {
  // A shell that goes by the name of the program around agents' commands.
  const Base::Path shell = Base::homeFolder() / "plim-shell-test";
  std::filesystem::copy_file(std::filesystem::canonical("/bin/sh"), shell);
  const std::string host = System::companion("plim-host");
  auto status = [&](const std::string& words) {
    return System::run(shell, {"-c", "'" + host + "' " + words + "; exit $?"}).exit.status;
  };
  EXPECT_EQ(status("shell remote all"), 77);
  EXPECT_EQ(status("pair"), 77);
  EXPECT_EQ(status("devices"), 0);
  EXPECT_FALSE(std::filesystem::exists(ShellFile::file().path()));
  EXPECT_EQ(System::run(host, {"shell", "remote", "all"}).exit.status, 0);
  ShellFile::file().remove();
  Base::removeFile(shell);
}
