#include "PlimHost/Handoff/KeychainHandoffShelf.h"

#include <gmock/gmock.h>

#include "Desktop/Keyring/Keyring.h"
#include "Fakes/FakeClock.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimHost/Secrets/FileFilter.h"

namespace plim_host {
namespace {

using PlimCore::VaultItem;
using PlimMCP::Handoff::Address;

struct LockedKeyring : Desktop::Keyring {
  [[noreturn]] static void refuse() { throw Desktop::KeyringError("it is locked"); }
  bool has(const Attributes&) override { refuse(); }
  std::optional<Item> find(const Attributes&) override { refuse(); }
  bool put(const Attributes&, const std::string&, const std::string&, bool) override { refuse(); }
  void remove(const Attributes&) override { refuse(); }
};

struct KeychainHandoffShelfTest : testing::Test {
  KeychainHandoffShelfTest() {
    store->keep("vault-value-1", {.name = "value"});
    store->keep("only-in-mail-1", {.name = "bound", .places = {PlimCore::VaultPlace::app("org.mail.App")}});
    store->keep("hidden-value-1", {.name = "hidden", .agents = PlimCore::VaultAgents::none});
    store->keep("dear diary", {.name = "note", .kind = PlimCore::VaultKind::note()});
    store->keep("password-1", {.name = "login", .kind = PlimCore::VaultKind::login("ann")});
  }

  const PlimCore::Policy policy;
  FakeClock clock;
  const std::shared_ptr<PlimCore::SecretStore> store = std::make_shared<PlimCore::MemoryStore>();
  const std::shared_ptr<PlimCore::VaultUses> uses = std::make_shared<PlimCore::VaultUses>(10, clock);
  FileFilter filter{
      policy, {.store = store, .gate = std::make_shared<PlimCore::VaultGate>(false, 0, clock), .uses = uses}, clock};
  LockedKeyring keyring;
  const Base::Path folder = Base::homeFolder() / "shelf";
  std::string log;
  KeychainHandoffShelf shelf{filter, keyring, folder, [this](const std::string& line) { log += line + "\n"; }};
  const Address mail{"imap", "ann", "ABCDE12345.mail"};
};

TEST_F(KeychainHandoffShelfTest, TouchesTheGroupsThatThePersonLists) {
  EXPECT_THAT(*shelf.forbids("imap", mail.group), testing::HasSubstr((folder / "keychain-groups.json").string()));
  Base::makeFolders(folder);
  Base::writeFile(folder / "keychain-groups.json", R"(["ABCDE12345.mail", "ABCDE12345.web.*"])");
  struct Case {
    std::optional<std::string> service;
    std::string group;
    bool allowed;
  };
  for (const Case& c : std::initializer_list<Case>{{"imap", "ABCDE12345.mail", true},
                                                   {{}, "ABCDE12345.web.shop", true},
                                                   {{}, "ABCDE12345.webshop", false},
                                                   {{}, "ABCDE12345.mail.more", false},
                                                   {"app.plim.vault", "ABCDE12345.mail", false}}) {
    EXPECT_EQ(!shelf.forbids(c.service, c.group), c.allowed) << c.group;
  }
  try {
    shelf.has(mail);
    FAIL();
  } catch (const std::exception& error) {
    EXPECT_STREQ(error.what(), "keychain could not look for ABCDE12345.mail: imap / ann: it is locked");
  }
}

TEST_F(KeychainHandoffShelfTest, GivesWhatAgentsMayHaveOnThisMachine) {
  EXPECT_EQ(shelf.vaultValue("value", "Mailer", {}), "vault-value-1");
  EXPECT_EQ(shelf.vaultValue("gone", "Mailer", {}), std::nullopt);
  EXPECT_EQ(uses->all().at(0).client, "Mailer");
  EXPECT_EQ(shelf.refusesToGive("value"), std::nullopt);
  EXPECT_EQ(shelf.refusesToGive("login"), std::nullopt);
  for (const char* name : {"hidden", "note"}) EXPECT_TRUE(shelf.refusesToGive(name)) << name;
  for (const char* name : {"bound", "hidden", "note"}) EXPECT_ANY_THROW(shelf.vaultValue(name, "Mailer", {})) << name;

  // The person read on their card where it belongs.
  const std::vector<std::string> places = shelf.placesOf("bound");
  EXPECT_EQ(shelf.refusesToGive("bound"), std::nullopt);
  EXPECT_EQ(places.size(), 1u);
  EXPECT_TRUE(shelf.vaultValue("bound", "Mailer", places));
  EXPECT_ANY_THROW(shelf.vaultValue("bound", "Mailer", {"another.example"}));

  shelf.record({"Mailer", {PlimMCP::Handoff::Source::Vault{"value"}}, {mail}, PlimMCP::HandoffDone::Outcome::declined});
  EXPECT_EQ(uses->all().at(0).outcome, PlimCore::VaultUse::Outcome::declined);
  EXPECT_EQ(log, "handoff: Mailer moved to ABCDE12345.mail: imap / ann: declined\n");
}

TEST_F(KeychainHandoffShelfTest, WritesOverPlainValuesAlone) {
  shelf.keep("new-value-1", "new", "Mail", false);
  EXPECT_EQ(store->value("new"), "new-value-1");
  EXPECT_THROW(shelf.keep("x", "value", {}, false), PlimMCP::HandoffExists);
  EXPECT_THROW(shelf.keep("x", "login", {}, true), PlimMCP::HandoffExists);
  EXPECT_EQ(store->value("login"), "password-1");
  shelf.keep("newer-value-1", "value", {}, true);
  EXPECT_EQ(store->value("value"), "newer-value-1");
}

}  // namespace
}  // namespace plim_host
