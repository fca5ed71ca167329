#include "PlimHost/Devices/LetIn.h"

#include <gmock/gmock.h>

#include "Base/Files/NotFlushed.h"
#include "Fakes/Said.h"
#include "PlimCore/Admission/YesBook.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimHost/Approval/ApprovalsFile.h"
#include "PlimHost/Browser/BrowserFile.h"
#include "PlimHost/Devices/DeviceCommands.h"
#include "PlimHost/Devices/PairingStore.h"
#include "PlimHost/Keys/AgentKeyFile.h"
#include "PlimHost/Keys/GrantFile.h"
#include "PlimHost/Keys/HandoffKeyFile.h"
#include "PlimHost/Launch/LaunchFile.h"
#include "PlimHost/Review/ReviewDevices.h"
#include "PlimHost/Secrets/SecretsFile.h"
#include "PlimHost/Shell/ShellFile.h"
#include "PlimHost/Trails/TrailsFile.h"
#include "PlimHost/Vault/DescribeAnew.h"
#include "PlimHost/Vault/VaultFile.h"

namespace plim_host {
namespace {

using PlimCore::ShellMode;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

const std::string lost = "abcdef0123456789", other = "fedcba9876543210";

class LetInTest : public testing::Test {
 protected:
  LetInTest() {
    std::filesystem::remove_all(PlimCore::PlimFolder::path());
    ShellFile::change([](auto& settings) { settings = {.remote = ShellMode::list, .commands = {"git"}}; });
  }
  ~LetInTest() override { std::filesystem::remove_all(PlimCore::PlimFolder::path()); }

  /// Somebody changes the mode of remote agents.
  static void setShell(ShellMode mode, const std::optional<std::string>& by) {
    Guards::noting(by, [&] { ShellFile::change([&](auto& settings) { settings.remote = mode; }); });
  }
  static PlimCore::StepQuestion step(PlimCore::Action action) {
    return {std::move(action), PlimCore::Actor::agent(PlimCore::AgentDoor::local, "client", "agent key k1")};
  }
  static std::vector<std::string> loosened(const std::string& by) {
    std::vector<std::string> found;
    for (const auto& each : Guards::loosenedBy(by, nullptr))
      found.push_back(each.guard + " " + std::to_string(each.was));
    return found;
  }
};

TEST_F(LetInTest, AGuardCountsForWhoeverLoosenedItLast) {
  setShell(ShellMode::off, lost);
  EXPECT_THAT(loosened(lost), IsEmpty()) << "that is stricter";
  setShell(ShellMode::ask, lost);
  setShell(ShellMode::all, lost);
  EXPECT_THAT(loosened(lost), ElementsAre("shell.remote 1")) << "what it was before the first of its steps";
  setShell(ShellMode::list, {});
  EXPECT_THAT(loosened(lost), IsEmpty()) << "the person chose this";
  setShell(ShellMode::ask, lost);
  setShell(ShellMode::all, other);
  EXPECT_THAT(loosened(lost), IsEmpty());
  EXPECT_THAT(loosened(other), ElementsAre("shell.remote 2"));
  ShellFile::change([](auto& settings) { settings.remote = ShellMode::off; });
  EXPECT_THAT(loosened(other), IsEmpty()) << "changed with an editor";
}

/// A change that only a power cut could undo holds, and so does what was saved before something else failed.
TEST_F(LetInTest, NotesWhatHoldsAlsoWhereTheChangeFailed) {
  PlimCore::MemoryStore vault;
  vault.keep("value", {.name = "bank", .agents = PlimCore::VaultAgents::none});
  const Base::NotFlushed unflushed("was changed, but may be the old one again after a power cut", "shell.json", EIO);
  EXPECT_THROW(Guards::noting(lost,
                              [&] {
                                ShellFile::change([](auto& settings) { settings.remote = ShellMode::all; });
                                throw unflushed;
                              }),
               Base::NotFlushed);
  EXPECT_THROW(Guards::noting(lost, vault, {"bank", "gone"},
                              [&] {
                                describeAnew(vault, "bank",
                                             [](auto& item) { item.agents = PlimCore::VaultAgents::all; });
                                throw unflushed;
                              }),
               Base::NotFlushed);
  EXPECT_THAT(loosened(lost), testing::UnorderedElementsAre("shell.remote 1", "vaultScope.bank 0"));
  EXPECT_THROW(Guards::noting(other, [&] { throw unflushed; }), Base::NotFlushed);
  EXPECT_THAT(loosened(other), IsEmpty());
}

/// All that lets agents do or reach more.
TEST_F(LetInTest, TakesBackWhatADeviceOpened) {
  const auto silent = [](const auto&) {};
  AgentKeyFile keys(PlimCore::PlimFolder::path(), silent);
  keys.change([](auto& all) { all = {{.id = "k1", .agent = "Ann", .reach = {.items = {"old"}}}}; });
  LaunchFile::save(PlimCore::LaunchSetting::agentApps, "org.example.A,org.example.B");
  PlimCore::MemoryStore vault;
  PlimCore::VaultItem item{.name = "bank", .agents = PlimCore::VaultAgents::none};
  vault.keep("value", item);

  const auto reveal = [](auto mode) { SecretsFile::change([&](auto& rules) { rules.reveal = mode; }); };
  reveal(PlimCore::RevealMode::off);

  const Guards::Levels before = Guards::levels();
  reveal(PlimCore::RevealMode::ask);
  keys.step("k1", PlimMCP::AgentKeys::Step::item("new", true));
  keys.step("k1", PlimMCP::AgentKeys::Step::names(true));
  TrailsFile::file().change([](auto& settings) { settings.run = TrailsFile::Run::on; });
  LaunchFile::save(PlimCore::LaunchSwitch::mcpRelay, true);
  LaunchFile::save(PlimCore::LaunchSetting::agentApps, "");
  VaultFile::write("lock", "off");
  Guards::note(before, Guards::levels(), lost);
  const auto described = describeAnew(vault, "bank", [](auto& item) { item.agents = PlimCore::VaultAgents::local; });
  Guards::note(described->before, described->now, lost);

  std::vector<PlimCore::KeptSecret> items = vault.items();
  const LetIn letIn = LetIn::by({.key = lost, .name = "Phone"}, {}, &items);
  std::vector<std::string> names;
  for (const PlimWords::Phrase& each : letIn.names()) names.push_back(say(each, PlimWords::Lang::en));
  EXPECT_THAT(names, testing::UnorderedElementsAre("'new' of the vault for the agent key of Ann",
                                                   "the vault's names for the agent key of Ann", "Replay screen work",
                                                   "AI from outside", "Apps agents use", "Auto-lock",
                                                   "Requests to see a hidden value", "the agents that may use 'bank'"));
  EXPECT_THAT(letIn.takeBack(nullptr, &vault), IsEmpty());
  EXPECT_EQ(keys.load().at(0).reach, PlimMCP::AgentKeys::Reach{.items = {"old"}});
  EXPECT_EQ(TrailsFile::load(), TrailsFile::Run::off);
  EXPECT_EQ(SecretsFile::rules().reveal, PlimCore::RevealMode::off);
  EXPECT_FALSE(LaunchFile::nextState(PlimCore::LaunchSwitch::mcpRelay));
  EXPECT_EQ(LaunchFile::nextText(PlimCore::LaunchSetting::agentApps), "org.example.A,org.example.B");
  EXPECT_EQ(VaultFile::lock(PlimCore::Policy()), (VaultFile::Lock{true, 900}));
  items = vault.items();
  EXPECT_EQ(items.at(0).item.agents, PlimCore::VaultAgents::none);
  EXPECT_THAT(LetIn::by({.key = lost, .name = "Phone"}, {}, &items).names(), IsEmpty());
}

TEST_F(LetInTest, AnItemGoesBackToItsGroupFromOneThatAKeyOpens) {
  using PlimCore::Action;
  AgentKeyFile keys(PlimCore::PlimFolder::path(), [](const auto&) {});
  keys.change([](auto& all) { all = {{.id = "k1", .agent = "Ann", .reach = {.collections = {"open", "wide"}}}}; });
  PlimCore::MemoryStore vault;
  for (const char* name : {"bank.pin", "mail", "old"}) {
    vault.keep("value", {.name = name, .collections = {name == std::string("old") ? "open" : "own"}});
  }
  const auto move = [&](const Action::Groups& into, const Action::Groups& from, const std::string& by) {
    Guards::noteAllowed(step({Action::GroupSecrets{into, from}}), vault, by);
    for (const auto& [group, names] : into) regroup(vault, names, {group}, {});
    for (const auto& [group, names] : from) regroup(vault, names, {}, {group});
  };
  const auto names = [&](const std::string& by) {
    const std::vector<PlimCore::KeptSecret> items = vault.items();
    std::vector<std::string> names;
    for (const auto& each : LetIn::by({.key = by, .name = "Phone"}, {}, &items).names()) {
      names.push_back(say(each, PlimWords::Lang::en));
    }
    return names;
  };
  Guards::noteAllowed(step({Action::GroupSecrets{{{"open", {"mail"}}}, {}}}), vault, lost);
  EXPECT_THAT(names(lost), IsEmpty()) << "the agent never did it";
  move({{"open", {"bank.pin", "old"}}, {"closed", {"mail"}}}, {{"own", {"bank.pin"}}}, lost);
  move({{"wide", {"bank.pin"}}}, {{"open", {"bank.pin"}}}, lost);
  EXPECT_THAT(names(lost), ElementsAre("'bank.pin' in the group 'wide', which an agent key opens"));

  const std::vector<PlimCore::KeptSecret> items = vault.items();
  EXPECT_THAT(LetIn::by({.key = lost, .name = "Phone"}, {}, &items).takeBack(nullptr, &vault), IsEmpty());
  const auto groups = [&](const char* name) { return current(vault.items(), name)->item.collections; };
  EXPECT_THAT(groups("bank.pin"), ElementsAre("own"));
  EXPECT_THAT(groups("mail"), ElementsAre("own", "closed"));
  EXPECT_THAT(groups("old"), ElementsAre("open")) << "it lay there before";
  EXPECT_THAT(names(lost), IsEmpty());
}

/// What each action that a card allows leaves behind, done by an agent with the key k1.
TEST_F(LetInTest, TakesBackWhatItsYesOpenedForGood) {
  using PlimCore::Action, PlimMCP::AgentKeys::Reach, PlimMCP::AgentKeys::Step;
  AgentKeyFile keys(PlimCore::PlimFolder::path(), [](const auto&) {});
  PlimCore::MemoryStore vault;
  const auto make = [&](const char* name) { vault.keep("value", {.name = name, .collections = {"own"}}); };
  const auto reach = [&](const Step& step) { return [&keys, step] { keys.step("k1", step); }; };
  const struct {
    Action action;
    std::function<void()> act;
    std::vector<std::string> names;
  } cases[] = {
      {{Action::SetPlain{{"bank"}, true}},
       [&] { setPlain(vault, "bank", true); },
       {"that 'bank' is not hidden from agents"}},
      {{Action::SetPlain{{"known"}, true}}, [] {}, {}},
      {{Action::SetPlain{{"known"}, false}}, [&] { setPlain(vault, "known", false); }, {}},
      {{Action::SetKeyNames{"k2", "Ben", true}},
       [&] { keys.step("k2", Step::names(true)); },
       {"the vault's names for the agent key of Ben"}},
      {{Action::TakeSecrets{{{"bank", {}}}}},
       reach(Step::item("bank", true)),
       {"'bank' of the vault for the agent key of Ann"}},
      {{Action::KeepSecret{"{{secret:1}}", "new", {}}},
       [&] { make("new"), reach(Step::item("new", true))(); },
       {"'new' of the vault for the agent key of Ann"}},
      {{Action::KeepFile{"/key", "new", false, "open"}},
       [&] { make("new"), regroup(vault, {"new"}, {"open"}, {"own"}); },
       {"'new' in the group 'open', which an agent key opens"}},
      {{Action::MakePassword{"new", 20, true, {}, {}, {}}}, [&] { make("new"), reach(Step::item("new", true))(); }, {}},
      {{Action::ForgetSecret{"known"}}, [&] { vault.remove("known"); }, {}},
      {{Action::Shell{"ls"}}, [] {}, {}}};
  for (const auto& each : cases) {
    SCOPED_TRACE(Base::toJSON(each.action).encoded());
    std::filesystem::remove(PlimCore::PlimFolder::path() / "loosened.json");
    keys.change([](auto& all) {
      all = {{.id = "k1", .agent = "Ann", .reach = {.collections = {"open"}}}, {.id = "k2", .agent = "Ben"}};
    });
    for (const auto& kept : vault.items()) vault.remove(kept.name());
    make("bank");
    vault.keep("value", {.name = "known", .plain = true});
    const auto its = [&] {
      const std::vector<PlimCore::KeptSecret> items = vault.items();
      return LetIn::by({.key = lost, .name = "Phone"}, {}, &items);
    };
    Guards::noteAllowed(step(each.action), vault, lost);
    EXPECT_THAT(its().names(), IsEmpty()) << "the agent has not done it";
    each.act();
    std::vector<std::string> names;
    for (const auto& name : its().names()) names.push_back(say(name, PlimWords::Lang::en));
    EXPECT_EQ(names, each.names);
    if (names.empty()) continue;
    EXPECT_THAT(its().takeBack(nullptr, &vault), IsEmpty());
    EXPECT_THAT(its().names(), IsEmpty());
    EXPECT_EQ(keys.load().at(0).reach, Reach{.collections = {"open"}});
    EXPECT_EQ(keys.load().at(1).reach, Reach());
    EXPECT_FALSE(current(vault.items(), "bank")->item.plain);
  }
}

TEST_F(LetInTest, ALoginLeavesAPlaceThatADeviceGaveIt) {
  const auto site = [](const char* address) {
    return PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of(address), PlimCore::VaultSite::Match::site);
  };
  PlimCore::MemoryStore vault;
  PlimCore::VaultItem login{.name = "bank", .kind = PlimCore::VaultKind::login("ann")};
  login.places = {site("https://bank.example")};
  vault.keep("value", login);
  Guards::notePlace("bank", site("https://thief.example"), lost);
  login.places.push_back(site("https://thief.example"));
  vault.describe(login);
  const std::vector<PlimCore::KeptSecret> items = vault.items();
  const LetIn letIn = LetIn::by({.key = lost, .name = "Phone"}, {}, &items);
  ASSERT_EQ(letIn.names().size(), 1u);
  EXPECT_EQ(say(letIn.names()[0], PlimWords::Lang::en), "the login 'bank' at 'thief.example'");
  EXPECT_THAT(letIn.takeBack(nullptr, &vault), IsEmpty());
  EXPECT_THAT(vault.items().at(0).item.places, ElementsAre(site("https://bank.example")));
}

TEST_F(LetInTest, AValueThatADeviceLetBeSeenIsHiddenAgain) {
  const auto shown = [](const char* value) { return PlimCore::ShownValue::of(value); };
  SecretsFile::show(shown("the person's own value"));
  for (const char* each : {"the person's own value", "a value of the phone"}) {
    Guards::noteShown(each, lost);
    SecretsFile::show(shown(each));
  }
  const LetIn letIn = LetIn::by({.key = lost, .name = "Phone"}, {}, nullptr);
  ASSERT_EQ(letIn.guards.size(), 1u);
  EXPECT_EQ(say(Guards::nameOf(letIn.guards[0]), PlimWords::Lang::en),
            "the value '" + shown("a value of the phone").hint + "', which is not hidden");
  EXPECT_THAT(letIn.takeBack(nullptr, nullptr), IsEmpty());
  EXPECT_THAT(SecretsFile::rules().shown.value(), ElementsAre(shown("the person's own value")));
}

TEST_F(LetInTest, OfTheSharedVaultADeviceHasTheSeatsUnderItsNameAndThoseThatItGave) {
  const auto key = [](const char* signing) { return PlimVault::DeviceKey{{signing}, {}}; };
  const LetIn::Seats seats = {{.key = key("m"), .name = "Phone", .thisMac = true},
                              {.key = key("p"), .name = "Phone"},
                              {.key = key("t"), .name = "Tablet"},
                              {.key = key("l"), .name = "Laptop"},
                              {.key = key("a"), .name = "Attic"}};
  Guards::noteMember(seats[2].key, other);
  Guards::noteMember(seats[3].key, lost);
  Guards::noteMember(seats[4].key, lost);
  Guards::noteMember(seats[4].key, {});  // it went, and the person let it in again
  EXPECT_THAT(LetIn::by({.key = lost, .name = "Phone"}, seats, nullptr).seats, ElementsAre(seats[1], seats[3]));
}

/// Whoever has the phone would go on telling agents what to do, as the person.
TEST_F(LetInTest, TheAppsOfALostDeviceSendNoCommentsAnyMore) {
  ReviewDevices apps(PlimCore::PlimFolder::path());
  const PlimCore::ReviewDevice shop{{"1"}, "Phone", "Shop", 1.5e9}, game{{"2"}, "Tablet", "Game", 1.5e9};
  apps.add(shop);
  apps.add(game);
  const LetIn letIn = LetIn::by({.key = lost, .name = "Phone"}, {}, nullptr);
  ASSERT_EQ(letIn.names().size(), 1u);
  EXPECT_EQ(say(letIn.names()[0], PlimWords::Lang::en), "the app 'Shop', which sends comments");
  const Base::Data key = apps.book().key;
  EXPECT_THAT(letIn.takeBack(nullptr, nullptr), IsEmpty());
  EXPECT_THAT(apps.book().devices, ElementsAre(game));
  EXPECT_EQ(apps.book().key, key);
}

/// Which is often called the same.
TEST_F(LetInTest, WhatALostPhoneHadIsToldFromWhatTheNewOneHas) {
  PairingStore::change([](auto& all) { all = {{lost, "Phone", {1.5e9}, {}}, {other, "Phone", {1.6e9}, {}}}; });
  ReviewDevices apps(PlimCore::PlimFolder::path());
  const PlimCore::ReviewDevice shop{{"1"}, "Phone", "Shop", 1.55e9}, game{{"2"}, "Phone", "Game", 1.65e9};
  apps.add(shop);
  apps.add(game);
  const auto key = [](const char* signing) { return PlimVault::DeviceKey{{signing}, {}}; };
  const LetIn::Seats seats = {{.key = key("l"), .name = "Phone"}, {.key = key("o"), .name = "Phone"}};
  const auto its = [&](const std::string& device) {
    return LetIn::by({.key = device, .name = "Phone"}, seats, nullptr);
  };
  EXPECT_THAT(its(lost).apps, ElementsAre(shop));
  EXPECT_THAT(its(other).apps, IsEmpty());
  EXPECT_THAT(its(lost).seats, IsEmpty()) << "either can be the new one's";
  Guards::noteMember(seats[1].key, other);
  EXPECT_THAT(its(lost).seats, ElementsAre(seats[0]));
  EXPECT_THAT(its(other).seats, ElementsAre(seats[1]));
}

TEST_F(LetInTest, ForgettingADeviceTakesBackWhatItLetInWhenThePersonAgrees) {
  const auto silent = [](const auto&) {};
  AgentKeyFile keys(PlimCore::PlimFolder::path(), silent);
  GrantFile grants(PlimCore::PlimFolder::path(), silent);
  keys.change([](auto& all) {
    all = {{.id = "k1", .agent = "Ann", .approvedBy = lost}, {.id = "k2", .approvedBy = other}, {.id = "k3"}};
  });
  grants.change([](auto& all) { all = {{.id = "g1", .asker = "agent.example", .approvedBy = lost}, {.id = "g2"}}; });
  HandoffKeyFile handoffs(PlimCore::PlimFolder::path(), silent);
  handoffs.change([](auto& all) { all = {{.id = "h1", .label = "Builder", .approvedBy = lost}, {.id = "h2"}}; });
  const auto pair = [] {
    PairingStore::change([](auto& all) { all = {{lost, "Phone", {1.5e9}, {}}, {other, "Tablet", {1.5e9}, {}}}; });
  };
  pair();
  const Guards::Levels before = Guards::levels();
  ApprovalsFile::file().change([](auto& settings) { settings.auto_ = PlimCore::AutoApproval::handsOnly; });
  BrowserFile::file().change([](auto& settings) { settings.remote = true; });
  Guards::note(before, Guards::levels(), lost);
  Guards::allow("make all", lost);

  Said said = say(DeviceCommands::forget, {"Phone"});
  EXPECT_EQ(said.status, 2) << "nobody can be asked here";
  EXPECT_THAT(said.out, HasSubstr("Phone let in:\n  the agent key of Ann\n  the sign-in of agent.example\n"
                                  "  the key with which Builder hands secrets over\n"));
  EXPECT_THAT(said.out, HasSubstr("  the plim browser for remote agents\n  the allowed command '=make all'\n"));
  EXPECT_EQ(PairingStore::devices().size(), 2u);

  said = say(DeviceCommands::forget, {"Phone", "--keep"});
  EXPECT_EQ(said.status, 0) << said.err;
  EXPECT_EQ(PairingStore::devices().size(), 1u);
  EXPECT_EQ(keys.load().size(), 3u);
  EXPECT_THAT(say(DeviceCommands::list, {}).out,
              HasSubstr("abcdef012345  Phone  forgotten; plim-host forget abcdef012345"));

  said = say(DeviceCommands::forget, {"Phone", "--all"});
  EXPECT_EQ(said.status, 0) << said.err;
  EXPECT_THAT(say(DeviceCommands::list, {}).out, Not(HasSubstr("forgotten")));
  ASSERT_EQ(PairingStore::devices().size(), 1u);
  ASSERT_EQ(keys.load().size(), 2u);
  EXPECT_EQ(keys.load()[0].approvedBy, other);
  ASSERT_EQ(grants.load().size(), 1u);
  EXPECT_EQ(grants.load()[0].id, "g2");
  ASSERT_EQ(handoffs.load().size(), 1u);
  EXPECT_EQ(ApprovalsFile::load().auto_, PlimCore::AutoApproval::off);
  EXPECT_FALSE(BrowserFile::load().remote);
  EXPECT_THAT(ShellFile::load().commands, ElementsAre("git"));
  BrowserFile::file().change([](auto& settings) { settings.remote = true; });
  EXPECT_THAT(loosened(lost), IsEmpty()) << "this was somebody else";
}

}  // namespace
}  // namespace plim_host
