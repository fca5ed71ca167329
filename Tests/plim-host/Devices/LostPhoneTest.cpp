#include <gmock/gmock.h>

#include "Base/Text/Coding.h"
#include "Fakes/HostProgram.h"
#include "Fakes/RemoteAgent.h"
#include "Fakes/VaultService.h"
#include "Fakes/WebServer.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Secrets/SecretRef.h"
#include "PlimHost/Browser/BrowserFile.h"
#include "PlimHost/Keys/GrantFile.h"
#include "PlimHost/Secrets/SecretsFile.h"
#include "PlimHost/Shell/ShellFile.h"
#include "PlimProtocol/Messages/Keeping.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimProtocol/Messages/PromptCards.h"
#include "System/Crypto/Digest.h"

using namespace plim_host;
using PlimProtocol::MessageKind;
using testing::HasSubstr;

namespace {

/// The program with a phone that lets in whatever it can.
struct LostPhone : testing::Test {
  using Headers = std::vector<std::pair<std::string, std::string>>;

  LostPhone() {
    std::filesystem::remove(PlimCore::PlimFolder::path() / "stop.json");  // another test may have stopped agents
    Base::writeFile(services, Base::JSON{{"service", server.address()}}.encoded());
    Base::writeFile(PlimCore::PlimFolder::path() / "vault.json", R"({"place": "plim"})");
    host.emplace(false, agent.door());
    host->logged("REMOTE door");
    host->meet(phone);
  }
  ~LostPhone() override {
    host.reset();  // it writes there
    std::filesystem::remove_all(PlimCore::PlimFolder::path());
  }

  System::HTTPS::Response ask(const std::string& method, const std::string& path, const std::string& body,
                              const Headers& headers) const {
    return System::HTTPS::Client().send(
        {.method = method, .url = "http://127.0.0.1:" + agent.port + path, .headers = headers, .body = body});
  }
  /// Says yes to the next card, or presses another button of it.
  void approve(int64_t button = 1) {
    const auto card = phone.nextJSON<PlimProtocol::PromptShown>(MessageKind::promptShown);
    ASSERT_TRUE(card);
    phone.sendJSON(MessageKind::promptChoice, PlimProtocol::PromptChoice{card->id, button, {}});
  }
  /// The agent reads a value that is hidden, and the phone says that it never has to be.
  void showForGood() {
    const Base::JSON read = agent.call("shell", {{"command", "echo token: sk-x7Qm2Lp9Rt4Vw8Yz1Bn6Kd3Hf5Jg0"}});
    const auto refs = PlimCore::SecretRef::all(read.encoded());
    ASSERT_FALSE(refs.empty()) << read.encoded();
    Base::Task person("person", [&] { approve(2); });
    const Base::JSON shown = agent.call("reveal", {{"secret", refs[0].second.description()}, {"reason", "to name it"}});
    EXPECT_THAT(shown.encoded(), HasSubstr("for_good"));
  }
  /// The phone keeps a value, and lets the agent put it where its key opens all.
  void moveItem() {
    phone.sendJSON(MessageKind::keepValue, PlimProtocol::KeepValue{.name = "bank", .value = "a value"});
    host->logged("vault: kept bank");
    Base::Task person("person", [&] { approve(); });
    const Base::JSON groups = {{"open", Base::JSON::Array{"bank"}}};
    EXPECT_THAT(agent.call("group_secrets", {{"groups", groups}}).encoded(), HasSubstr(R"("added":{"open":1})"));
  }
  /// The agent opens more of the vault to itself and another one, each with the phone's yes.
  void openVault() {
    phone.sendJSON(MessageKind::keepValue, PlimProtocol::KeepValue{.name = "pin", .value = "Tide-q7w2x9k4-pier"});
    host->logged("vault: kept pin");
    const struct {
      const char* tool;
      Base::JSON arguments;
    } steps[] = {{"take_secrets", {{"names", Base::JSON::Array{"pin"}}}},
                 {"set_plain", {{"names", Base::JSON::Array{"pin"}}}},
                 {"set_key_names", {{"key", "Cid"}, {"on", true}}}};
    for (const auto& each : steps) {
      Base::Task person("person", [&] { approve(); });
      const Base::JSON done = agent.call(each.tool, each.arguments);
      EXPECT_FALSE(done["error"]) << done.encoded();
    }
  }
  AgentKeyFile keys{PlimCore::PlimFolder::path(), [](const auto&) {}};
  void approveKey() {
    Base::Task person("person", [&] { approve(); });
    EXPECT_EQ(
        ask("POST", "/agent-keys", R"({"agent":"Ben"})", {{"Authorization", "Bearer " + agent.made.value}}).status,
        200);
  }
  void approveSignIn() {
    const std::string callback = "https%3A%2F%2Fclaude.ai%2Fapi%2Fmcp%2Fauth_callback", verifier = "verifier";
    auto begun = ask("GET",
                     "/authorize?response_type=code&client_id=c&code_challenge_method=S256&redirect_uri=" + callback +
                         "&code_challenge=" + Base::base64URL(System::sha256(verifier)),
                     "", {});
    const std::string cookie = begun.headers["set-cookie"].substr(0, begun.headers["set-cookie"].find(';'));
    const auto look = [&] { return ask("GET", begun.headers["location"], "", {{"Cookie", cookie}}); };
    EXPECT_EQ(look().status, 200);
    approve();
    std::string back;
    EXPECT_TRUE(eventually([&] { return !(back = look().headers["location"]).empty(); }));
    const size_t from = back.find("code=") + 5;
    EXPECT_EQ(ask("POST", "/token",
                  "grant_type=authorization_code&client_id=c&redirect_uri=" + callback + "&code_verifier=" + verifier +
                      "&code=" + back.substr(from, back.find('&', from) - from),
                  {})
                  .status,
              200);
  }
  void loosen(const std::string& option, const std::string& value) {
    phone.sendJSON(MessageKind::changeOption, PlimProtocol::ChangeOption{option, value});
    host->logged("option " + option + " = " + value + " by Phone");
  }
  /// Of the shared vault.
  static std::string member(const std::string& name, const std::string& home, const std::string& command,
                            const std::string& argument = "") {
    System::Environment environment = System::ownEnvironment();
    environment["HOME"] = home;
    const Base::Path program = std::filesystem::canonical("/proc/self/exe").replace_filename("vault-member");
    const System::Finished done = System::run(program, {name, command, argument}, {.environment = environment});
    EXPECT_TRUE(done.exit.good()) << command << ": " << done.errors;
    return done.output;
  }
  /// The phone lets somebody into the vault, itself or another one.
  void joinVault(const std::string& name) {
    const Base::Path home = Base::homeFolder() / name;
    const Base::Path copy = home / services.lexically_relative(Base::homeFolder());
    Base::makeFolders(copy.parent_path());
    std::filesystem::copy_file(services, copy);
    const std::string words = member(name, home, "ask");
    phone.sendJSON(MessageKind::joinVault, PlimProtocol::JoinVault{std::string(Base::trimmed(words))});
    host->logged("vault: " + name + " joined from the phone Phone");
    member(name, home, "joined", words);
  }
  /// In a terminal, where the person types.
  std::string inTerminal(const std::string& command, const std::string& typed) const {
    const std::string program =
        std::filesystem::canonical("/proc/self/exe").parent_path().parent_path() / "bin/plim-host";
    return System::run("/usr/bin/script", {"-qec", program + " " + command, "/dev/null"}, {.input = typed}).output;
  }

  VaultService vault;
  WebServer server{[this](const WebServer::Request& request) { return vault.answer(request); }};
  const Base::Path services = PlimCore::PlimFolder::path() / "services.json";
  RemoteAgent agent{{.collections = {"open"}, .items = {"bank"}}};
  Phone phone;
  std::optional<HostProgram> host;
};

TEST_F(LostPhone, IsForgottenWithAllThatItLetIn) {
  approveKey();
  approveSignIn();
  loosen("shell.remote", "all");
  loosen("browser.remote", "on");
  showForGood();
  moveItem();
  keys.change([](auto& all) { all.push_back({.id = "c1", .agent = "Cid"}); });
  openVault();
  joinVault("Phone");
  joinVault("Tablet");

  EXPECT_THAT(inTerminal("forget Phone", "maybe\nno\n"),
              HasSubstr("To take back later what it let in: plim-host forget "));
  EXPECT_TRUE(phone.ended());
  EXPECT_EQ(ShellFile::load().remote, PlimCore::ShellMode::all);
  EXPECT_THAT(inTerminal("devices", ""), HasSubstr("Phone  forgotten; plim-host forget "));

  const std::string said = inTerminal("forget Phone", "yes\n");
  for (const char* each : {"the agent key of Ben", "the sign-in of claude.ai", "shell commands of remote agents",
                           "the plim browser for remote agents", "which is not hidden", "'bank' in the group 'open'",
                           "'pin' of the vault for the agent key of Ann", "that 'pin' is not hidden",
                           "the vault's names for the agent key of Cid", "the seat 'Phone'", "the seat 'Tablet'"}) {
    EXPECT_THAT(said, HasSubstr(each));
  }
  EXPECT_THAT(said, testing::Not(HasSubstr("Not taken back")));
  EXPECT_EQ(ShellFile::load().remote, PlimCore::ShellMode::off);
  EXPECT_FALSE(BrowserFile::load().remote);
  EXPECT_THAT(SecretsFile::rules().shown, testing::Optional(testing::IsEmpty()));
  const std::vector<PlimMCP::AgentKeys::Key> left = keys.load();
  ASSERT_EQ(left.size(), 2u) << "those of Ann and Cid";
  EXPECT_THAT(left[0].reach.items, testing::ElementsAre("bank"));
  EXPECT_FALSE(left[1].reach.names);
  EXPECT_TRUE(GrantFile(PlimCore::PlimFolder::path(), [](const auto&) {}).load().empty());
  EXPECT_THAT(member("studio", Base::homeFolder(), "seats"),
              testing::Not(testing::AnyOf(HasSubstr("Phone"), HasSubstr("Tablet"))));
  EXPECT_THAT(inTerminal("devices", ""), testing::Not(HasSubstr("forgotten")));

  ShellFile::change([](auto& settings) { settings.remote = PlimCore::ShellMode::all; });
  const std::string pin = "Tide-q7w2x9k4-pier";
  EXPECT_TRUE(eventually([&] {
    return agent.call("shell", {{"command", "echo " + pin}}).encoded().find("{{secret:") != std::string::npos;
  })) << "the running host hides it again";
}

}  // namespace
