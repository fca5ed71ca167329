#include "plim-host/Options/VaultNews.h"

#include <gmock/gmock.h>

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Fakes/FakeHost.h"
#include "Fakes/WebServer.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Vault/SwitchStore.h"
#include "PlimHost/Vault/VaultFile.h"
#include "PlimProtocol/Messages/Options.h"
#include "System/Crypto/Digest.h"
#include "System/Keychain/Keychain.h"
#include "plim-host/Loop/VaultCheck.h"
#include "plim-host/Options/Options.h"
#include "plim-host/Options/VaultReads.h"

using namespace plim_host;
using PlimCore::VaultItem;
using PlimWords::Lang;
using testing::HasSubstr;

namespace {

/// Two passwords leaked, as a breached-password service of the test's own knows.
struct VaultNewsTest : FakeHost {
  VaultNewsTest() {
    session.policy.breachRangeURL = web.address() + "/range/";
    session.policy.twoFactorURL = web.address() + "/list";
    keep("mail", "leaked one");
  }
  ~VaultNewsTest() override {
    std::filesystem::remove_all(PlimCore::PlimFolder::path());
    std::filesystem::remove_all(System::Keychain::standardFile().parent_path());
  }

  static std::string digest(const std::string& password) {
    return Base::upper(Base::hex(System::digest(System::Hash::sha1, password)));
  }
  WebServer::Answer answer(const WebServer::Request& request) {
    if (!request.path.starts_with("/range/")) return {.status = 404};
    std::string body;
    for (const char* password : {"leaked one", "leaked two"}) {
      if (request.path == "/range/" + digest(password).substr(0, 5)) body = digest(password).substr(5) + ":1234\r\n";
    }
    return {.status = status, .body = body};
  }
  void keep(const std::string& name, const std::string& password) {
    VaultItem item;
    item.name = name;
    item.kind = PlimCore::VaultKind::login(name + "@example.com");
    host.vault.store->keep(password, item);
  }
  /// Gives what it held.
  static std::string damageKeychain() {
    const std::string whole = Base::readFile(System::Keychain::standardFile()).value();
    Base::writeFile(System::Keychain::standardFile(), "damaged");
    return whole;
  }
  void check() {
    vaultCheckDue().handle(host);
    events.take()->handle(host);
  }
  std::string value(const std::string& id) {
    const PlimProtocol::HostOptions options = hostOptions(host, Lang::en);
    const auto* row = options.row(id);
    return row ? row->title + ": " + row->value : "none";
  }

  std::atomic<int> status = 200;
  WebServer web{[this](const auto& request) { return answer(request); }};
};

TEST_F(VaultNewsTest, TellOfNewLeaksOnly) {
  std::vector<std::string> notices;
  host.notify = [&](plim_host::Host&, const auto& title, const auto& body) {
    notices.push_back(say(title, Lang::en) + " / " + say(body, Lang::en));
    return 1;
  };
  vaultCheckDue().handle(host);
  EXPECT_THAT(value("vaultHealth"), HasSubstr("Checked when the vault opens"));
  EXPECT_TRUE(web.requests().empty()) << "a locked vault is not looked at";
  host.vault.gate->open();
  vaultLockChanged(true).handle(host);
  events.take()->handle(host);
  EXPECT_THAT(value("vaultHealth.0"), HasSubstr("mail: In breaches 1,234 times"));
  EXPECT_EQ(host.shownOptions.note, std::nullopt) << "the first report is no news";
  EXPECT_EQ(web.requests().back().headers["add-padding"], "true");

  status = 503;
  check();
  EXPECT_THAT(value("vaultHealth.missed"), HasSubstr("haveibeenpwned.com could not be reached"));
  EXPECT_EQ(host.vault.health.lastHealth()->breachesMissed, "HIBP answered 503");
  status = 200;
  keep("shop", "leaked two");
  check();
  EXPECT_EQ(host.shownOptions.note, "유출된 비밀번호가 있어요: shop");
  EXPECT_EQ(notices, std::vector<std::string>{"A password was in a breach / shop: change it from Vault check"});
}

TEST_F(VaultNewsTest, AskNobodyWithLookUpsOff) {
  VaultFile::write("breaches", "off");
  VaultFile::write("twoFactor", "off");
  host.vault.gate->open();
  check();
  EXPECT_TRUE(web.requests().empty());
  EXPECT_TRUE(host.vaultCheck.report);
}

TEST_F(VaultNewsTest, LookAtWhatAnotherDeviceKept) {
  host.vault.gate->open();
  readVault(host);
  events.take()->handle(host);
  EXPECT_TRUE(host.vaultCheck.running);
  events.take()->handle(host);
  EXPECT_THAT(value("vaultHealth.0"), HasSubstr("In breaches 1,234 times"));
  readVault(host);
  events.take()->handle(host);
  EXPECT_FALSE(host.vaultCheck.running) << "nothing changed";
}

TEST_F(VaultNewsTest, LookAgainOnTheDayAfterAFailure) {
  VaultFile::write("breaches", "off");
  VaultFile::write("twoFactor", "off");
  host.vault.gate->open();
  const std::string whole = damageKeychain();
  check();
  EXPECT_FALSE(host.vaultCheck.report);
  Base::writeFile(System::Keychain::standardFile(), whole);
  session.clock.advance(session.policy.vaultHealthEvery);
  for (const char* event : {"vaultCheckDue", "vaultChecked"}) {
    const auto next = events.take();
    EXPECT_EQ(next->name, event);
    next->handle(host);
  }
  EXPECT_TRUE(host.vaultCheck.report);
}

TEST_F(VaultNewsTest, MergeTwins) {
  VaultFile::write("breaches", "off");
  VaultFile::write("twoFactor", "off");
  for (const char* name : {"one", "two"}) {
    VaultItem item;
    item.name = name;
    item.kind = PlimCore::VaultKind::login("ann");
    item.places = {PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of("example.com"), {})};
    host.vault.store->keep("x" + std::string(name), item);
  }
  host.vault.gate->open();
  check();
  const PlimProtocol::HostOptions options = hostOptions(host, Lang::en);
  const auto row = std::ranges::find(options.options, "one", &PlimProtocol::HostOption::title);
  ASSERT_NE(row, options.options.end());
  EXPECT_THAT(row->action->confirm.value(), HasSubstr("two and one become one"));
  const std::string whole = damageKeychain();
  changeOption(host, {row->id, "merge.one"}, "phone", {});
  events.take()->handle(host);
  EXPECT_THAT(host.shownOptions.note.value_or(""), HasSubstr("cannot be read"));
  Base::writeFile(System::Keychain::standardFile(), whole);
  changeOption(host, {row->id, "merge.one"}, "phone", {});
  host.work.end();
  EXPECT_EQ(host.vault.store->items().size(), 2u);
}

}  // namespace
