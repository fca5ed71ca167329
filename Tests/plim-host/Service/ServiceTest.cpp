#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>

#include <fstream>

#include "Base/Text/Text.h"
#include "Fakes/Eventually.h"
#include "PlimHost/Service/HostService.h"
#include "PlimHost/Service/ServiceCommands.h"
#include "System/LoginAgent/LoginAgent.h"
#include "System/LoginAgent/PropertyList.h"
#include "System/Processes/Child.h"

using namespace plim_host;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

Base::Path host() { return std::filesystem::canonical("/proc/self/exe").parent_path().parent_path() / "bin/plim-host"; }

/// What has ended may stay in the system's table until somebody asks for its status.
bool runs(pid_t pid) {
  const std::string status = Base::readFile("/proc/" + std::to_string(pid) + "/stat").value_or(") Z");
  return status[status.rfind(')') + 2] != 'Z';
}

struct LoginAgentTest : testing::Test {
  const Base::Path folder = Base::homeFolder() / "agent $1 \"a\\b\"";
  const Base::Path file = folder / "test.agent.plist", starts = folder / "starts";
  const System::LoginAgent agent{host(), host().parent_path() / "plim-start"};

  ~LoginAgentTest() override {
    agent.launchctl({"bootout", "gui/1/test.agent"});
    EXPECT_TRUE(eventually([&] { return agent.launchctl({"print", "gui/1/test.agent"}).status != 0; }));
  }

  /// The program notes each of its starts on a line.
  void describe(const std::string& then) {
    Base::makeFolders(folder);
    const std::string script =
        "echo out; printf '%s\\n' \"$XPC_SERVICE_NAME$DESKTOP_AUTOSTART_ID $PWD\" >> starts; " + then;
    Base::writeFile(
        file, System::PropertyList::text(Base::JSON{{"Label", "test.agent"},
                                                    {"ProgramArguments", Base::JSON::Array{"/bin/sh", "-c", script}},
                                                    {"MachServices", Base::JSON{{"test.line", true}}},
                                                    {"StandardOutPath", (folder / "log").string()},
                                                    {"WorkingDirectory", folder.string()}}));
  }
  size_t started() const {
    const std::string text = Base::readFile(starts).value_or("");
    return size_t(std::ranges::count(text, '\n'));
  }
  HostService::Status status() const {
    return HostService::status(agent.launchctl({"print", "gui/1/test.agent"}).output);
  }
};

TEST_F(LoginAgentTest, KeepsAProgramRunning) {
  describe("exec sleep 1000");
  setenv("DESKTOP_AUTOSTART_ID", "of the keeper alone", true);
  ASSERT_EQ(agent.launchctl({"bootstrap", "gui/1", file}).output, "");
  unsetenv("DESKTOP_AUTOSTART_ID");
  const HostService::Status first = status();
  EXPECT_EQ(first.state, "running");
  EXPECT_THAT(agent.launchctl({"print", "gui/1/test.agent"}).output, HasSubstr("\"test.line\""));
  ASSERT_TRUE(first.pid && eventually([&] { return started() == 1; }));
  EXPECT_EQ(Base::readFile(starts), "test.agent " + folder.string() + "\n");
  EXPECT_EQ(Base::readFile(folder / "log"), "out\n");

  const Base::Path unwritten = Base::homeFolder() / ".local/state/test.agent.state.new";
  std::filesystem::create_directory(unwritten);  // as on a full disk
  const std::string description = Base::readFile(file).value();
  Base::writeFile(file, "<plist><di");  // damaged, it still says what it did before
  kill(pid_t(*first.pid), SIGKILL);
  EXPECT_TRUE(eventually([&] { return started() == 2; }));
  EXPECT_TRUE(eventually([&] { return status().pid.value_or(*first.pid) != *first.pid; }));
  std::filesystem::remove(unwritten);
  Base::writeFile(file, description);
  ASSERT_EQ(agent.launchctl({"kickstart", "-k", "gui/1/test.agent"}).output, "");
  EXPECT_TRUE(eventually([&] { return started() == 3; }));
  const HostService::Status third = status();
  EXPECT_NE(third.pid, first.pid);

  // At the next login the desktop runs the entry; the new keeper takes the old one's place.
  const Base::Path entry = Base::homeFolder() / ".config/autostart/test.agent.desktop";
  const System::Finished login = System::run("gio", {"launch", entry}, {.seconds = 20});
  EXPECT_TRUE(eventually([&] { return started() == 4; })) << login.errors;
  EXPECT_FALSE(runs(pid_t(*third.pid)));

  // A keeper that is killed leaves the program behind; the next one ends that first.
  std::string print;
  ASSERT_TRUE(eventually([&] {
    print = agent.launchctl({"print", "gui/1/test.agent"}).output;
    return print.find("keeper = ") != print.npos && HostService::status(print).pid;
  }));
  const pid_t left = pid_t(*HostService::status(print).pid);
  kill(std::stoi(print.substr(print.find("keeper = ") + 9)), SIGKILL);
  ASSERT_TRUE(eventually([&] { return agent.launchctl({"print", "gui/1/test.agent"}).status != 0; }));
  EXPECT_EQ(kill(left, 0), 0);
  EXPECT_EQ(agent.launchctl({"bootstrap", "gui/1", file}).output, "");
  EXPECT_TRUE(eventually([&] { return started() == 5; }));
  EXPECT_FALSE(runs(left));

  // Quitting lasts until the next login.
  auto ended = [&] { return agent.launchctl({"print", "gui/1/test.agent"}).status != 0; };
  EXPECT_EQ(agent.launchctl({"stop", "gui/1/test.agent"}).status, 0);
  EXPECT_TRUE(eventually(ended));
  EXPECT_TRUE(std::filesystem::exists(entry));
  EXPECT_EQ(agent.launchctl({"bootstrap", "gui/1", file}).output, "");
  EXPECT_TRUE(eventually([&] { return started() == 6; }));

  EXPECT_EQ(agent.launchctl({"bootout", "gui/1/test.agent"}).status, 0);
  EXPECT_FALSE(std::filesystem::exists(entry));
  EXPECT_TRUE(eventually(ended));
  EXPECT_EQ(started(), 6u);
}

TEST_F(LoginAgentTest, SaysWhatCannotBeStarted) {
  EXPECT_THAT(agent.launchctl({"bootstrap", "gui/1", folder / "none"}).output, HasSubstr("There is no file"));
  Base::writeFile(folder / "broken", "<plist><dict><key>Label</key>");
  EXPECT_NE(agent.launchctl({"bootstrap", "gui/1", folder / "broken"}).status, 0);
  EXPECT_NE(agent.launchctl({"kickstart", "-k", "gui/1/test.agent"}).status, 0);
}

/// As after the home got another path with the person's new name.
TEST(ServiceTest, TakesTheKeyOfTodaysHome) {
  const Base::Path own = ServiceCommands::ownKey();
  ServiceCommands::flagsFile().write({"--identity", "/gone" / own.relative_path(), "--rendezvous"});
  EXPECT_EQ(ServiceCommands::flags(), (std::vector<std::string>{"--identity", own, "--rendezvous"}));
  const std::vector<std::string> named = {"--identity", "/gone/keys/mine.p12"};
  ServiceCommands::flagsFile().write(named);
  EXPECT_EQ(ServiceCommands::flags(), named) << "phones know it";
  ServiceCommands::flagsFile().remove();
}

TEST(ServiceTest, InstallsTheHostAndRemovesIt) {
  const Base::Path app = Base::homeFolder() / "plim.app/Contents/MacOS/plim-host";
  Base::makeFolders(app.parent_path());
  // With what it loads, which lies beside it.
  for (const char* name : {"plim-host", "plim-host-windows.so", "desktop-pictures.so"}) {
    std::error_code otherDisk;
    const Base::Path file = host().parent_path() / name, here = app.parent_path() / name;
    std::filesystem::create_hard_link(file, here, otherDisk);
    if (otherDisk) std::filesystem::copy_file(file, here);
  }
  auto service = [&](std::vector<std::string> words) {
    words.insert(words.begin(), "service");
    return System::run(app, words, {.folder = Base::homeFolder()});
  };
  EXPECT_EQ(service({}).output, "not installed (plim-host service install)\n");
  EXPECT_THAT(service({"reload"}).errors, HasSubstr("plist: not installed (plim-host service install)\n"));
  System::Finished run = service({"install", "--identity", "plim-spike.p12"});
  EXPECT_EQ(run.exit.status, 2);
  EXPECT_THAT(run.errors, HasSubstr((Base::homeFolder() / "plim-spike.p12").string() + ": not found."));
  EXPECT_FALSE(std::filesystem::exists(ServiceCommands::agentFile()));

  const std::string key = ServiceCommands::ownKey();
  run = service({"install", "--password", "of tests", "--port", "0", "--mcp-port", "0"});
  EXPECT_THAT(run.output, StartsWith("Made this computer's host key: " + key + "\nplim-host starts at login"))
      << run.errors;
  EXPECT_THAT(run.output, HasSubstr("\nstate: running, pid "));
  EXPECT_THAT(run.output, HasSubstr("--password --port 0 --mcp-port 0\n"));
  EXPECT_EQ(std::filesystem::status(ServiceCommands::agentFile()).permissions(), std::filesystem::perms(0600));
  auto logged = [&] { return Base::readFile(ServiceCommands::log()).value_or(""); };
  EXPECT_TRUE(eventually([&] { return logged().find("paired device(s)") != std::string::npos; })) << logged();

  PlimCore::OpenAsk ask{"a1", Base::systemWallClock().since1970()};
  ServiceCommands::openAsksFile().write({ask});
  EXPECT_EQ(service({"restart"}).exit.status, 2);
  EXPECT_EQ(service({"restart", "--now"}).exit.status, 0);

  EXPECT_EQ(service({"uninstall"}).output,
            "plim has ended, and no longer starts at login.\nnot installed (plim-host service install)\n");
  EXPECT_THAT(service({"install", "--port", "0", "--mcp-port", "0"}).output, HasSubstr("--identity " + key))
      << "this folder has none";
  service({"uninstall"});
  EXPECT_TRUE(eventually([] {
    try {
      ServiceCommands::launchctl({"print", ServiceCommands::target()});
      return false;
    } catch (const ServiceCommands::Failed&) {
      return true;
    }
  }));
  EXPECT_EQ(ServiceCommands::flags(),
            (std::vector<std::string>{"--identity", key, "--password", "of tests", "--port", "0", "--mcp-port", "0"}));
}

}  // namespace
