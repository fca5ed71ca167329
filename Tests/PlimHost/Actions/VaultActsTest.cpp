#include "PlimHost/Actions/VaultActs.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Files/Files.h"
#include "Base/Text/Text.h"
#include "Fakes/FakeSession.h"
#include "PlimCore/Filter/RuleFilter.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimCore/Vault/VaultValue.h"

namespace plim_host {
namespace {

using PlimCore::Action;
using testing::ElementsAre;
using testing::HasSubstr;

const Base::Path keyFile = std::filesystem::canonical(Base::homeFolder()) / "key.pem";

/// A store in which the file has gone when its content is kept.
struct HastyStore : PlimCore::MemoryStore {
  void doKeep(const std::vector<PlimCore::StoredItem>& items) override {
    MemoryStore::doKeep(items);
    Base::removeFile(keyFile);
  }
};

/// What an action tells the log, and last what it fails with.
std::vector<std::string> told(PlimCore::SecretStore& vault, const Action& action) {
  std::string failure;
  testing::internal::CaptureStdout();
  try {
    act(vault, action, PlimCore::Policy());
  } catch (const std::exception& error) {
    failure = error.what();
  }
  const std::string log = testing::internal::GetCapturedStdout();
  std::vector<std::string> lines;
  for (std::string_view line : Base::split(log, '\n')) {
    lines.emplace_back(line.substr(line.find(' ') + 1));  // without the time of day
  }
  if (!failure.empty()) lines.push_back(std::move(failure));
  return lines;
}

TEST(VaultActs, KeepsValuesAndForgetsThem) {
  PlimCore::MemoryStore vault;
  EXPECT_THAT(told(vault, {Action::KeepSecret{"hunter2", "mail", "Work"}}), ElementsAre("vault: kept mail"));
  EXPECT_EQ(vault.value("mail"), "hunter2");
  EXPECT_EQ(vault.items().front().item.collection(), "Work");
  EXPECT_THAT(told(vault, {Action::KeepSecret{"", "mail", {}}}), ElementsAre("The value is empty"));
  // Somebody else kept it while the person was asked.
  const Action late[] = {{Action::KeepSecret{"other", "mail", {}, true}},
                         {Action::MakePassword{"mail", 20, true, {}, {}, {}, true}}};
  for (const Action& each : late) EXPECT_THAT(told(vault, each), ElementsAre(HasSubstr("the vault keeps mail by now")));
  EXPECT_EQ(vault.value("mail"), "hunter2");
  EXPECT_THAT(told(vault, {Action::SetPlain{{"mail", "none", "mail"}, true}}), ElementsAre(R"(missing("none"))"));
  EXPECT_TRUE(vault.items().front().item.plain);
  EXPECT_THAT(told(vault, {Action::SetPlain{{"mail"}, false}}), ElementsAre("vault: 1 values secret again"));
  EXPECT_FALSE(vault.items().front().item.plain);
  EXPECT_THAT(told(vault, {Action::SetPlain{{}, true}}), ElementsAre("vault: 0 values no secret"));
  EXPECT_THAT(told(vault, {Action::ForgetSecret{"mail"}}), ElementsAre("vault: deleted mail"));
  EXPECT_TRUE(vault.items().empty());
}

TEST(VaultActs, KeepsFiles) {
  PlimCore::MemoryStore vault;
  Base::writeFile(keyFile, std::string(20000, 'k'));
  EXPECT_THAT(told(vault, {Action::KeepFile{keyFile, "key", true, {}}}),
              ElementsAre(keyFile.string() + " is over 16384 bytes, larger than a key file"));
  Base::writeFile(keyFile, "\xFF\xFE");
  EXPECT_THAT(told(vault, {Action::KeepFile{keyFile, "key", true, {}}}),
              ElementsAre("the file is not text (a binary key such as .p12 cannot be kept as a value)"));
  EXPECT_TRUE(vault.items().empty());

  Base::writeFile(keyFile, "a key\n");
  EXPECT_THAT(told(vault, {Action::KeepFile{"~/key.pem", "key", false, {}}}),
              ElementsAre("vault: kept key from a file"));
  EXPECT_EQ(vault.value("key"), "a key\n");
  EXPECT_THAT(told(vault, {Action::KeepFile{"~/key.pem", "key", true, {}}}),
              ElementsAre("vault: kept key from a file", "vault: deleted the file kept as key"));
  EXPECT_FALSE(Base::readFile(keyFile));

  Base::writeFile(keyFile, "a key\n");
  HastyStore hasty;
  EXPECT_THAT(
      told(hasty, {Action::KeepFile{"~/key.pem", "key", true, {}}}),
      ElementsAre("vault: kept key from a file", "kept as key, but ~/key.pem was not deleted: ~/key.pem is not there"));
  EXPECT_EQ(hasty.value("key"), "a key\n");
}

TEST(VaultActs, MakesPasswordsThatTheLogDoesNotHold) {
  PlimCore::MemoryStore vault;
  EXPECT_THAT(told(vault, {Action::MakePassword{"shop", 24, true, "ann", "https://example.com/join", {}}}),
              ElementsAre("vault: made a password for shop"));
  const PlimCore::VaultItem item = vault.items().front().item;
  EXPECT_EQ(item.kind, PlimCore::VaultKind::login("ann"));
  ASSERT_EQ(item.places.size(), 1u);
  EXPECT_EQ(item.places[0].text(), "example.com");
  const std::string first = PlimCore::VaultValue::of(*vault.value("shop")).main;
  EXPECT_EQ(first.size(), 24u);
  EXPECT_THAT(told(vault, {Action::MakePassword{"shop", 24, true, {}, "no address", {}}}),
              ElementsAre("vault: made a password for shop"));
  EXPECT_THAT(PlimCore::VaultValue::of(*vault.value("shop")).previous, ElementsAre(first));
}

/// After two refused ones the good one is the third.
TEST(VaultActs, PutsEarlierPasswordsBackOneByOne) {
  PlimCore::MemoryStore vault({{"shop", "good"}});
  const auto now = [&] { return PlimCore::VaultValue::of(*vault.value("shop")).main; };
  const auto call = [](std::optional<bool> previous) {
    return Action{Action::MakePassword{.name = "shop", .length = 20, .symbols = true, .previous = previous}};
  };
  EXPECT_THAT(told(vault, call(true)), ElementsAre("the vault keeps no earlier password of shop"));
  told(vault, call({}));
  const std::string first = now();
  told(vault, call({}));
  const std::string second = now();
  for (const std::string& expected : {first, std::string("good"), second}) {
    EXPECT_THAT(told(vault, call(true)), ElementsAre("vault: put the password before back for shop"));
    EXPECT_EQ(now(), expected);
  }
}

TEST(VaultActs, MovesItemsBetweenGroups) {
  PlimCore::MemoryStore vault({{"a", "1"}, {"b", "2"}, {"c", "3"}});
  const Action move{Action::GroupSecrets{{{"Bank", {"a", "b"}}, {"Mail", {"c"}}}, {{"Bank", {"b"}}}}};
  EXPECT_THAT(told(vault, move), ElementsAre("vault: put 3 items into 2 groups, took 1 out of 1"));
  std::vector<std::optional<std::string>> groups;
  for (const PlimCore::KeptSecret& each : vault.items()) groups.push_back(each.item.collection());
  EXPECT_THAT(groups, ElementsAre("Bank", std::nullopt, "Mail"));
}

TEST(VaultActs, AnAgentKeepsAndUsesWhatItNeverSaw) {
  FakeSession session;
  const auto vault = std::make_shared<PlimCore::MemoryStore>();
  PlimCore::RuleFilter filter(session.policy, {}, {.store = vault, .seen = std::make_shared<PlimCore::SeenSecrets>(8)});
  session.sink.onPerform = [&](const Action& action) {
    if (!action.as<Action::Type>()) act(*vault, action, session.policy);
  };
  session.sink.landing = PlimCore::SignInPlace::app("org.shop");
  PlimCore::SessionCore core({.policy = session.policy, .home = "/home/ann"}, {.sink = session.sink,
                                                                               .log = session.log,
                                                                               .confirmer = session.person,
                                                                               .yeses = session.yeses,
                                                                               .clock = session.clock,
                                                                               .activity = session.activity,
                                                                               .filter = filter});
  auto isDone = [&](const Action& action) {
    return core.submit({.action = action, .by = PlimCore::Actor::agent(PlimCore::AgentDoor::local)}).allows();
  };
  const std::string seen = filter.hide("password=vQ2mX7pL4wN9r", PlimCore::TextSource::result);
  ASSERT_EQ(seen.find("vQ2"), std::string::npos);
  EXPECT_TRUE(isDone({Action::KeepSecret{seen.substr(seen.find("{{")), "mail", {}}}));
  EXPECT_EQ(vault->value("mail"), "vQ2mX7pL4wN9r");
  EXPECT_TRUE(isDone({Action::MakePassword{"shop", 20, true, {}, {}, {}}}));
  EXPECT_TRUE(isDone({Action::Type{"{{vault:shop}}"}}));
  EXPECT_EQ(session.sink.performed().back().action.as<Action::Type>()->text,
            PlimCore::VaultValue::of(*vault->value("shop")).main);
}

}  // namespace
}  // namespace plim_host
