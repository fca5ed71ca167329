#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Fakes/FakeClock.h"
#include "PlimCore/Secrets/SecretUse.h"
#include "PlimCore/Vault/VaultGate.h"
#include "PlimCore/Vault/VaultUses.h"

namespace PlimCore {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

const SecretRef mail{SecretRef::Kind::named, "mail"};

struct GateTest : testing::Test {
  FakeClock clock{1000};
  VaultGate gate{true, 900, clock};
  std::vector<bool> heard;

  GateTest() {
    gate.onChange([this](bool open) {
      heard.push_back(open);
      gate.isOpen();  // a listener may ask back
    });
  }
};

TEST_F(GateTest, EachUseKeepsItOpen) {
  EXPECT_THROW(gate.pass(mail), VaultLocked);
  EXPECT_THAT(heard, IsEmpty());
  gate.open();
  clock.set(1899);
  gate.pass(mail);
  clock.set(2798);
  EXPECT_TRUE(gate.isOpen());
  clock.set(2799);
  EXPECT_FALSE(gate.isOpen());
  EXPECT_THAT(heard, ElementsAre(true));
  EXPECT_THROW(gate.pass(mail), VaultLocked);
  EXPECT_THROW(gate.pass(mail), VaultLocked);
  EXPECT_THAT(heard, ElementsAre(true, false));
}

/// Approvals held for agents end when it locks: whoever finds the time run out tells that first.
TEST_F(GateTest, TellsThatItsTimeRanOut) {
  gate.open();
  clock.set(2000);
  gate.close();
  EXPECT_THAT(heard, ElementsAre(true, false));
  gate.open();
  clock.set(3000);
  gate.open();
  EXPECT_THAT(heard, ElementsAre(true, false, true, false, true));
}

TEST_F(GateTest, TellsWhatChanged) {
  gate.close();
  EXPECT_THAT(heard, IsEmpty());
  gate.set(true, 300);
  EXPECT_THAT(heard, IsEmpty());
  gate.set(false, 300);
  gate.pass(mail);
  gate.close();
  gate.set(true, 300);
  EXPECT_THROW(gate.pass(mail), VaultLocked);
  EXPECT_THAT(heard, ElementsAre(true, false));
}

/// Whoever turns the lock on is asked at once, also when a card opened the vault while it was off.
TEST_F(GateTest, IsLockedWhenItIsTurnedOn) {
  gate.set(false, 900);
  gate.open();
  gate.set(true, 900);
  EXPECT_FALSE(gate.isOpen());
  EXPECT_THROW(gate.pass(mail), VaultLocked);
}

TEST(VaultLocked, NamesTheReference) {
  EXPECT_STREQ(VaultLocked(mail).what(),
               "the vault is locked, so {{vault:mail}} was not put in. The person opens it in plim's panel or on "
               "their phone; ask them, or hand over");
}

TEST(VaultUses, KeepsTheNewest) {
  FakeClock clock{5};
  std::vector<size_t> saved;
  std::vector<VaultUse> old = {
      {1, "a", {}, {}, {}, {}, {}}, {3, "c", {}, {}, {}, {}, {}}, {2, "b", {}, {}, {}, {}, {}}};
  VaultUses uses(2, clock, old, [&] { saved.push_back(uses.all().size()); });
  EXPECT_EQ(uses.all(), (std::vector<VaultUse>{old[1], old[2]}));

  SignInPlace page = SignInPlace::page(*WebOrigin::of("example.com"));
  uses.record({SecretRef::Kind::seen, "0a"}, SecretUse::person(), VaultUse::Outcome::used);
  uses.record({SecretRef::Kind::oneTime, "mail"}, SecretUse::agent(page, AgentDoor::remote, "helper", false),
              VaultUse::Outcome::locked);
  EXPECT_THAT(saved, ElementsAre(2));
  EXPECT_EQ(Base::toJSON(uses.all().front()).encoded(),
            R"({"at":5,"client":"helper","door":"remote","name":"mail","outcome":"locked","part":"code",)"
            R"("place":"example.com"})");
}

TEST(VaultUses, NotesEachDeclinedValueOnce) {
  FakeClock clock{5};
  VaultUses uses(9, clock);
  const Action action{Action::Type{"{{vault:mail}}{{vault:mail}}{{account:mail}}{{secret:0a}}"}};
  uses.declined(action, Actor::human("phone"));
  EXPECT_THAT(uses.all(), IsEmpty());
  uses.declined(action, Actor::agent(AgentDoor::local));
  ASSERT_EQ(uses.all().size(), 2u);
  EXPECT_EQ(uses.all()[1],
            (VaultUse{5, "mail", VaultUse::Part::value, AgentDoor::local, {}, {}, VaultUse::Outcome::declined}));
}

}  // namespace
}  // namespace PlimCore
