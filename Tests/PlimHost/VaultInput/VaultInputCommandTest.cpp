#include "PlimHost/VaultInput/VaultInputCommand.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Text/Text.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Vault/SwitchStore.h"
#include "PlimHost/Keys/AgentKeyFile.h"
#include "PlimHost/Vault/VaultFile.h"
#include "PlimHost/Vault/VaultPlaces.h"
#include "PlimHost/VaultInput/VaultInputSetup.h"
#include "PlimVault/Keychain/KeychainStore.h"

namespace plim_host {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

struct VaultInputCommandTest : testing::Test {
  ~VaultInputCommandTest() override {
    std::filesystem::remove_all(PlimCore::PlimFolder::path());
    std::filesystem::remove_all(System::Keychain::standardFile().parent_path());
    std::filesystem::remove(keychain);
  }

  /// What it prints, or why it fails with which status.
  std::string run(const std::vector<std::string>& arguments) {
    lines.clear();
    testing::internal::CaptureStderr();
    const int status = VaultInputCommand::run(arguments, {[&](const std::string& line) { lines.push_back(line); },
                                                          [&](const PlimWords::Phrase& reason) {
                                                            reasons.push_back(say(reason, PlimWords::Lang::en));
                                                            return refusal;
                                                          }});
    const std::string errors = testing::internal::GetCapturedStderr();
    return status == 0 ? Base::joined(lines, "\n") : std::to_string(status) + " " + errors;
  }
  std::string storeID() { return VaultInputSetup::file().read().value().keychain.storeID; }

  const Base::Path keychain = Base::homeFolder() / "input.keychain";
  std::optional<std::string> refusal;
  std::vector<std::string> lines, reasons;
};

TEST_F(VaultInputCommandTest, RegistersAKeychainOnce) {
  EXPECT_EQ(run({}), "Independent vault input is not installed.");
  EXPECT_EQ(
      run({"grants"}),
      "1 Independent vault input is not installed. Begin with: plim-host vault-input keychain <absolute-new-path>\n");
  EXPECT_THAT(run({"initialize", "input.keychain"}), HasSubstr("(invalidPath)"));
  EXPECT_THAT(run({"initialize", keychain}), HasSubstr("(invalidPath)"));
  EXPECT_THAT(run({"initialize"}), StartsWith("2 usage: "));
  EXPECT_THAT(run({"remove-copies", "now"}), StartsWith("2 usage: "));
  EXPECT_TRUE(reasons.empty());

  EXPECT_THAT(run({"keychain", keychain}), HasSubstr("initialize " + keychain.string()));
  EXPECT_THAT(run({"keychain", keychain}), HasSubstr("(invalidPath)"));
  refusal = "not you";
  EXPECT_EQ(run({"initialize", keychain}), "1 not you\n");
  EXPECT_FALSE(VaultInputSetup::read());
  refusal.reset();
  EXPECT_THAT(run({"initialize", keychain}), StartsWith("Registered a separate"));
  EXPECT_EQ(reasons.back(), "Registers this keychain as a separate vault location: " + keychain.string() +
                                ". The present vault and the rights of keys stay as they are.");
  EXPECT_THAT(run({}), StartsWith("Pinned keychain: " + keychain.string() + "\nStore: " + storeID()));
  EXPECT_THAT(run({"initialize", keychain}), HasSubstr("(alreadyRegistered)"));
  const std::string manifest = Base::readFile(VaultInputSetup::file().path()).value();
  Base::writeFile(VaultInputSetup::file().path(), Base::replaced(manifest, "\"v\": 1", "\"v\": 2"));
  EXPECT_THAT(run({}), HasSubstr("(invalidIdentity)"));
  std::filesystem::remove(VaultInputSetup::file().path());
  EXPECT_FALSE(VaultInputSetup::read());
  EXPECT_THAT(run({"initialize", keychain}), HasSubstr("(alreadyRegistered)"));
}

TEST_F(VaultInputCommandTest, LetsKeysAsk) {
  run({"keychain", keychain});
  run({"initialize", keychain});
  AgentKeyFile keys(PlimCore::PlimFolder::path(), [](const auto&) {});
  EXPECT_THAT(run({"grants"}), StartsWith("No agent key may ask"));
  EXPECT_THAT(run({"grant", "k", "token", "--agents", "all"}), HasSubstr("there is no such file"));
  keys.change([](auto& all) {
    all.push_back(
        PlimMCP::AgentKeys::Key{.id = "k", .agent = "Ann", .hash = "h"}.reaching({{"Work"}, {"token"}, false}));
  });
  for (const auto& [words, refusal] : std::vector<std::pair<std::vector<std::string>, std::string>>{
           {{"grant", "k"}, "(usage: "},
           {{"grant", "k", "token", "--agents"}, "(usage: "},
           {{"grant", "k", "token", "--for", "all"}, "(usage: "},
           {{"grant", "k", "token"}, "Say who may be shown the item"},
           {{"grant", "k", "token", "--agents", "local"}, "Nothing was granted"},
           {{"grant", "k", "token", "--agents", "none"}, "not a valid name"},
           {{"grant", "Ann", "token", "--agents", "all"}, "No agent key is called \"Ann\""},
           {{"grant", "k", "other", "--agents", "all"}, "never widens"},
           {{"revoke", "k", "token"}, "has no such declaration"},
           {{"revoke", "k"}, "(usage: "}}) {
    EXPECT_THAT(run(words), HasSubstr(refusal));
  }
  EXPECT_EQ(reasons.size(), 2u);
  refusal = "not you";
  EXPECT_THAT(run({"grant", "k", "token", "--agents", "all"}), HasSubstr("(not you)"));
  EXPECT_TRUE(keys.load().front().vaultInput.empty());
  refusal.reset();

  const std::string summary =
      "Agent Ann (key k) may ask you to type a new secret named deploy on your phone, kept only in the separate input "
      "vault (shelf Home, Work, agents: all). It never sees the value.";
  EXPECT_THAT(run({"grant", "k", "deploy", "--shelf", "Work", "--agents", "all", "--shelf", "Home"}),
              StartsWith("Granted. " + summary));
  EXPECT_EQ(reasons.back(), summary);
  EXPECT_THAT(run({"grant", "k", "deploy", "--agents", "all", "--shelf", "Home", "--shelf", "Work"}),
              HasSubstr("already has"));
  EXPECT_EQ(run({"grants"}), "k  Ann  " + summary);
  EXPECT_THAT(run({"revoke", "k", "deploy"}), StartsWith("Took back the declaration for deploy from key k."));
  EXPECT_TRUE(keys.load().front().vaultInput.empty());
}

TEST_F(VaultInputCommandTest, RemovesCopies) {
  run({"keychain", keychain});
  run({"initialize", keychain});
  const auto input = VaultInputSetup::read()->store;
  PlimVault::KeychainStore here(std::make_shared<System::Keychain>(System::Keychain::standardFile()));
  for (const auto& [name, value, other] : {std::tuple("a", "one", "one"), {"b", "two", "else"}, {"c", "three", ""}}) {
    input->keep(value, PlimCore::KeptSecret::value(name).item);
    if (*other) here.keep(other, PlimCore::KeptSecret::value(name).item);
  }
  EXPECT_THAT(
      run({"remove-copies"}),
      testing::EndsWith("Independent input vault: 3 item(s); 1 kept identically elsewhere, 2 stay.\na\nRemoved 1 "
                        "copied item(s)."));
  EXPECT_EQ(input->items().size(), 2u);
  EXPECT_EQ(here.items().size(), 2u);
  EXPECT_THAT(run({"remove-copies"}), HasSubstr("0 kept identically elsewhere, 2 stay."));
}

/// The host keeps things there once the person chose it, and nowhere else when it does not answer.
TEST_F(VaultInputCommandTest, IsAPlaceOfTheVault) {
  run({"keychain", keychain});
  run({"initialize", keychain});
  const auto store = [] {
    return vaultStore({std::make_shared<System::Keychain>(System::Keychain::standardFile())},
                      std::make_shared<PlimCore::VaultDigests>(4, 8));
  };
  EXPECT_EQ(store()->current().id, "mac");
  VaultFile::write("place", "vault-input");
  EXPECT_EQ(say(store()->current().title, PlimWords::Lang::en), "Independent input vault · " + keychain.string());
  store()->keep("value", PlimCore::KeptSecret::value("a").item);
  EXPECT_EQ(VaultInputSetup::read()->store->value("a"), "value");

  const Base::Path book = VaultInputSetup::journal().folder() / "journal.json";
  const std::string whole = Base::readFile(book).value();
  Base::writeFile(book, "{");
  const auto unusable = store();
  EXPECT_EQ(say(unusable->current().title, PlimWords::Lang::en),
            "Independent input vault · needs a look at its settings");
  try {
    unusable->items();
    ADD_FAILURE();
  } catch (const std::exception& error) {
    EXPECT_STREQ(error.what(), "The journal is damaged.");
  }
  EXPECT_ANY_THROW(unusable->keep("value", PlimCore::KeptSecret::value("b").item));
  EXPECT_EQ(Base::readFile(book), "{");
  Base::writeFile(book, whole);
  EXPECT_EQ(store()->value("a"), "value");
}

}  // namespace
}  // namespace plim_host
