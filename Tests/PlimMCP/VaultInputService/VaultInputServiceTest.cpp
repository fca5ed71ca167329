#include "PlimMCP/VaultInputService/VaultInputService.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Random.h"
#include "Base/Text/ASCII.h"
#include "Fakes/MemoryRecords.h"
#include "PlimCore/Vault/DigestingStore.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimMCP/Approval/Person.h"
#include "PlimMCP/Keys/ShelfRoles.h"
#include "PlimMCP/VaultInputService/VaultInputGrantPlan.h"
#include "PlimVault/Keychain/KeychainStore.h"
#include "PlimVault/Keychain/PinnedKeychain.h"

namespace PlimMCP {
namespace {

using AgentKeys::Key;
using PlimCore::AgentDoor;
using PlimVault::PinnedKeychain::Identity;

/// A host with a separate vault, an agent key that may ask for the secret "token", and the person.
struct VaultInputServiceTest : testing::Test {
  VaultInputServiceTest() {
    keys.set({Key{.id = "k", .agent = "Ann", .hash = "h"}.reaching({{}, {"token", "other"}, false})});
    grant("token");
    start();
  }
  ~VaultInputServiceTest() override {
    service.reset();
    std::filesystem::remove_all(folder);
  }

  static Identity registered(const Base::Path& file) {
    System::Keychain(file).make();
    return PlimVault::PinnedKeychain::register_(file);
  }
  void grant(const std::string& name, const std::string& agents = "all") {
    const VaultInputGrant granted = VaultInputGrantPlan::grant(identity.storeID, name, {}, agents);
    keys.change([&](auto& all) { all = VaultInputGrantPlan::adding(granted, "k", all).keys; });
  }
  void revoke(const std::string& name) {
    keys.change([&](auto& all) { all = VaultInputGrantPlan::removing(name, identity.storeID, "k", all).keys; });
  }
  void start() {
    service.reset();
    service = std::make_unique<VaultInputService>(
        VaultInputService::Services{vault, book, person.confirmer, person.filter, person.policy, person.clock},
        journal);
  }

  Caller caller() {
    const Key key = keys.load().at(who);
    return {.subject = key.id,
            .way = Caller::Way::agentKey,
            .keyID = key.id,
            .keyBinding = key.hash,
            .roles = std::make_shared<ShelfRoles>(ShelfRoles::declared(key))};
  }
  JSON call(JSON::Object arguments, const Caller& by, AgentDoor door = AgentDoor::remote) {
    arguments["v"] = 1;
    const ToolResult result = service->call(arguments, by, door);
    EXPECT_EQ(result.isError, result.structured["message"] != nullptr);
    return result.structured;
  }
  /// Where the request stands after the operation: "failed bad_value".
  std::string state(const std::string& op, const std::string& id, JSON::Object more = {}) {
    more["op"] = op;
    more["request_id"] = id;
    more["expected"] = {{"store_id", context.storeID}, {"journal_id", context.journalID}};
    const JSON answer = call(std::move(more), caller());
    const std::string status = answer.textAt("status").value_or(""), code = answer.textAt("code").value_or("");
    return status + (status.empty() || code.empty() ? "" : " ") + code;
  }
  std::string ask(const std::string& id, const std::string& name = "token", const std::string& why = "to deploy") {
    const JSON item = {{"name", name},
                       {"kind", "value"},
                       {"collections", JSON::Array()},
                       {"places", JSON::Array()},
                       {"agents", "all"}};
    return state("request", id, {{"change", JSON{{"mode", "create"}}}, {"item", item}, {"why", why}});
  }
  /// The same once the person's answer has been dealt with.
  std::string settled(const std::string& id) {
    std::string now;
    EXPECT_TRUE(eventually([&] { return (now = state("status", id)) != "pending"; }));
    return now;
  }
  static std::string newID() { return Base::ASCII::lower(Base::randomUUID()); }
  std::vector<VaultInputEvent> events() const {
    return journal.withBook([](const auto& events) { return events.events(); });
  }

  const Base::Path folder = Base::temporaryFolder() / ("input-" + Base::randomUUID());
  const Identity identity = registered(folder / "input.keychain");
  const std::shared_ptr<PlimVault::KeychainStore> store = PlimVault::PinnedKeychain::open(identity);
  const std::shared_ptr<PlimCore::VaultDigests> digests = std::make_shared<PlimCore::VaultDigests>(4, 8);
  PlimCore::SwitchStore vault{{{"vault-input", PlimWords::phraseOf("Apart"),
                                std::make_shared<PlimCore::DigestingStore>(store, digests, "vault-input")},
                               {"mac", PlimWords::phraseOf("Here"), std::make_shared<PlimCore::MemoryStore>()}},
                              "vault-input",
                              {}};
  const VaultInputJournal journal{folder / "journal"};
  const VaultInputRequest::Context context = journal.initialize(identity.storeID);
  MemoryKeys keys;
  size_t who = 0;  ///< the key that calls
  Person person;
  KeyBook book{person.clock, keys};
  std::unique_ptr<VaultInputService> service;
};

TEST_F(VaultInputServiceTest, KeepsWhatThePersonTypes) {
  std::atomic<int> writes = 0;
  vault.onWrite([&] { writes++; });
  EXPECT_EQ(call({{"op", "context"}}, caller()).encoded(),
            R"({"capabilities":{"create":["value"],"replace":[]},"journal_id":")" + context.journalID +
                R"(","store_id":")" + identity.storeID + R"(","v":1})");
  const std::string id = newID();
  EXPECT_EQ(ask(id, "token", "to\ndeploy with hunter2"), "pending");
  const PhoneCard card = person.card();
  EXPECT_EQ(say(card.text, PlimWords::Lang::en),
            "Ann (key k) requests a new secret value\nVault: Apart\nName: token\nKind: value\nGroups:\nNo "
            "groups\nPlaces:\nNo place restriction\nAccess: Local and remote agents, within each key's allowed "
            "scope\nAn existing name will not be overwritten.");
  EXPECT_EQ(card.said, "to deploy with {{secret:1}}");
  EXPECT_EQ(card.takes, PlimCore::CardField::input(PlimCore::PersonInput::password));
  EXPECT_EQ(card.primary, 1);

  EXPECT_EQ(ask(id, "token", "to\ndeploy with hunter2"), "pending");
  EXPECT_EQ(ask(id), "request_conflict");
  EXPECT_TRUE(person.desk.answer(card.id, 1, "s3cret-value"));
  EXPECT_EQ(settled(id), "stored");
  EXPECT_EQ(state("cancel", id), "stored");
  EXPECT_EQ(person.shownCards(), 1u);
  EXPECT_EQ(events().size(), 4u);
  EXPECT_EQ(vault.value("token"), "s3cret-value");
  EXPECT_EQ(writes, 1);
  EXPECT_TRUE(digests->holds("s3cret-value"));
  for (const char* file : {"journal.json", "anchor.json"}) {
    EXPECT_EQ(Base::readFile(journal.folder() / file)->find("s3cret"), std::string::npos);
  }
}

TEST_F(VaultInputServiceTest, TellsHowARequestEnded) {
  struct Case {
    std::function<void(int64_t card)> person;
    std::string status;
  };
  const auto presses = [&](int64_t button, std::string text) {
    return [this, button, text](int64_t card) { person.desk.answer(card, button, text); };
  };
  store->keep("old", PlimCore::KeptSecret::value("other").item);
  grant("other");
  for (const auto& [name, press, status] :
       std::vector<std::tuple<std::string, std::function<void(int64_t)>, std::string>>{
           {"token", presses(0, "x"), "declined"},
           {"token", presses(1, ""), "failed bad_value"},
           {"other", presses(1, "new"), "failed name_taken"},
           {"token", [this](int64_t) { person.clock.advance(person.policy.agentConfirmTimeout + 1); }, "expired"}}) {
    const std::string id = newID();
    EXPECT_EQ(ask(id, name), "pending");
    press(person.card().id);
    EXPECT_EQ(settled(id), status);
    EXPECT_EQ(ask(id, name), status);
    EXPECT_TRUE(eventually([&] { return person.isQuiet(); }));
  }
  EXPECT_EQ(store->value("token"), std::nullopt);
  EXPECT_EQ(store->value("other"), "old");
  EXPECT_EQ(state("status", newID()), "not_found");
}

TEST_F(VaultInputServiceTest, DropsWhatWasTakenBack) {
  const std::string never = newID(), asked = newID();
  EXPECT_EQ(state("cancel", never), "cancelled");
  EXPECT_EQ(ask(never), "request_cancelled");
  EXPECT_EQ(ask(asked), "pending");
  const int64_t card = person.card().id;
  EXPECT_EQ(state("cancel", asked), "cancelled");
  EXPECT_TRUE(person.isQuiet());
  EXPECT_FALSE(person.desk.answer(card, 1, "late"));
  EXPECT_EQ(state("cancel", asked), "cancelled");
  EXPECT_EQ(events().size(), 3u);
  EXPECT_TRUE(store->items().empty());
}

TEST_F(VaultInputServiceTest, KeepsAgentsApart) {
  Key other = keys.load().front();
  other.id = "m";
  other.agent = "Ben";
  keys.change([&](auto& all) { all.push_back(other); });
  const std::string id = newID();
  EXPECT_EQ(ask(id), "pending");
  const int64_t first = person.card().id;
  who = 1;
  EXPECT_EQ(ask(id), "pending");
  EXPECT_TRUE(eventually([&] { return person.shownCards() == 2; }));
  EXPECT_THAT(say(person.card().text, PlimWords::Lang::en), testing::StartsWith("Ben (key m)"));
  EXPECT_TRUE(person.desk.answer(person.card().id, 1, "of Ben"));
  EXPECT_EQ(settled(id), "stored");
  who = 0;
  EXPECT_EQ(state("status", id), "pending");
  EXPECT_TRUE(person.desk.answer(first, 1, "of Ann"));
  EXPECT_EQ(settled(id), "failed name_taken");
  EXPECT_EQ(store->value("token"), "of Ben");
}

TEST_F(VaultInputServiceTest, AsksOnlySoMuchAtATime) {
  std::string first;
  for (size_t count = 0; count < CardDesk::mostOfOne; count++) EXPECT_EQ(ask(first = newID()), "pending");
  EXPECT_EQ(ask(newID()), "request_conflict");
  EXPECT_EQ(state("cancel", first), "cancelled");
  EXPECT_EQ(ask(newID()), "pending");
}

/// Between the question and the answer the right to ask can go.
TEST_F(VaultInputServiceTest, LooksAgainBeforeItKeepsAValue) {
  const auto before = keys.load();
  for (const auto& [change, status] : std::vector<std::pair<std::function<void()>, std::string>>{
           {[&] { revoke("token"); }, "scope_changed"},
           {[&] { grant("other"); }, "scope_changed"},
           {[&] { keys.change([](auto& all) { all.front().hash = "new"; }); }, "not_authorized"},
           {[&] { keys.change([](auto& all) { all.push_back(Key(all.front())); }); }, "not_authorized"}}) {
    const std::string id = newID();
    EXPECT_EQ(ask(id), "pending");
    const int64_t card = person.card().id;
    change();
    EXPECT_TRUE(person.desk.answer(card, 1, "value"));
    EXPECT_TRUE(eventually([&] {
      const std::vector<VaultInputEvent> all = events();
      return std::holds_alternative<VaultInputEvent::Rejected>(all.back().fact.value);
    }));
    keys.set(before);
    EXPECT_EQ(settled(id), "failed " + status);
  }
  const std::string id = newID();
  EXPECT_EQ(ask(id), "pending");
  const int64_t card = person.card().id;
  vault.move("mac", false);
  EXPECT_TRUE(person.desk.answer(card, 1, "value"));
  EXPECT_EQ(state("status", id), "context_changed");
  EXPECT_EQ(call({{"op", "context"}}, caller()).textAt("code"), "context_changed");
  EXPECT_TRUE(eventually([&] { return person.isQuiet(); }));
  EXPECT_TRUE(store->items().empty());
  EXPECT_TRUE(vault.items().empty());
}

/// The person types nothing for somebody whom they have cut off.
TEST_F(VaultInputServiceTest, AsksNoMoreOnceItsKeyIsGone) {
  const auto before = keys.load();
  const std::string id = newID();
  EXPECT_EQ(ask(id), "pending");
  person.card();
  service->endLapsed();
  EXPECT_FALSE(person.isQuiet());
  keys.set({});
  service->endLapsed();
  EXPECT_TRUE(person.isQuiet());
  keys.set(before);
  EXPECT_EQ(settled(id), "expired");
}

TEST_F(VaultInputServiceTest, ServesOnlyKeysThatMayAsk) {
  const auto code = [&](const Caller& by, AgentDoor door = AgentDoor::remote) {
    return call({{"op", "context"}}, by, door).textAt("code").value_or("");
  };
  const Caller good = caller();
  EXPECT_EQ(code(good), "");
  EXPECT_EQ(code(Caller::tokenFile()), "not_authorized");
  Caller old = good;
  old.keyBinding = "old";
  EXPECT_EQ(code(old), "not_authorized");
  Caller wide = good;
  wide.roles = std::make_shared<ShelfRoles>(ShelfRoles::declared("k", {{}, {"token"}, false}));
  EXPECT_EQ(code(wide), "scope_changed");

  // Another door is another owner.
  const std::string id = newID();
  EXPECT_EQ(ask(id), "pending");
  const JSON expected = {{"store_id", context.storeID}, {"journal_id", context.journalID}};
  EXPECT_EQ(call({{"op", "status"}, {"request_id", id}, {"expected", expected}}, good, AgentDoor::local).textAt("code"),
            "not_found");
  EXPECT_EQ(ask(newID(), "other"), "not_authorized");

  revoke("token");
  EXPECT_EQ(code(good), "not_authorized");
  grant("token", "local");
  EXPECT_EQ(code(good), "not_authorized");
  EXPECT_EQ(code(good, AgentDoor::local), "");
  keys.change([](auto& all) { all.front() = all.front().reaching({}); });
  EXPECT_EQ(code(caller(), AgentDoor::local), "not_authorized");
}

/// Whatever the last thing was that the host did before it was killed, the next run tells what became of the value.
TEST_F(VaultInputServiceTest, KnowsAfterItWasKilled) {
  const std::string id = newID();
  EXPECT_EQ(ask(id), "pending");
  service.reset();
  start();
  EXPECT_EQ(state("status", id), "failed interrupted");
  EXPECT_EQ(ask(id), "failed interrupted");
  EXPECT_TRUE(person.isQuiet());

  const std::string whole = newID();
  EXPECT_EQ(ask(whole), "pending");
  person.desk.answer(person.card().id, 1, "value");
  EXPECT_EQ(settled(whole), "stored");
  const std::vector<VaultInputEvent> all = events();
  const Base::Path journalFile = journal.folder();
  const auto kept = store->value("token");
  for (const auto& [count, isKept, status] : {std::tuple(2u, false, "failed interrupted"),
                                              {3u, false, "failed interrupted"},
                                              {4u, false, "unknown storage_unknown"},
                                              {4u, true, "stored"},
                                              {5u, true, "stored"}}) {
    service.reset();
    std::filesystem::remove_all(journalFile);
    static_cast<const DurableEventJournal<VaultInputRequest::Context, VaultInputEvent>&>(journal).initialize(context);
    journal.withBook([&, count = count](auto& written) {
      for (size_t at = 0; at < count; at++) written.append(all.at(at));
    });
    const std::string description = status + std::to_string(count);
    System::Keychain keychain(identity.path);
    const Base::Path aside = folder / "aside";
    if (!isKept) std::filesystem::copy_file(identity.path, aside);
    if (!isKept) store->remove("token");
    start();
    // From here on the vault cannot tell any more.
    if (isKept) store->describe(PlimCore::KeptSecret::value("token").item);
    EXPECT_EQ(state("status", whole), status) << description;
    EXPECT_EQ(state("status", whole), status) << description;
    EXPECT_EQ(events().size(), std::string(status) == "stored" ? 5u : count) << description;
    if (!isKept) std::filesystem::rename(aside, identity.path);
    EXPECT_EQ(store->value("token"), kept);
  }
}

TEST_F(VaultInputServiceTest, IsOneOfItsKind) {
  const VaultInputService::Services services{vault, book, person.confirmer, person.filter, person.policy, person.clock};
  EXPECT_THROW(VaultInputService(services, journal), DurableJournalError);
  service.reset();
  vault.move("mac", false);
  EXPECT_THROW(VaultInputService(services, journal), VaultInputError);
}

}  // namespace
}  // namespace PlimMCP
