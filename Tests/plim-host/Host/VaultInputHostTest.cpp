#include <gtest/gtest.h>

#include "Base/Random.h"
#include "Base/Text/ASCII.h"
#include "Fakes/HostProgram.h"
#include "Fakes/RemoteAgent.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Vault/VaultFile.h"
#include "PlimHost/VaultInput/VaultInputSetup.h"
#include "PlimMCP/VaultInputService/VaultInputGrantPlan.h"
#include "PlimProtocol/Messages/PromptCards.h"
#include "PlimVault/Keychain/KeychainStore.h"
#include "System/Keychain/Keychain.h"

namespace {

using Base::JSON;
using PlimProtocol::MessageKind;

/// An agent from elsewhere asks for secrets, and the person types them on their phone.
struct VaultInputHostTest : testing::Test {
  VaultInputHostTest() {
    System::Keychain(keychain).make();
    plim_host::VaultInputSetup::registerKeychain(keychain);
    plim_host::VaultFile::write("place", "vault-input");
  }
  ~VaultInputHostTest() override {
    host.reset();
    std::filesystem::remove_all(PlimCore::PlimFolder::path());
    std::filesystem::remove(keychain);
  }

  /// Lets the agent ask for these.
  void grant(const std::vector<std::string>& names) {
    const std::string storeID = plim_host::VaultInputSetup::file().read()->keychain.storeID;
    plim_host::AgentKeyFile(PlimCore::PlimFolder::path(), [](const auto&) {}).change([&](auto& keys) {
      for (const std::string& name : names) {
        const auto grant = PlimMCP::VaultInputGrantPlan::grant(storeID, name, {}, "all");
        keys = PlimMCP::VaultInputGrantPlan::adding(grant, agent->made.record.id, keys).keys;
      }
    });
  }
  void start() {
    host.emplace(false, agent->door());
    host->logged("REMOTE door");
  }
  JSON ask(JSON::Object arguments) {
    arguments["v"] = 1;
    if (context) arguments["expected"] = *context;
    return agent->call("vault_input", arguments);
  }
  JSON request(const std::string& id, const std::string& name) {
    const JSON item = {{"name", name},
                       {"kind", "value"},
                       {"collections", JSON::Array()},
                       {"places", JSON::Array()},
                       {"agents", "all"}};
    return ask({{"op", "request"},
                {"request_id", id},
                {"change", JSON{{"mode", "create"}}},
                {"item", item},
                {"why", "to deploy"}});
  }
  /// How many events of requests count.
  static int64_t events() {
    const Base::Path anchor = plim_host::VaultInputSetup::journal().folder() / "anchor.json";
    return JSON::parse(Base::readFile(anchor).value()).wholeAt("revision").value();
  }
  JSON status(const std::string& id) { return ask({{"op", "status"}, {"request_id", id}}); }

  const Base::Path keychain = Base::homeFolder() / "input.keychain";
  Phone phone;
  std::optional<RemoteAgent> agent;
  std::optional<HostProgram> host;
  std::optional<JSON> context;
};

/// Killed at any moment around the person's answer, it tells the truth afterwards.
TEST_F(VaultInputHostTest, KeepsAValueExactlyWhenItSaysSo) {
  constexpr int rounds = 15;
  std::vector<std::string> names;
  for (int round = 0; round < rounds; round++) names.push_back("token" + std::to_string(round));
  agent.emplace(PlimMCP::AgentKeys::Reach{{}, names, false});
  grant(names);
  start();
  EXPECT_NE(agent->send("tools/list", JSON::Object()).encoded().find("\"vault_input\""), std::string::npos);
  const JSON about = ask({{"op", "context"}});
  context = JSON{{"store_id", *about["store_id"]}, {"journal_id", *about["journal_id"]}};

  for (int round = 0; round < rounds; round++) {
    const std::string id = Base::ASCII::lower(Base::randomUUID()), value = "secret number " + std::to_string(round);
    ASSERT_EQ(request(id, names[round]).textAt("status"), "pending") << host->log();
    host->meet(phone);  // the card waits for it
    const auto card = phone.nextJSON<PlimProtocol::PromptShown>(MessageKind::promptShown);
    ASSERT_TRUE(card);
    EXPECT_EQ(card->field, true);
    // The answer, the attempt and its outcome are one event each.
    const int64_t last = events() + 1 + round % 3;
    phone.sendJSON(MessageKind::promptChoice, PlimProtocol::PromptChoice{card->id, 1, value});
    EXPECT_TRUE(eventually([&] { return events() >= last; }));
    std::this_thread::sleep_for(std::chrono::milliseconds(round / 3));
    host.reset();
    start();
    const JSON told = status(id);
    const std::string end = told.textAt("status").value_or("");
    const bool isKept = plim_host::VaultInputSetup::read()->store->value(names[round]) == value;
    EXPECT_EQ(end == "stored", isKept) << told.encoded();
    EXPECT_TRUE(end == "stored" || told.textAt("code") == (end == "failed" ? "interrupted" : "storage_unknown"))
        << told.encoded();
    EXPECT_EQ(status(id), told);
    EXPECT_EQ(host->log().find(value), std::string::npos);
    if (end == "stored") {
      EXPECT_EQ(told["item"]->textAt("ref"), "{{vault:" + names[round] + "}}");
    }
  }
}

}  // namespace
