#include "plim-host/Start/CommandLine.h"

#include <gtest/gtest.h>

#include "PlimHost/Shell/ShellFile.h"
#include "System/Processes/Child.h"
#include "System/Processes/Programs.h"

using namespace plim_host;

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
