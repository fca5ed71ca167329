#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>

#include <future>

#include "Base/Random.h"
#include "Fakes/Eventually.h"
#include "Fakes/FreePort.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Keys/AgentKeyFile.h"
#include "PlimHost/Shell/ShellFile.h"
#include "System/Crypto/Certificates.h"
#include "System/HTTPS/Client.h"
#include "System/Processes/Child.h"

using Base::JSON;
using testing::HasSubstr;

namespace {

/// The program itself, with its files in the test's home folder and no display.
struct ProgramTest : testing::Test {
  ProgramTest() {
    Base::writeFile(identity, System::newIdentity("test", 1, "zell"));
    start();
  }

  static Base::Path program() {
    return std::filesystem::canonical("/proc/self/exe").parent_path().parent_path() / "bin/plim-host";
  }
  void start() {
    launch();
    awaitDoor();
  }
  void launch() {
    System::Environment environment = System::ownEnvironment();
    environment.erase("DISPLAY");
    const Base::Descriptor output(open(log.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600));
    host.emplace(
        System::Launch{.program = program(),
                       .arguments = {"--no-menu-bar", "--identity", identity, "--port", "0", "--mcp-port", port},
                       .environment = environment,
                       .descriptors = {{1, output.get()}}});
  }
  void awaitDoor() {
    ASSERT_TRUE(eventually([&] {
      try {
        return System::HTTPS::Client().send({.url = address + "/healthz"}).status == 200;
      } catch (const System::HTTPS::Error&) {
        return false;
      }
    }));
  }
  void end(int signal) {
    host->signal(signal);
    ASSERT_TRUE(host->wait(System::Limit::in(30)));
  }

  JSON call(const std::string& tool, const JSON& arguments) {
    return call(tool, arguments, Base::readFile(PlimCore::PlimFolder::path() / "mcp-token").value());
  }
  JSON call(const std::string& tool, const JSON& arguments, const std::string& token) {
    const JSON request = {{"jsonrpc", "2.0"},
                          {"id", 1},
                          {"method", "tools/call"},
                          {"params", JSON{{"name", tool}, {"arguments", arguments}}}};
    const std::string body = System::HTTPS::Client()
                                 .send({.method = "POST",
                                        .url = address + "/mcp",
                                        .headers = {{"Authorization", "Bearer " + token}},
                                        .body = request.encoded()})
                                 .body;
    const JSON answer = JSON::parse(body);
    const JSON* result = answer["result"];
    return result ? *(*result)["structuredContent"] : answer;
  }

  /// A thread of its own writes the log.
  void expectLogged(std::string_view text) const {
    const auto all = [&] { return Base::readFile(log).value_or(""); };
    EXPECT_TRUE(eventually([&] { return all().find(text) != std::string::npos; })) << all();
  }

  const Base::Path identity = PlimCore::PlimFolder::path() / "test.p12";
  const Base::Path log = PlimCore::PlimFolder::path() / "test.log";
  const std::string port = freePort();
  const std::string address = "http://127.0.0.1:" + port;
  std::optional<System::Child> host;
};

}  // namespace

TEST_F(ProgramTest, SaysThatItHasNoDesktopToWork) {
  expectLogged("\nAgents cannot see or work this desktop. DISPLAY is not set, or nobody answers there\n");
}

TEST_F(ProgramTest, KeepsWhatItAnsweredForWhenItIsKilled) {
  for (int i = 0; i < 3; i++) {
    const std::string need = "need " + std::to_string(i) + ".";
    const JSON filed = call("report_need", {{"doing", "a"}, {"blocked", "b"}, {"need", need}});
    end(SIGKILL);
    EXPECT_TRUE(filed["id"]) << filed.encoded();
    start();
    EXPECT_THAT(call("report_need", JSON::Object()).encoded(), HasSubstr(need));
  }
}

TEST_F(ProgramTest, EndsAllThatShellCommandsStarted) {
  plim_host::ShellFile::change([](PlimCore::ShellSettings& all) { all.local = PlimCore::ShellMode::all; });
  for (int signal : {SIGTERM, SIGKILL}) {
    const JSON ran = call("shell", {{"command", "setsid sleep 1000 > /dev/null 2>&1 & echo $!"}});
    const std::string* said = ran["stdout"] ? ran["stdout"]->string() : nullptr;
    const pid_t daemon = said ? std::atoi(said->c_str()) : 0;
    ASSERT_GT(daemon, 0) << ran.encoded();
    ASSERT_EQ(kill(daemon, 0), 0);
    end(signal);
    EXPECT_TRUE(signal == SIGKILL || kill(daemon, 0) < 0) << "before the host itself ends";
    EXPECT_TRUE(eventually([&] { return kill(daemon, 0) < 0; }));
    start();
  }
}

/// The person cuts off an agent whose shell command runs: the command ends, and nothing it started calls on.
TEST_F(ProgramTest, EndsTheCommandsOfAnAgentThatIsCutOff) {
  plim_host::ShellFile::change([](PlimCore::ShellSettings& all) { all.local = PlimCore::ShellMode::all; });
  plim_host::AgentKeyFile keys(PlimCore::PlimFolder::path(), [](const std::string&) {});
  const auto key = PlimMCP::KeyBook(Base::systemWallClock(), keys).issue("Ann", {});
  ASSERT_TRUE(key);
  const Base::Path began = PlimCore::PlimFolder::path() / "began";
  const std::string command = "touch '" + began.string() + "'; sleep 600";
  auto running = std::async(std::launch::async, [&] { return call("shell", {{"command", command}}, key->value); });
  ASSERT_TRUE(eventually([&] { return std::filesystem::exists(began); }));
  EXPECT_TRUE(System::run(program(), {"agent-keys", "revoke", key->record.id}, {.seconds = 30}).exit.good());
  ASSERT_EQ(running.wait_for(std::chrono::seconds(15)), std::future_status::ready);
  EXPECT_THAT(running.get().encoded(), HasSubstr("exit_code"));
  EXPECT_THAT(call("status", JSON::Object(), key->value).encoded(), HasSubstr("unknown_key"));
}

TEST_F(ProgramTest, EndsCommandsThatRunWhenTheShellIsTurnedOff) {
  plim_host::ShellFile::change([](PlimCore::ShellSettings& all) { all.local = PlimCore::ShellMode::all; });
  const Base::Path began = PlimCore::PlimFolder::path() / "began";
  const std::string command = "touch '" + began.string() + "'; sleep 600";
  auto running = std::async(std::launch::async, [&] { return call("shell", {{"command", command}}); });
  ASSERT_TRUE(eventually([&] { return std::filesystem::exists(began); }));
  EXPECT_TRUE(System::run(program(), {"shell", "local", "off"}, {.seconds = 30}).exit.good());
  ASSERT_EQ(running.wait_for(std::chrono::seconds(15)), std::future_status::ready);
  EXPECT_THAT(running.get().encoded(), HasSubstr("the person stopped it"));
}

TEST_F(ProgramTest, TellsOfAnAgentWithAWrongKey) {
  EXPECT_THAT(call("status", JSON::Object(), "half").encoded(), HasSubstr("unknown_key"));
  expectLogged("an agent was turned away, as nobody here knows its key");
}

/// A folder stands where the token should. The host runs all the same, says what to do, and agents come in once it is
/// done.
TEST_F(ProgramTest, WaitsForItsTokensFile) {
  end(SIGTERM);
  const Base::Path file = PlimCore::PlimFolder::path() / "mcp-token";
  std::filesystem::remove(file);
  std::filesystem::create_directory(file);
  launch();
  expectLogged("Remove it or move it away, and plim makes a new one. Tried again until it opens");
  std::filesystem::remove(file);
  awaitDoor();
  EXPECT_THAT(call("status", JSON::Object()).encoded(), testing::Not(HasSubstr("unknown_key")));
}

TEST_F(ProgramTest, ShowsAgentsNoTokenOfItsDoor) {
  plim_host::ShellFile::change([](PlimCore::ShellSettings& all) { all.local = PlimCore::ShellMode::all; });
  const Base::Path file = PlimCore::PlimFolder::path() / "mcp-token";
  const std::string shown = call("shell", {{"command", "echo so; cat '" + file.string() + "'"}}).encoded();
  EXPECT_THAT(shown, HasSubstr("so"));
  EXPECT_THAT(shown, testing::Not(HasSubstr(Base::readFile(file).value())));
}

TEST_F(ProgramTest, EndsInOrderWhenItsTerminalCloses) {
  end(SIGHUP);
  EXPECT_EQ(host->exit(), System::Exit());
}

TEST_F(ProgramTest, SharesItsFilesWithNoOther) {
  const System::Finished second = System::run(program(), {"--identity", identity, "--mcp-port", "0"}, {.seconds = 30});
  EXPECT_EQ(second.exit.status, 2);
  EXPECT_THAT(second.errors, HasSubstr("another plim-host works with the files in "));
}

TEST_F(ProgramTest, SaysThatThereIsNoDisplay) {
  for (const auto& [tool, arguments] : {std::pair<const char*, JSON>{"open_app", {{"bundle_id", "org.xfce.mousepad"}}},
                                        {"open_url", {{"url", "https://plim.example"}}},
                                        {"set_clipboard", {{"text", "a"}}},
                                        {"screenshot", JSON::Object()}}) {
    EXPECT_THAT(call(tool, arguments).encoded(), HasSubstr("this computer has no display now")) << tool;
  }
}
