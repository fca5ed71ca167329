#include "plim-host/Options/Options.h"

#include <gmock/gmock.h>

#include "Fakes/FakeHost.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Approval/ApprovalsFile.h"
#include "PlimHost/Browser/BrowserFile.h"
#include "PlimHost/Door/RemoteDoorFile.h"
#include "PlimHost/Keys/AgentKeyFile.h"
#include "PlimHost/Keys/GrantFile.h"
#include "PlimHost/Person/MachineFile.h"
#include "PlimHost/Secrets/SecretsFile.h"
#include "PlimHost/Shell/ShellFile.h"
#include "PlimHost/Vault/VaultFile.h"
#include "PlimMCP/Pairing/PairWindow.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/Options.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/DesktopShown.h"
#include "plim-host/Loop/HostHistory.h"
#include "plim-host/Loop/RemoteDoorState.h"
#include "plim-host/Loop/VaultCheck.h"
#include "plim-host/Options/HistoryNews.h"
#include "plim-host/Options/OptionRows.h"

using namespace plim_host;
using PlimProtocol::HostOption;
using PlimProtocol::HostOptionRows;
using PlimProtocol::HostOptions;
using PlimWords::Lang;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

struct OptionsTest : FakeHost {
  OptionsTest() { host.clients.at(2).language = Lang::en; }
  ~OptionsTest() override { std::filesystem::remove_all(PlimCore::PlimFolder::path()); }

  /// What the log says of a change, without the time, and what the English device that asked for it reads.
  std::string change(const std::string& id, const std::string& value) {
    testing::internal::CaptureStdout();
    std::optional<std::string> note = changeOption(host, {id, value}, "phone", 2);
    std::string log = testing::internal::GetCapturedStdout();
    return log + note.value_or("-");
  }
  HostOption row(const std::string& id, Lang lang = Lang::en) {
    const HostOptions options = hostOptions(host, lang);
    const HostOption* row = options.row(id);
    return row ? *row : HostOption{.id = "none"};
  }
  std::string value(const std::string& id) { return row(id).value; }
};

bool isKorean(const std::string& text) {
  for (size_t at = 0; at < text.size();) {
    char32_t point = Base::nextCodePoint(text, at);
    if (point >= 0xAC00 && point <= 0xD7A3) return true;
  }
  return false;
}

TEST_F(OptionsTest, AreSaidInTheReadersLanguage) {
  HostOptions english = hostOptions(host, Lang::en);
  EXPECT_EQ(english.historyPage, true);
  std::set<std::string> ids;
  for (const HostOption& row : english.options) {
    EXPECT_FALSE(isKorean(Base::toJSON(row).encoded())) << Base::toJSON(row).encoded();
    EXPECT_TRUE(ids.insert(row.id).second) << row.id;
    EXPECT_EQ(row.choices.empty() || row.valueTitle() != row.value, true) << row.id << " has no such choice";
  }
  EXPECT_TRUE(isKorean(row("agents", Lang::ko).title));
}

/// What is set once for the vault stands above the list of all that is in it, which can be long.
TEST_F(OptionsTest, ShowHowTheVaultIsSetAboveWhatItHolds) {
  std::vector<std::string> ids;
  for (const HostOption& row : hostOptions(host, Lang::en).options) {
    if (row.id.starts_with("vault") && !row.section) ids.push_back(row.id);
  }
  EXPECT_THAT(ids, ElementsAre("vaultPlace", "vaultPlace.plim", "vaultLock", "vaultLockIdle", "vaultPhone", "vault"));
}

TEST_F(OptionsTest, ReachEverybodyInTheirLanguage) {
  showOptions(host);
  ASSERT_EQ(sent.size(), 2u);
  EXPECT_THAT(sent[0], AllOf(StartsWith("1 41 "), HasSubstr("에이전트 허용")));
  EXPECT_THAT(sent[1], AllOf(StartsWith("2 41 "), HasSubstr("Allow agents")));
  EXPECT_THAT(host.shownOptions.row("agents")->title, "에이전트 허용");
}

TEST_F(OptionsTest, ReachOnlyThoseForWhomTheyDiffer) {
  showOptions(host);
  sent.clear();
  showOptions(host);
  EXPECT_THAT(sent, ElementsAre()) << "nothing is new";

  HistoryBook::Logs logs;
  host.history.logs = [&] { return logs; };
  logs.deeds.push_back({});
  showOptions(host);
  EXPECT_THAT(sent, ElementsAre()) << "an agent's step alone reaches no device";
  EXPECT_TRUE(host.shownOptions.row("deeds.0")->value != "") << "but this desktop's windows";
  host.clients.at(2).optionsAsked = Base::monotonicClock().now();
  showOptions(host);
  ASSERT_EQ(sent.size(), 1u) << "but one that has just asked for them";
  EXPECT_THAT(sent[0], StartsWith("2 41 "));

  sent.clear();
  host.desktopShown.quality = PlimProtocol::StreamQuality::sharp;
  showOptions(host);
  EXPECT_EQ(sent.size(), 2u);
}

/// It has thousands of rows with a full vault, and goes to a device whole.
TEST_F(OptionsTest, LongPagesFollowEachOtherWithAPause) {
  std::vector<PlimCore::KeptSecret> kept;
  for (int number = 0; number < 500; number++) kept.push_back(PlimCore::KeptSecret::value(std::to_string(number)));
  host.vaultShown.snapshot = std::make_shared<VaultSnapshot>(VaultSnapshot{.names = {kept}});
  showOptions(host);
  EXPECT_EQ(sent.size(), 2u);

  sent.clear();
  const HostOptionRows::Parts before = host.shownOptions.options.parts();
  host.desktopShown.quality = PlimProtocol::StreamQuality::sharp;
  showOptions(host);
  EXPECT_THAT(sent, ElementsAre());
  EXPECT_EQ(host.shownOptions.row("quality")->value, "sharp") << "this desktop's windows do not wait";
  size_t changed = 0;
  for (size_t at = 0; at < before.size(); at++) changed += before[at] != host.shownOptions.options.parts()[at];
  EXPECT_EQ(changed, 1u) << "all others are those from before";
  for (auto& [link, client] : host.clients) client.optionsRest = 0;  // later
  showOptions(host);
  EXPECT_EQ(sent.size(), 2u);
}

/// Also where no agent has done anything since the host started.
TEST_F(OptionsTest, TellWhenARunNoLongerGoesOn) {
  const double last = Base::systemWallClock().since1970() - 10;
  host.history.logs = [&] { return HistoryBook::Logs{.deeds = {{.at = last}}}; };
  watchHistory(host, {.watch = true});
  EXPECT_EQ(host.history.shown->entries.at(0).live, true);
  session.clock.advance(session.policy.historyLive - 9);
  const Event rests = *events.take();
  session.policy.historyLive = 5;  // by then
  rests.handle(host);
  EXPECT_EQ(host.history.shown->entries.at(0).live, false);
}

TEST_F(OptionsTest, ChangeSeveralFilesOrNone) {
  ShellFile::change([](auto& settings) { settings.local = PlimCore::ShellMode::list; });
  {
    const Base::FileLock held = BrowserFile::file().lock();
    EXPECT_THAT(change("agents.trust", "trusting"), HasSubstr("is held by another program"));
  }
  EXPECT_EQ(ShellFile::load().local, PlimCore::ShellMode::list);
  EXPECT_FALSE(std::filesystem::exists(ApprovalsFile::file().path()));
  change("agents.trust", "trusting");
  EXPECT_EQ(value("agents.trust"), "trusting");
}

TEST_F(OptionsTest, ChangeOnlyWhatIsOffered) {
  EXPECT_THAT(change("agents", "off"), EndsWith(" agents stopped by phone\n-"));
  EXPECT_TRUE(host.agentsStopped);
  sent.clear();
  EXPECT_THAT(change("agents", "off"), EndsWith(" option agents = off by phone: nothing to do\n-"));
  ASSERT_EQ(sent.size(), 1u) << "only the one who asked gets the options again";
  EXPECT_THAT(sent[0], StartsWith("2 41 "));
  EXPECT_THAT(change("agents", "perhaps"), HasSubstr("phone: not taken, This computer doesn't know that value"));
  EXPECT_THAT(change("agentsx", "off"), HasSubstr("not taken, plim on this computer doesn't know that option"));
  EXPECT_THAT(change("vaultJoinWords", "apple tree"),
              AllOf(HasSubstr("vaultJoinWords = … by"), Not(HasSubstr("apple"))));
}

TEST_F(OptionsTest, TellWhatBecameOfAChange) {
  const RowSetting setting{.choices = {{"a", "켬"}, {"done", "켬"}, {"no", "켬"}, {"broken", "켬"}},
                           .load = [] { return "a"; },
                           .save =
                               [](const std::string& picked) {
                                 if (picked == "done") throw OptionDone(PlimWords::phrase("꺼져 있어요"));
                                 if (picked == "broken") throw std::runtime_error("disk full");
                                 throw OptionRefused([](Lang lang) { return lang == Lang::en ? "no" : "아니"; });
                               }};
  const HostOptionEntries book = {settingEntry({"x", "p", "끊기"}, setting)};
  Host own{.policy = host.policy,
           .core = host.core,
           .confirmer = confirmer,
           .desktop = desktop,
           .reader = reader,
           .vault = vault,
           .fieldFill = fieldFill,
           .timer = timer,
           .post = host.post,
           .launch = launch,
           .optionBook = book,
           .clients = host.clients};
  auto note = [&](const char* value, OptionAsker asker) { return changeOption(own, {"x", value}, "phone", asker); };
  EXPECT_EQ(note("no", 2), "'Cut off': no");
  EXPECT_EQ(note("no", 7), "'끊기': 아니") << "a device that is gone";
  EXPECT_EQ(note("broken", 2), "Couldn't save 'Cut off', so it is unchanged: disk full");
  EXPECT_TRUE(sent.empty());
  EXPECT_EQ(note("done", 2), "It's off");
}

TEST_F(OptionsTest, AreKeptInTheirFiles) {
  change("shell.local", "ask");
  change("browser.sign_in", "refuse");
  change("browser.ads", "off");
  change("secrets.level", "strict");
  change("trails.run", "on");
  EXPECT_EQ(ShellFile::load().local, PlimCore::ShellMode::ask);
  EXPECT_EQ(BrowserFile::load().signIn, PlimCore::AskOrRefuse::refuse);
  EXPECT_FALSE(BrowserFile::load().ads);
  EXPECT_EQ(value("secrets.level"), "strict");
  EXPECT_EQ(value("trails.run"), "on");

  EXPECT_EQ(value("agents.trust"), "custom");
  change("agents.trust", "trusting");
  EXPECT_EQ(ShellFile::load().remote, PlimCore::ShellMode::all);
  EXPECT_EQ(ApprovalsFile::load().auto_, PlimCore::AutoApproval::askSecrets);
  EXPECT_FALSE(BrowserFile::load().ads) << "the rest stays";
  EXPECT_EQ(value("agents.trust"), "trusting");

  Base::writeFile(BrowserFile::file().path(), "{");
  EXPECT_THAT(change("browser.sign_in", "refuse"),
              HasSubstr("Couldn't save 'When sign-in is needed', so it is unchanged: "));
  EXPECT_EQ(*Base::readFile(BrowserFile::file().path()), "{");
}

/// What holds in its place is not what the person chose.
TEST_F(OptionsTest, TellOfASettingsFileThatIsDamaged) {
  const Base::Path file = BrowserFile::file().path();
  Base::writeFile(file, R"({"dialog":"cancel"})");
  const HostOption damaged = row("files.damaged.browser.json");
  EXPECT_EQ(damaged.waits, true);
  EXPECT_THAT(damaged.how.value(), HasSubstr(file.string()));
  Base::removeFile(file);
  EXPECT_EQ(hostOptions(host, Lang::en).row("files.damaged.browser.json"), nullptr);
}

TEST_F(OptionsTest, AddAndRemoveCommands) {
  ShellFile::change([](auto& settings) { settings.commands = {"git status"}; });
  EXPECT_THAT(change("shell.commands.add", "  =swift \t build "), HasSubstr(" shell: =swift build allowed by phone\n"));
  EXPECT_THAT(change("shell.commands.add", "=swift build"), Not(HasSubstr("allowed by")));
  EXPECT_THAT(change("shell.commands.add", " = "), EndsWith("'Add to the allowed list': Write the command to add"));
  const HostOptions options = hostOptions(host, Lang::en);
  auto added = std::ranges::find(options.options, "swift build", &HostOption::title);
  ASSERT_NE(added, options.options.end());
  EXPECT_EQ(added->value, "This exact command only");
  EXPECT_THAT(change(added->id, "remove"), HasSubstr(" shell: 1 command(s) taken off the allow list by phone\n"));
  EXPECT_THAT(ShellFile::load().commands, ElementsAre("git status"));
}

TEST_F(OptionsTest, CutOffSignIns) {
  EXPECT_EQ(value("signIns"), "None");
  GrantFile grants(PlimCore::PlimFolder::path(), [](const auto&) {});
  grants.change([](auto& all) { all = {{.id = "a1", .asker = "Claude"}, {.id = "a2", .asker = "100%"}}; });
  EXPECT_EQ(row("signIns.a2").title, "100%");
  EXPECT_THAT(row("signIns.a1").action->confirm.value(), HasSubstr("Claude"));
  EXPECT_THAT(change("signIns.a1", "revoke"), EndsWith(" sign-in a1 cut off by phone\n-"));
  ASSERT_EQ(grants.load().size(), 1u);
  EXPECT_EQ(grants.load()[0].id, "a2");
}

/// The names of values and groups may hold dots.
TEST_F(OptionsTest, OpenTheVaultToKeysOfAgents) {
  EXPECT_EQ(value("agentKeys"), "None");
  AgentKeyFile keys(PlimCore::PlimFolder::path(), [](const auto&) {});
  const PlimMCP::AgentKeys::Key fresh{.id = "k1", .agent = "ann", .hash = "00"};
  keys.changeChecked(true, [&](auto& all) { all = {fresh.reaching({.collections = {"gone"}})}; });
  EXPECT_EQ(row("agentKeys.k1.shelf.gone").id, "none") << "the vault is not read yet";

  using PlimCore::KeptSecret;
  std::vector<KeptSecret> kept = {KeptSecret::value("a.b"), KeptSecret::value("c"), KeptSecret::value("memo")};
  kept[1].item.collections = {"work"};
  kept[2].item.kind = PlimCore::VaultKind::note();
  host.vaultShown.snapshot = std::make_shared<VaultSnapshot>(VaultSnapshot{.names = {kept}});
  EXPECT_EQ(row("agentKeys.k1.shelf.gone").action->detail, "Empty for now");
  EXPECT_EQ(row("agentKeys.k1.shelf.work").action->owner, true);
  EXPECT_EQ(row("agentKeys.k1.item.memo").id, "none");
  EXPECT_THAT(change("agentKeys.k1.item.a.b", "open"), EndsWith(" agent key k1: item.a.b opened by phone\n-"));
  EXPECT_THAT(change("agentKeys.k1.shelf.work", "open"), HasSubstr("shelf.work opened"));
  EXPECT_EQ(row("agentKeys.k1.item.a.b").value, "Open");
  EXPECT_EQ(row("agentKeys.k1.item.c").id, "none") << "its group is open";
  EXPECT_THAT(keys.load().at(0).reach.items, ElementsAre("a.b"));
  EXPECT_THAT(change("agentKeys.k1.item.a.b", "revoke"), Not(HasSubstr("cut off")));
  EXPECT_THAT(change("agentKeys.k1", "revoke"), EndsWith(" agent key k1 cut off by phone\n-"));
  EXPECT_TRUE(keys.load().empty());
}

TEST_F(OptionsTest, ShareKeysWithOtherMachines) {
  PlimMCP::PairWindow window(session.policy, session.clock, session.clock);
  host.pairWindow = &window;
  change("pairWindow", "on");
  EXPECT_FALSE(window.isOpen()) << "nobody could come";
  EXPECT_EQ(value("pairWindow"), "No door for AI from outside");
  launch.switches.at(PlimCore::LaunchSwitch::mcpRelay).on = true;
  EXPECT_EQ(value("pairWindow"), "No door for AI from outside") << "it has no service";
  session.policy.serviceURL = session.policy.acmeDirectory = "https://127.0.0.1";
  session.policy.mcpRelayHost = "127.0.0.1";
  EXPECT_THAT(change("pairWindow", "on"), EndsWith(" pair window on by phone\n-"));
  EXPECT_TRUE(window.isOpen());
  EXPECT_EQ(value("pairWindow"), "on");

  const auto silent = [](const auto&) {};
  PairFile pairs(PlimCore::PlimFolder::path(), silent);
  AgentKeyFile keys(PlimCore::PlimFolder::path(), silent);
  pairs.change([](auto& all) { all = {{.id = "p1", .name = "attic"}, {.id = "p2", .name = "studio"}}; });
  keys.change([](auto& all) {
    all = {{.id = "k1", .pair = "p1"}, {.id = "k2", .pair = "p2"}, {.id = "k3"}, {.id = "k4", .pair = "p1"}};
  });
  EXPECT_EQ(row("pairs.p1").title, "attic");
  EXPECT_THAT(change("pairs.p1", "revoke"), EndsWith(" pair p1 cut by phone, 2 keys cut with it\n-"));
  EXPECT_EQ(row("pairs.p1").id, "none");
  EXPECT_EQ(keys.load().size(), 2u);

  const std::string door = "https://m-" + std::string(32, 'a') + ".plim.example";
  EXPECT_EQ(value("peers"), "None");
  EXPECT_THAT(change("peerAdd", "attic"), EndsWith("': Type a name and an address with a space between them"));
  EXPECT_THAT(change("peerAdd", "attic https://plim.example"), EndsWith("': That is no address of a remote door"));
  EXPECT_THAT(change("peerAdd", "Attic " + door), HasSubstr("': A name has lower-case letters"));
  EXPECT_THAT(change("peerAdd", "attic " + door + "/"), EndsWith(" peer attic added by phone\n-"));
  EXPECT_EQ(value("peers.attic"), door);
  EXPECT_THAT(change("peers.attic", "forget"), EndsWith(" peer attic forgotten by phone\n-"));
  EXPECT_EQ(value("peers"), "None");
}

TEST_F(OptionsTest, HideShownValuesAgain) {
  for (const char* value : {"first value", "second value"}) SecretsFile::show(PlimCore::ShownValue::of(value));
  const PlimCore::ShownValue first = PlimCore::ShownValue::of("first value");
  EXPECT_EQ(value("secrets.shown"), "2");
  EXPECT_THAT(change("secrets.shown." + first.digest, "remove"), HasSubstr("hidden again, by phone"));
  EXPECT_THAT(SecretsFile::rules().shown.value(), ElementsAre(PlimCore::ShownValue::of("second value")));
}

TEST_F(OptionsTest, OpenAndLockTheVault) {
  EXPECT_EQ(value("vaultLock"), "Locked");
  EXPECT_EQ(row("vaultLock").action->owner, true);
  EXPECT_THAT(change("vaultLockIdle", "off"), HasSubstr("The vault is locked. Open it"));
  EXPECT_THAT(change("vaultLock", "open"),
              testing::AllOf(HasSubstr(" option vaultLock = open by phone\n"), HasSubstr(" vault: open by phone\n")));
  EXPECT_TRUE(host.vault.gate->isOpen());
  EXPECT_EQ(value("vaultLock"), "Open");
  EXPECT_THAT(change("vaultLockIdle", "300"), HasSubstr(" vault: lock after 300 s unused by phone\n"));
  EXPECT_TRUE(host.vault.gate->isOpen()) << "only the time is another";
  EXPECT_EQ(row("vaultLockIdle").valueTitle(), "5 min");
  EXPECT_THAT(change("vaultLockIdle", "off"), HasSubstr(" vault: lock off by phone\n"));
  EXPECT_EQ(value("vaultLock"), "Off");
  EXPECT_EQ(value("vaultLockIdle"), "off");
  VaultFile::write("lock", "900");  // as another program does that forgets the phone
  host.vault.lockAsChosen(host.policy);
  EXPECT_EQ(value("vaultLock"), "Locked");
  change("vaultLock", "open");
  change("vaultLockIdle", "off");
  change("vaultLockIdle", "900");
  EXPECT_EQ(value("vaultLock"), "Locked");
  EXPECT_EQ(VaultFile::lock(host.policy), (VaultFile::Lock{true, 900}));
}

TEST_F(OptionsTest, TellTheUsesOfTheVault) {
  EXPECT_EQ(row("vaultUses").title, "None yet");
  const PlimCore::SecretRef code{PlimCore::SecretRef::Kind::oneTime, "mail"};
  host.vault.uses->record(code, PlimCore::SecretUse::agent({}, PlimCore::AgentDoor::local, "Claude", false),
                          PlimCore::VaultUse::Outcome::locked);
  EXPECT_EQ(row("vaultUses.0").title, "mail 2FA code");
  EXPECT_THAT(value("vaultUses.0"), EndsWith(" · Agent on this computer (Claude) · Locked, so stopped"));
}

TEST_F(OptionsTest, TellWhyNoDeviceIsKnown) {
  EXPECT_EQ(value("devices"), "0");
  Base::writeFile(PlimCore::PlimFolder::path() / "devices.json", "");
  EXPECT_THAT(value("devices"), StartsWith("The list of connected devices could not be read: "));
}

TEST_F(OptionsTest, CountFilesThatCame) {
  EXPECT_EQ(value("files.inbox"), "0");
  const Base::Path inbox = Base::homeFolder() / "plim/inbox";
  Base::makeFolders(inbox);
  Base::writeFile(inbox / "a", "");
  EXPECT_EQ(value("files.inbox"), "1");
  std::filesystem::remove_all(inbox);
}

TEST_F(OptionsTest, WaitForTheNextStart) {
  EXPECT_EQ(value("restart"), "Nothing changed");
  EXPECT_EQ(change("flag.mcpPort", " 4500 ").back(), '-');
  EXPECT_EQ(row("flag.mcpPort").next, "4500");
  EXPECT_EQ(value("flag.mcpPort"), "4434");
  EXPECT_EQ(value("restart"), "1 waiting");
  EXPECT_THAT(change("flag.mcpPort", "many"),
              EndsWith("'MCP door (this computer)': A port is a number from 0 (off) to 65535"));

  launch.settings[PlimCore::LaunchSetting::mcpPort] = {"+4600", true};
  EXPECT_EQ(value("flag.mcpPort"), "127.0.0.1:4600");
  EXPECT_EQ(value("restart"), "Nothing changed");
  EXPECT_THAT(change("flag.mcpPort", "1"), EndsWith("changes when plim-host starts again: Command line --mcp-port"));
  launch.settings[PlimCore::LaunchSetting::agentApps] = {"a,b", true};
  EXPECT_EQ(value("flag.agentApps"), "a, b");
}

/// What needs a service of the person's own cannot be switched on without it, and can still be switched off.
TEST_F(OptionsTest, ShowWhatHasNoService) {
  launch.switches[PlimCore::LaunchSwitch::rendezvous] = {true, false};
  for (const char* id : {"flag.rendezvous", "flag.mcpRelay"}) {
    EXPECT_EQ(row(id).valueTitle(), "Needs your own service");
    EXPECT_EQ(row(id).action, std::nullopt);
    EXPECT_THAT(change(id, "on"), HasSubstr("services.json"));
    EXPECT_EQ(row(id).next, std::nullopt);
    LaunchFile::save(
        id == std::string("flag.mcpRelay") ? PlimCore::LaunchSwitch::mcpRelay : PlimCore::LaunchSwitch::rendezvous,
        true);
    EXPECT_EQ(change(id, "off").back(), '-');
    EXPECT_EQ(row(id).action, std::nullopt);
  }
  for (const PlimProtocol::OptionPage& page : *hostOptions(host, Lang::en).pages) {
    if (page.key == "connection") EXPECT_EQ(page.summary, "Same network only");
  }
  EXPECT_EQ(row("remoteDoor.address").how, "services.json names no service in place of plim.example");
}

TEST_F(OptionsTest, TellHowAnAgentOfThisComputerIsConnected) {
  EXPECT_EQ(value("localDoor.address"), "Off");
  launch.mcpPort = 4434;
  EXPECT_EQ(value("localDoor.address"), "http://127.0.0.1:4434/mcp");
  EXPECT_THAT(row("localDoor.address").how.value(), HasSubstr("/plim/mcp-token"));
  host.closedDoors[4434] = PlimWords::phrase("%@", "taken");
  EXPECT_EQ(row("localDoor.address").how, "taken");
  EXPECT_EQ(row("localDoor.address").waits, true);
}

TEST_F(OptionsTest, OpenTheWayInWithOneSwitch) {
  session.policy.serviceURL = "https://plim.test";
  EXPECT_EQ(row("flag.pathLayer").how.value(), "From the next start (launch.json, or --path-layer)");
  launch.switches[PlimCore::LaunchSwitch::rendezvous] = {true, false};
  EXPECT_TRUE(launch.on(PlimCore::LaunchSwitch::pathLayer));
  EXPECT_EQ(row("flag.pathLayer").valueTitle(), "On");
  EXPECT_EQ(row("flag.pathLayer").how, "On because “Phone from outside” needs it");
  EXPECT_EQ(row("flag.pathLayer").next, std::nullopt) << "nothing waits for a restart";
}

/// Phones dial the port of their invitation.
TEST_F(OptionsTest, KeepAPhoneFromShuttingItselfOut) {
  launch.port = 4433;
  const std::string why = "each has to scan a new code at it";
  EXPECT_THAT(row("flag.port").how.value(), HasSubstr(why));
  EXPECT_THAT(change("flag.port", "4500"), EndsWith(why));
  EXPECT_EQ(row("flag.port").next, std::nullopt);
  changeOption(host, {"flag.port", "4500"}, "here", {});
  EXPECT_EQ(row("flag.port").next, "4500") << "who sits at the computer may";
  EXPECT_EQ(change("flag.port", "4433").back(), '-') << "and a phone may take it back";

  session.policy.serviceURL = "https://plim.test";
  LaunchFile::save(PlimCore::LaunchSwitch::rendezvous, true);
  EXPECT_EQ(change("flag.port", "4500").back(), '-') << "the service tells phones";
}

TEST_F(OptionsTest, NameTheAppsThatAgentsUse) {
  const std::string id = "flag.agentApps";
  EXPECT_EQ(change(id, "Mousepad, plim.browser").back(), '-');
  EXPECT_EQ(row(id).next, "org.xfce.mousepad,plim.browser");
  LaunchFile::save(PlimCore::LaunchSetting::agentApps, "org.gone.App");
  EXPECT_EQ(change(id, "org.gone.App,mousepad").back(), '-') << "what the list has stays";
  EXPECT_EQ(row(id).next, "org.gone.App,org.xfce.mousepad");
  EXPECT_THAT(change(id, "Mousepat"), HasSubstr("There is no app 'Mousepat'. There are: "));
  EXPECT_THAT(change(id, "org.xfce.mouse"), HasSubstr("org.xfce.mousepad (Mousepad)"));
  EXPECT_EQ(row(id).next, "org.gone.App,org.xfce.mousepad");
}

TEST_F(OptionsTest, SayNothingOfAButtonThatIsGone) {
  host.vault.gate->set(true, 900);
  host.vault.gate->open();
  EXPECT_EQ(value("vaultLock"), "Open");
  EXPECT_EQ(change("vaultLock", "open").back(), '-') << "another device was first";
}

TEST_F(OptionsTest, ShowWhereAgentsElsewhereComeIn) {
  session.policy.serviceURL = session.policy.acmeDirectory = "https://plim.test";
  session.policy.mcpRelayHost = session.policy.serviceDomain = "plim.test";
  EXPECT_EQ(change("flag.mcpRelay", "on").back(), '-');
  EXPECT_EQ(value("flag.mcpRelay"), "off");
  EXPECT_EQ(row("flag.mcpRelay").next, "on");
  EXPECT_EQ(value("remoteDoor.address"), "Off") << "until the next start";

  launch.switches[PlimCore::LaunchSwitch::mcpRelay] = {true, true};
  launch.mcpRemotePort = 4445;
  EXPECT_EQ(row("flag.mcpRelay").how, "Command line --mcp-relay");
  EXPECT_THAT(row("flag.mcpRemotePort").how.value(), StartsWith("Open on port 4445 for “AI from outside” · "));
  EXPECT_EQ(value("remoteDoor.address"), "Opening");
  RemoteDoorFile::save({.problem = "no answer"});
  EXPECT_EQ(row("remoteDoor.address").how, "Couldn't open the door on plim.test: no answer. Trying again");
  RemoteDoorFile::save({.url = "https://m.plim.test/mcp"});
  EXPECT_EQ(value("remoteDoor.address"), "https://m.plim.test/mcp");
  EXPECT_EQ(row("remoteDoor.address").action->id, "copy");
  host.remoteDoor.line.line(false, "no route", 1, host.policy);
  EXPECT_THAT(row("remoteDoor.address").how.value(), HasSubstr("no route")) << "nobody comes in now";
}

TEST_F(OptionsTest, AskPhonesToFillPasswordsToo) {
  const HostOptionEntry entry = fillOptions().back();
  const PlimProtocol::ChangeOption pick{entry.id, "phone"};
  EXPECT_THROW(entry.pick(host, pick, "me", {}), OptionRefused) << "there is no phone";
  host.notify = [](Host&, const auto&, const auto&) { return 2; };
  try {
    entry.pick(host, pick, "me", {});
    ADD_FAILURE() << "nothing was said";
  } catch (const OptionDone& done) {
    EXPECT_EQ(say(done.note, Lang::en), "Sent a notification to 2 iPhones");
  }
}

}  // namespace
