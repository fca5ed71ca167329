#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Files/JSONFile.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Fakes/TestApp.h"
#include "Fakes/TestIdentity.h"
#include "Fakes/WebServer.h"
#include "PlimCore/Vault/SwitchStore.h"
#include "PlimCore/Vault/VaultGate.h"
#include "PlimFill/Passkeys/PasskeyHome.h"
#include "PlimHost/Trails/TrailsFile.h"
#include "PlimMCP/Approval/PhoneConfirmer.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "PlimVault/Keys/CryptoPasskeyKeys.h"
#include "plim-host/Host/AgentServices.h"
#include "plim-host/Host/Ground.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Start/CommandLine.h"

using namespace plim_host;
using Base::JSON;
using testing::HasSubstr;

namespace {

/// An agent at the host's door, with a real application before it.
struct AgentWork : testing::Test {
  AgentWork() {
    services.letIn(*door, "token");
    app.window("Qt Fields");
  }

  JSON call(const std::string& tool, const JSON& arguments) {
    JSON request = {{"jsonrpc", "2.0"},
                    {"id", 1},
                    {"method", "tools/call"},
                    {"params", JSON{{"name", tool}, {"arguments", arguments}}}};
    PlimMCP::HTTPRequest http{"POST", "/mcp", {{"authorization", "Bearer token"}}, request.encoded()};
    JSON answer = JSON::parse(door->respond(http).body);
    const JSON* result = answer["result"];
    EXPECT_TRUE(result) << answer.encoded();
    return result ? *(*result)["structuredContent"] : JSON();
  }
  /// The id of the first element that fits, once it shows.
  std::string find(const std::string& role, const std::string& text) {
    JSON found = call("find", {{"app", id}, {"role", role}, {"text", text}, {"wait", 10}});
    const JSON* matches = found["matches"];
    EXPECT_TRUE(matches && !matches->array()->empty()) << found.encoded();
    return matches ? *matches->array()->at(0)["element"]->string() : "";
  }
  std::string appOf(pid_t pid) {
    std::string found;
    EXPECT_TRUE(eventually([&] {
      const JSON apps = call("list_apps", JSON::Object());
      for (const JSON& each : *apps["apps"]->array()) {
        if (*each["pid"] == JSON(pid)) found = *each["bundle_id"]->string();
      }
      return !found.empty();
    }));
    return found;
  }
  std::string text(const JSON& answer, std::string_view key) {
    const JSON* value = answer[key];
    return value && value->string() ? *value->string() : answer.encoded();
  }

  /// Trails keep to installed applications, whose names last.
  static TestApp installed(const std::string& name) {
    TestApp::install(std::filesystem::canonical("/proc/self/exe").replace_filename(name));
    return TestApp::own(name);
  }

  TestApp app = installed("QtFields");
  Launch launch;
  AgentServices services{launch, [](Event) {}};
  std::shared_ptr<PlimMCP::ToolDoor> door = services.localDoor("http://127.0.0.1:1/mcp");
  std::string id;
};

TEST_F(AgentWork, IsKeptAsATrailThatRunsAgainWhereItFits) {
  id = appOf(app.pid());

  // What the agent does once.
  JSON set = call("set_value", {{"element", find("AXTextField", "Name")}, {"value", "Ann"}});
  EXPECT_THAT(text(set, "replaced"), HasSubstr("한글"));
  call("click", {{"element", find("AXButton", "Ask")}});
  find("AXStaticText", "Sure?");
  JSON check = {{"app", id}, {"text", "Sure?"}};
  JSON keep = {{"name", "ask"}, {"about", "asks"}, {"steps", 2}, {"check", check}, {"params", JSON{{"who", "Ann"}}}};
  EXPECT_EQ(text(call("trails", {{"keep", keep}}), "kept"), "ask");
  call("key", {{"app", id}, {"key", "escape"}});
  call("find", {{"app", id}, {"text", "Sure?"}, {"gone", true}, {"wait", 10}});

  // And what the trail does.
  JSON run = {{"name", "ask"}, {"run", true}, {"params", JSON{{"who", "Ben"}}}};
  EXPECT_EQ(text(call("trails", run), "code"), "off") << "until the person turns it on";
  TrailsFile::file().write({TrailsFile::Run::on});
  JSON ran = call("trails", run);
  EXPECT_TRUE(ran["done"]) << ran.encoded();
  JSON found = call("find", {{"app", id}, {"text", "Ben"}, {"exact", true}});
  EXPECT_TRUE(found["matches"]) << found.encoded();

  // The question is still open: the screen is not what it was.
  JSON stopped = call("trails", run);
  EXPECT_EQ(text(stopped, "code"), "trail_stopped");
  EXPECT_FALSE(text(stopped, "message").empty());
}

/// Signs in while the person picks the first login on their card.
struct SignInWork : AgentWork {
  SignInWork() {
    *host.seen = true;
    host.vault.gate->open();
  }

  void keep(const std::string& name, PlimCore::VaultPlace place) {
    host.vault.store->keep("pass word", {.name = name, .kind = PlimCore::VaultKind::login("ann"), .places = {place}});
  }
  JSON signIn(const JSON& arguments) {
    Base::Task person("person", [&] {
      const int64_t first = next;
      EXPECT_TRUE(eventually([&] {
        for (int64_t id = first; id < first + 5; id++) {
          if (host.confirmer.desk().answer(id, 2)) return next = id + 1, true;
        }
        return false;
      }));
    });
    return call("sign_in", arguments);
  }

  const WebServer shop{[](const WebServer::Request&) {
    return WebServer::Answer{200,
                             "<title>Shop</title><form><input aria-label=Account autofocus><input type=password "
                             "aria-label=Secret></form>",
                             {{"Content-Type", "text/html"}}};
  }};
  const std::string address = "http://127.0.0.1:" + std::to_string(shop.port());
  Host host = services.host();
  /// The number of the next card. The file has that of the next run's first, 100000 further on.
  int64_t next = *Base::JSONFile<int64_t>(services.ground().folder / "cards.json").read() - 100'000;
};

TEST_F(SignInWork, FillsTheFormOfAProgram) {
  id = appOf(app.pid());
  keep("fields", PlimCore::VaultPlace::app(id));
  const std::string mail = find("AXTextField", "mail address");
  const JSON done = signIn({{"app", id}, {"element", mail}});
  EXPECT_EQ(text(done, "signed_in"), "fields");
  EXPECT_EQ(text(done, "field"), "password");
  EXPECT_EQ(done["held_before"] ? *done["held_before"] : JSON(), JSON(6)) << done.encoded();
  // The field holds the password in place of what it held.
  const JSON again = signIn({{"app", id}});
  EXPECT_EQ(again["held_before"] ? *again["held_before"] : JSON(), JSON(9)) << again.encoded();
}

TEST_F(SignInWork, FillsThePageOfABrowser) {
  TestApp browser = TestApp::chromium(address + "/", {"--force-renderer-accessibility"});
  browser.window("Shop");
  id = appOf(browser.pid());
  keep("shop", PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of(address), PlimCore::VaultSite::Match::host));
  const JSON done = signIn({{"app", id}, {"element", find("AXTextField", "Account")}});
  EXPECT_EQ(text(done, "signed_in"), "shop");
  EXPECT_EQ(text(done, "field"), "password");
  EXPECT_EQ(text(call("sign_in", {{"app", id}, {"refused", true}}), "marked"), "shop");
}

TEST_F(SignInWork, FillsATabOfTheAgentBrowser) {
  id = text(*call("open_url", {{"url", address + "/"}, {"bundle_id", "plim.browser"}})["after"], "bundle_id");
  keep("tab", PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of(address), PlimCore::VaultSite::Match::host));
  const JSON done = signIn({{"app", id}, {"element", find("AXTextField", "Account")}});
  EXPECT_EQ(text(done, "signed_in"), "tab") << done.encoded();
}

/// A browser that takes a test's certificate for a good one: pages may use passkeys over HTTPS alone.
struct TrustingBrowser {
  TrustingBrowser() {
    const std::string key =
        System::run("sh", {"-c", "openssl x509 -pubkey -noout -in " + identity.certificate().string() +
                                     " | openssl pkey -pubin -outform der | openssl dgst -sha256 "
                                     "-binary | base64"})
            .output;
    Base::writeFile(program,
                    "#!/bin/sh\nexec chromium --ignore-certificate-errors-spki-list=" +
                        std::string(Base::trimmed(key)) + " \"$@\"\n",
                    mode_t{0700});
    Base::writeFile(entry, "[Desktop Entry]\nType=Application\nName=Chrome\nExec=" + program.string() + " %U\n");
  }
  ~TrustingBrowser() { Base::removeFile(entry); }

  const TestIdentity identity;
  const Base::Path program = Base::homeFolder() / "trusting-browser",
                   entry = Base::homeFolder() / ".local/share/applications/com.google.Chrome.desktop";
  const WebServer site{[](const WebServer::Request&) {
                         return WebServer::Answer{
                             200,
                             R"html(<title>Site</title><button onclick="sign()">Sign in</button><script>
      const sign = () => navigator.credentials.get({publicKey: {challenge: new Uint8Array(9)}})
        .then(it => document.title = it.id, error => document.title = error.name)</script>)html",
                             {{"Content-Type", "text/html"}}};
                       },
                       identity.identity()};
};

struct PasskeyWork : TrustingBrowser, SignInWork {};

TEST_F(PasskeyWork, SignsInWithOneThatTheAgentNeverSees) {
  const PlimVault::CryptoPasskeyKeys keys;
  PlimFill::PasskeyHome::keep(*host.vault.store, {"localhost", "ann", {"credential"}, {"7"}}, keys.make().key);
  id = text(*call("open_url", {{"url", site.address() + "/"}, {"bundle_id", "plim.browser"}})["after"], "bundle_id");
  const JSON lent = signIn({{"app", id}});
  EXPECT_EQ(text(lent, "passkey"), "localhost") << lent.encoded();
  call("click", {{"element", find("AXButton", "Sign in")}});
  EXPECT_TRUE(eventually([&] {
    return text(call("observe", {{"app", id}}), "outline").find(Base::base64URL("credential")) != std::string::npos;
  }));
}

}  // namespace
