#include <gmock/gmock.h>

#include "Base/Text/Text.h"
#include "Fakes/FakeHost.h"
#include "Fakes/FakeVaultScreen.h"
#include "Fakes/MemoryMoveNotes.h"
#include "Fakes/MemoryVaultDevice.h"
#include "Fakes/SealedKeychain.h"
#include "Fakes/SilentLink.h"
#include "Fakes/VaultService.h"
#include "PlimCore/Devices/DeviceRoster.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimCore/Vault/SwitchStore.h"
#include "PlimCore/Vault/VaultValue.h"
#include "PlimFill/Passkeys/PasskeyHome.h"
#include "PlimHost/Devices/PairingStore.h"
#include "PlimHost/Secrets/FileFilter.h"
#include "PlimHost/Shell/ShellFile.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimVault/Book/CryptoSealer.h"
#include "PlimVault/Service/HTTPVaultServer.h"
#include "PlimVault/Shared/E2EStore.h"
#include "System/Keychain/Keychain.h"
#include "plim-host/Devices/DeviceMessages.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/NotesRead.h"
#include "plim-host/Loop/VaultCheck.h"
#include "plim-host/Options/Options.h"
#include "plim-host/Options/VaultReads.h"

using namespace plim_host;
using PlimCore::VaultItem;
using PlimProtocol::HostOption;
using PlimVault::E2EStore;
using PlimWords::Lang;
using testing::HasSubstr;

namespace {

struct VaultOptionsTest : FakeHost {
  VaultOptionsTest() { host.clients.at(2).language = Lang::en; }
  ~VaultOptionsTest() override {
    host.work.end();
    std::filesystem::remove_all(PlimCore::PlimFolder::path());
    std::filesystem::remove_all(System::Keychain::standardFile().parent_path());
  }

  /// Until the vault was read after what was asked for.
  void settle() {
    for (bool isRead = false; !isRead;) {
      const Event event = *events.take();
      event.handle(host);
      isRead = event.name == std::string_view("vaultRead") && host.vaultShown.reading == 0;
    }
    showOptions(host);
  }
  HostOption row(const std::string& id) {
    const PlimProtocol::HostOptions options = hostOptions(host, Lang::en);
    const HostOption* row = options.row(id);
    return row ? *row : HostOption{.id = "none"};
  }
  /// What the person who asked reads of it.
  std::string change(const std::string& id, const std::string& value) {
    sent.clear();
    const std::optional<std::string> note = changeOption(host, {id, value}, "phone", 2);
    if (note) return *note;
    settle();
    return Base::joined(sent, "\n");
  }
  VaultItem item(const std::string& name) {
    for (const PlimCore::KeptSecret& kept : host.vault.store->items()) {
      if (kept.name() == name) return kept.item;
    }
    return {};
  }

  VaultService service;
  const std::shared_ptr<MemoryVaultDevice> own = std::make_shared<MemoryVaultDevice>();
  std::shared_ptr<E2EStore> device(const std::string& name,
                                   std::shared_ptr<MemoryVaultDevice> keeps = std::make_shared<MemoryVaultDevice>()) {
    return std::make_shared<E2EStore>(
        E2EStore::Services{std::make_shared<PlimVault::HTTPVaultServer>(session.policy, service), std::move(keeps),
                           std::make_shared<PlimVault::CryptoSealer>(System::P256Key::make(), System::P256Key::make()),
                           name, session.policy, Base::systemWallClock(), [](const auto&) {}});
  }
  /// The host uses a vault that devices share, and can go on with one of its own.
  PlimCore::SwitchStore& useShared() {
    host.vault.shared = device("this one", own);
    host.vault.reading = {};  // it reads the store
    first = host.vault.store;
    const auto kept = std::make_shared<PlimCore::SwitchStore>(
        std::vector<PlimCore::SwitchStore::Place>{
            {"mac", PlimWords::phraseOf("here"), std::make_shared<PlimCore::MemoryStore>()},
            {"plim", PlimWords::phraseOf("shared"), host.vault.shared}},
        "plim",
        PlimCore::SwitchStore::Services{std::make_shared<MemoryMoveNotes>(),
                                        [](const auto& later, const auto&) { return later; }});
    const_cast<std::shared_ptr<PlimCore::SwitchStore>&>(host.vault.store) = kept;
    return *kept;
  }
  std::shared_ptr<PlimCore::SwitchStore> first;  ///< others hold on to it
};

/// As after somebody deleted the desktop's keyring.
TEST_F(VaultOptionsTest, TellAPhoneHowTheVaultOpensWithoutItsKeyring) {
  const Base::Path file = System::Keychain::standardFile();
  System::Keychain(file).make();
  sealKeychain(file, "password");
  EXPECT_ANY_THROW(System::Keychain(file).items());
  EXPECT_EQ(row("vaultLock").value, "Agents see nothing until you type your login password");
  EXPECT_THAT(change("vaultLock", "open"), HasSubstr("plim-host vault open"));
}

TEST_F(VaultOptionsTest, ForgetADeviceWithWhatItLetIn) {
  PairingStore::change([](auto& all) { all = {{"abc", "Old phone", {1.5e9}, {}}}; });
  host.devices.reload(PairingStore::devices());
  EXPECT_EQ(row("devices.abc.letIn").id, "none");
  host.clients.at(2).key = "abc";
  changeOption(host, {"shell.remote", "all"}, "phone", 2);
  EXPECT_EQ(row("devices.abc.letIn").value, "shell commands of remote agents");
  EXPECT_EQ(row("devices.abc").action->confirm, "Forget Old phone? What it let in stays");
  change("devices.abc", "forget");
  EXPECT_TRUE(PairingStore::devices().empty());
  host.devices.reload({});
  EXPECT_EQ(row("devices.abc.letIn").title, "What Old phone let in before it was forgotten");
  change("devices.abc.letIn", "takeBack");
  EXPECT_EQ(ShellFile::load().remote, PlimCore::ShellMode::off);
  EXPECT_TRUE(PairingStore::forgotten().empty());
}

TEST_F(VaultOptionsTest, ListWhatIsKept) {
  EXPECT_EQ(row("vault").value, "Reading");
  keepValue(host, {.name = "deploy", .value = "s3cret-of-mine"}, "phone", 2);
  settle();
  EXPECT_EQ(row("vault").value, "1");
  EXPECT_EQ(row("vault.deploy").how, "{{vault:deploy}}");

  sent.clear();
  keepValue(host, {.name = "deploy", .value = "another"}, "phone", 2);
  settle();
  EXPECT_THAT(Base::joined(sent, "\n"), HasSubstr("deploy")) << "the name is taken, and the asker learns it";
  EXPECT_THAT(host.vault.store->value("deploy").value(), HasSubstr("s3cret-of-mine"));

  VaultSnapshot snapshot = *host.vaultShown.snapshot;
  std::get<std::vector<PlimCore::KeptSecret>>(snapshot.names.value).at(0).kept =
      Base::Date{1'772'884'800};  // noon, UTC
  host.vaultShown.snapshot = std::make_shared<VaultSnapshot>(snapshot);
  EXPECT_EQ(row("vault.deploy").value, "Kept Mar 7");
  EXPECT_EQ(hostOptions(host, Lang::ko).row("vault.deploy")->value, "3월 7일 보관");

  change("vault.deploy", "remove");
  EXPECT_EQ(row("vault").value, "Empty");
  EXPECT_EQ(host.vault.store->value("deploy"), std::nullopt);
}

TEST_F(VaultOptionsTest, ReadAgainWhatOthersChanged) {
  readVault(host);
  settle();
  host.vaultCheck.due = false;
  host.vault.store->keep("s3cret-of-mine", PlimCore::KeptSecret::value("deploy").item);  // nobody told the host
  sent.clear();
  clientSaid(host, 2, PlimProtocol::MessageKind::fetchOptions, "");
  EXPECT_THAT(sent, testing::ElementsAre(testing::Not(HasSubstr("deploy")))) << "it does not wait for the vault";
  settle();
  EXPECT_THAT(sent.back(), HasSubstr("deploy"));
  EXPECT_TRUE(host.vaultCheck.due) << "its password may be a bad one";
}

TEST_F(VaultOptionsTest, PutPasskeysToTheLoginsThatCameLater) {
  host.vault.reading = {};  // a shared vault has no file to follow
  PlimFill::PasskeyHome::keep(*host.vault.store, {"example.com", "me@example.com", {"id"}, {"handle"}}, "key");
  VaultItem login = PlimCore::KeptSecret::value("mail").item;
  login.kind = PlimCore::VaultKind::login("me");
  login.places = {
      PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of("example.com"), PlimCore::VaultSite::Match::site)};
  host.vault.store->keep("s3cret-of-mine", login);
  readVault(host);
  settle();
  host.work.end();
  EXPECT_EQ(host.vault.store->items().size(), 1u);
  EXPECT_EQ(item("mail").passkeys.size(), 1u);
}

TEST_F(VaultOptionsTest, ForgetWhatWentWrongOnceSomethingWorked) {
  host.vault.store->keep("s3cret-of-mine", PlimCore::KeptSecret::value("deploy").item);
  shelve(host, {"deploy", "gone"}, "work", "here", {});
  settle();
  EXPECT_THAT(host.shownOptions.note.value_or(""), HasSubstr("gone"));
  shelve(host, {"deploy"}, "work", "here", {});
  settle();
  EXPECT_EQ(host.shownOptions.note, std::nullopt);
}

TEST_F(VaultOptionsTest, PutAnEarlierPasswordBack) {
  VaultItem bank = PlimCore::KeptSecret::value("bank").item;
  host.vault.store->keep("plain", PlimCore::KeptSecret::value("token").item);
  host.vault.store->keep(PlimCore::VaultValue{"refused twice", {}, {"refused", "hunter2!", "old"}, 5}.stored(), bank);
  readVault(host);
  settle();
  FileFilter filter(session.policy, host.vault.parts());
  host.filter = &filter;
  const auto now = [&] { return PlimCore::VaultValue::of(*host.vault.store->value("bank")); };
  EXPECT_EQ(row("vaultEarlier.token").id, "none");
  const HostOption before = row("vaultEarlier.bank");
  EXPECT_THAT(before.choices.at(1).title, HasSubstr("2 back · 8 characters"));
  host.vault.gate->close();
  for (const char* each : {HostOption::shows, "back"})
    EXPECT_THAT(change(before.id, each), HasSubstr("locked")) << each;
  EXPECT_EQ(now().main, "refused twice");
  host.vault.gate->open();
  EXPECT_THAT(change(before.id, HostOption::shows), HasSubstr("bank: now r…e (13 characters), 1 back r… (7"));
  EXPECT_EQ(change(before.id, before.choices.at(1).id).find("hunter"), std::string::npos);
  EXPECT_EQ(now().main, "hunter2!");
  EXPECT_EQ(now().previous, (std::vector<std::string>{"refused twice", "refused", "old"}));
  EXPECT_NE(change(before.id, before.choices.at(0).id), "") << "the list is an old one by now";
  EXPECT_EQ(now().main, "hunter2!");
  change(before.id, "back");
  change(before.id, "back");
  EXPECT_EQ(now().main, "refused");
}

TEST_F(VaultOptionsTest, ChangeOneThingOfAnItem) {
  host.vault.store->keep("s3cret-of-mine", PlimCore::KeptSecret::value("deploy").item);
  readVault(host);
  settle();
  // Both are picked on rows that were read before either change.
  changeOption(host, {"vaultHold.deploy", "on"}, "phone", 2);
  changeOption(host, {"vaultScope.deploy", "none"}, "phone", 2);
  settle();
  EXPECT_EQ(item("deploy").agents, PlimCore::VaultAgents::none);
  EXPECT_TRUE(item("deploy").hold);
  EXPECT_EQ(row("vaultScope.deploy").value, "none");
  EXPECT_EQ(row("vaultHold.deploy").id, "none") << "no agent gets it";
}

TEST_F(VaultOptionsTest, WorkTheSharedVault) {
  const std::shared_ptr<E2EStore> other = device("other");
  host.vault.shared = device("this one", own);
  readVault(host);
  settle();
  for (const char* each : {"vaultCode", "vaultCodeWords", "vaultJoin"}) {
    EXPECT_EQ(row(each).id, "none") << "no service is set up that could have a vault";
  }
  session.policy.serviceURL = "https://localhost";
  for (const char* each : {"vaultCode", "vaultCodeWords", "vaultJoin"}) EXPECT_EQ(row(each).id, each);
  host.vault.shared->keep("1", PlimCore::KeptSecret::value("one").item);
  readVault(host);
  settle();
  EXPECT_TRUE(row("vaultCode").waits) << "nobody wrote the code down";
  EXPECT_EQ(row("vaultCodeWords").id, "none");

  EXPECT_THAT(change("vaultJoinWords", "no such words"), HasSubstr("\"note\""));
  const PlimVault::JoinCode code = other->askToJoin();
  change("vaultJoinWords", Base::joined(code.words(), " "));
  EXPECT_EQ(other->joined(code), "this one");
  EXPECT_EQ(other->value("one"), "1");

  std::string seat;
  for (const HostOption& each : hostOptions(host, Lang::en).options) {
    if (each.title == "other") seat = each.id;
  }
  change(seat, "remove");
  EXPECT_EQ(host.vault.shared->seats().size(), 2u) << "this device and the code";

  EXPECT_THAT(change("vaultLeave", "leave"), HasSubstr("Write down the recovery code"));
  host.vault.shared->codeWritten();
  const std::shared_ptr<E2EStore> third = device("third");
  change("vaultJoinWords", Base::joined(third->askToJoin().words(), " "));
  change("vaultLeave", "leave");
  EXPECT_FALSE(host.vault.shared->here().inVault);

  // Whoever made a vault of this machine's own by mistake can still get into that of the others.
  host.vault.shared->keep("2", PlimCore::KeptSecret::value("two").item);
  host.vault.shared->codeWritten();
  readVault(host);
  settle();
  change("vaultLeave", "leave");
  EXPECT_FALSE(host.vault.shared->here().inVault);
  EXPECT_EQ(row("vaultLeave").id, "none");
  EXPECT_EQ(row("vaultCodeWords").input, HostOption::Input::text);
}

TEST_F(VaultOptionsTest, GoOnWithTheVaultOfThisComputerAfterLeaving) {
  session.policy.serviceURL = "https://localhost";
  PlimCore::SwitchStore& store = useShared();
  store.places()[0].store->keep("own", PlimCore::KeptSecret::value("here").item);
  store.keep("1", PlimCore::KeptSecret::value("one").item);
  host.vault.shared->codeWritten();
  const std::shared_ptr<E2EStore> other = device("other");
  const PlimVault::JoinCode code = other->askToJoin();
  host.vault.shared->add(host.vault.shared->joinAsked(code), code);
  other->joined(code);
  readVault(host);
  settle();
  change("vaultLeave", "leave");
  store.keep("2", PlimCore::KeptSecret::value("two").item);
  EXPECT_EQ(store.allValues(), (std::map<std::string, std::string>{{"here", "own"}, {"two", "2"}}));
  EXPECT_FALSE(host.vault.shared->here().inVault);
  EXPECT_EQ(other->value("one"), "1");
}

/// The server lost the vault, or an earlier state of it is back: the person gets on, and nothing is lost by it.
TEST_F(VaultOptionsTest, GoOnWithoutAServerThatForgot) {
  session.policy.serviceURL = "https://localhost";
  PlimCore::SwitchStore& store = useShared();
  store.keep("old", PlimCore::KeptSecret::value("one").item);
  host.vault.shared->codeWritten();
  std::string backup;
  enum { honest, copies, lost } now = copies;
  service.meddling = [&](const WebServer::Request& request, VaultService::Answer& answer) {
    if (!request.path.ends_with("/read")) return;
    if (now == copies) backup = answer.body;
    if (now == lost) answer = {404};
  };
  readVault(host);
  settle();
  now = honest;
  store.keep("new", PlimCore::KeptSecret::value("one").item);

  service.restore(Base::fromJSON<PlimVault::VaultState>(Base::JSON::parse(backup)));
  readVault(host);
  settle();
  EXPECT_TRUE(row("vaultDoubt").waits);
  EXPECT_THAT(row("vaultDoubt").action->detail.value_or(""), HasSubstr("one"));
  EXPECT_THAT(row("vaultDoubt.server").action->detail.value_or(""), HasSubstr("one"));
  EXPECT_EQ(row("vaultElsewhere").action->id, "items");
  change("vaultDoubt", "accept");
  EXPECT_EQ(store.value("one"), "new");
  readVault(host);
  settle();
  EXPECT_EQ(row("vaultDoubt").id, "none");
  EXPECT_EQ(row("vaultElsewhere").id, "none");

  now = lost;
  readVault(host);
  settle();
  EXPECT_EQ(row("vaultUnknown").id, "none");
  EXPECT_THAT(change("vaultLeave", "giveUp"), HasSubstr("Go on with this computer"));
  EXPECT_EQ(row("vaultElsewhere").action->id, "items");
  change("vaultElsewhere", "items");
  EXPECT_EQ(store.current().id, "mac");
  EXPECT_EQ(store.value("one"), "new");
  store.keep("kept", PlimCore::KeptSecret::value("two").item);
  change("vaultLeave", "giveUp");
  EXPECT_EQ(row("vaultCodeWords").input, HostOption::Input::text) << "another vault can be taken over";
  now = honest;
  change("vaultTakeUp", "takeUp");
  EXPECT_EQ(host.vault.shared->allValues().size(), 1u);
}

/// A member was taken out since the backup, and no item changed.
TEST_F(VaultOptionsTest, SayThatOnlyTheListOfDevicesWentBack) {
  session.policy.serviceURL = "https://localhost";
  useShared().keep("1", PlimCore::KeptSecret::value("one").item);
  const auto join = [&](const std::shared_ptr<E2EStore>& other) {
    const PlimVault::JoinCode code = other->askToJoin();
    host.vault.shared->add(host.vault.shared->joinAsked(code), code);
    other->joined(code);
  };
  join(device("second"));
  const PlimVault::VaultState backup = service.states(own->held->vault).back();
  const std::shared_ptr<E2EStore> third = device("third");
  join(third);
  host.vault.shared->remove(third->sealer().me());
  service.restore(backup);
  readVault(host);
  settle();
  EXPECT_THAT(row("vaultDoubt").action->detail.value_or(""), HasSubstr("only the list of devices"));
}

/// The computer was started without a network, and has nothing of the shared vault on its disk.
TEST_F(VaultOptionsTest, SayThatNothingOfTheSharedVaultIsHidden) {
  session.policy.serviceURL = "https://localhost";
  useShared().keep("1", PlimCore::KeptSecret::value("one").item);
  own->state.reset();
  service.meddling = [](const auto&, VaultService::Answer& answer) { answer = {503}; };
  readVault(host);
  settle();
  EXPECT_TRUE(row("vaultUnknown").waits);
  host.vault.digests->set("one", {"x7#Qm-tulip-91"});
  EXPECT_EQ(row("vaultUnknown").id, "none");
  host.vault.digests->remove("one");
  service.meddling = nullptr;
  readVault(host);
  settle();
  EXPECT_EQ(row("vaultUnknown").id, "none");
}

/// Another device removed it while the phone still showed it.
TEST_F(VaultOptionsTest, AnItemThatIsGoneIsNoNewerOption) {
  readVault(host);
  settle();
  EXPECT_EQ(change("vault.gone", "remove"), "It isn't here now. Choose again in the new list");
}

TEST_F(VaultOptionsTest, ShowValuesAndNotesOnThisScreen) {
  FileFilter filter(session.policy, host.vault.parts());
  host.filter = &filter;
  FakeVaultScreen screen;
  std::optional<std::string> refusal = "no owner";
  host.ownScreen = {[&]() -> VaultWindows& { return screen; }, [&](const std::string&) { return refusal; }};
  keepValue(host, {.name = "site", .value = "s3cret-of-mine", .login = PlimProtocol::KeepLogin{.account = "me"}}, "",
            {});
  keepValue(host, {.name = "door", .value = "4711", .note = true}, "", {});
  settle();

  const std::string here = "plim's panel";
  EXPECT_NE(changeOption(host, {"vault.site", "reveal"}, here, 2), std::nullopt) << "whatever a device calls itself";
  EXPECT_EQ(changeOption(host, {"vault.site", "reveal"}, here, {}), std::nullopt);
  settle();
  EXPECT_THAT(host.shownOptions.note.value_or(""), HasSubstr("no owner"));
  refusal.reset();
  host.vault.gate->set(true, 60);
  changeOption(host, {"vault.site", "reveal"}, here, {});
  settle();
  const RevealedItem shown = screen.revealed.takeNow().value();
  ASSERT_EQ(shown.parts.size(), 2u);
  EXPECT_EQ(shown.parts[0].value, "me");
  EXPECT_EQ(shown.parts[1].value, "s3cret-of-mine");

  changeOption(host, {"vault.door", "open"}, here, {});
  settle();
  const auto form = screen.forms.takeNow().value();
  KeepTyped typed = form->first;
  EXPECT_EQ(typed.note, "4711");
  Base::Mailbox<Outcome> outcomes;
  const Reply reply = [&](const Outcome& outcome) { outcomes.put(outcome); };
  form->keeping(typed).run(reply);
  EXPECT_EQ(outcomes.take(), Outcome()) << "nothing changed";
  typed.note = std::string(size_t(session.policy.vaultStoredMax) * 2, 'x');
  form->keeping(typed).run(reply);
  settle();
  EXPECT_FALSE(outcomes.take()->isDone) << "and the form keeps what was typed";
  typed.note = "4712";
  form->keeping(typed).run(reply);
  settle();
  EXPECT_EQ(outcomes.take(), Outcome());
  EXPECT_EQ(host.vault.store->value("door"), "4712");
  EXPECT_TRUE(item("door").kind.isNote());
}

/// The pause after a long page is for what others do.
TEST_F(VaultOptionsTest, ADeviceSeesAtOnceWhatBecameOfItsOwnStep) {
  keepValue(host, {.name = "site", .value = "1"}, "", {});
  settle();
  for (auto& [link, client] : host.clients) client.optionsRest = Base::monotonicClock().now() + 1000;
  sent.clear();
  keepValue(host, {.name = "site", .value = "2", .replace = true}, "", 2);
  settle();
  ASSERT_EQ(sent.size(), 1u) << "though no row differs";
  EXPECT_THAT(sent[0], testing::StartsWith("2 41 "));
  sent.clear();
  changeOption(host, {"vaultScope.site", "none"}, "phone 2", 2);
  settle();
  ASSERT_EQ(sent.size(), 1u);
  EXPECT_THAT(sent[0], testing::StartsWith("2 41 "));
}

/// As when its line breaks and it is back at once, or only later.
TEST_F(VaultOptionsTest, ADeviceHearsOnItsNextLinkWhatTheLastOneDidNotBring) {
  keepValue(host, {.name = "site", .value = "1"}, "", {});
  settle();
  host.clients.at(1).key = host.clients.at(2).key = "abc";
  const auto refused = [&] {
    keepValue(host, {.name = "site", .value = "2"}, "phone", 1);
    settle();
    return Base::joined(sent, "\n");
  };
  const auto comesBack = [&] {
    sent.clear();
    clientSaid(host, 2, PlimProtocol::MessageKind::hello, "{}");
    return Base::joined(sent, "\n");
  };
  host.clients.at(2).key.reset();
  host.clients.at(1).link = std::make_shared<SilentLink>();
  EXPECT_THAT(refused(), HasSubstr("\"note\":"));
  EXPECT_THAT(comesBack(), testing::Not(HasSubstr("\"note\":"))) << "another phone";
  host.clients.at(2).key = "abc";
  EXPECT_THAT(comesBack(), HasSubstr("\"note\":"));
  EXPECT_THAT(comesBack(), testing::Not(HasSubstr("\"note\":"))) << "once";

  sent.clear();
  EXPECT_THAT(refused(), testing::StartsWith("2 41 ")) << "it is there by now";
  Client away = host.clients.at(2);
  keepValue(host, {.name = "site", .value = "2"}, "phone", 1);
  host.clients.clear();
  settle();
  host.clients.emplace(2, away);
  EXPECT_THAT(comesBack(), HasSubstr("\"note\":"));
}

/// A window, a phone and another program have the same note open.
TEST_F(VaultOptionsTest, AChangedNoteReplacesOnlyWhatWasRead) {
  FakeVaultScreen screen;
  host.ownScreen = {[&]() -> VaultWindows& { return screen; },
                    [](const std::string&) { return std::optional<std::string>(); }};
  FileFilter filter(session.policy, host.vault.parts());
  host.filter = &filter;
  const auto keep = [&](const std::string& text, const OptionAsker& asker) {
    keepValue(host, {.name = "door", .value = text, .edit = true, .note = true}, "", asker);
    settle();
  };
  const auto text = [&](const std::string& name) { return host.vault.store->value(name).value_or("none"); };
  keepValue(host, {.name = "door", .value = "4711", .note = true}, "", {});
  settle();
  PlimCore::shelve(*host.vault.store, {"door"}, "home");
  changeOption(host, {"vault.door", "open"}, "plim's panel", {});
  settle();
  const auto form = screen.forms.takeNow().value();
  notesRead(host, 2)->add("door", "4711");

  keep("4712", 2);
  EXPECT_EQ(text("door"), "4712");
  keep("4713", 2);
  EXPECT_EQ(text("door"), "4713") << "it wrote the one before";

  KeepTyped typed = form->first;
  Base::Mailbox<Outcome> outcomes;
  for (const char* each : {"0815", "0816"}) {
    typed.note = each;
    form->keeping(typed).run([&](const Outcome& outcome) { outcomes.put(outcome); });
    settle();
    const Outcome outcome = *outcomes.take();
    EXPECT_TRUE(outcome.isDone);
    EXPECT_THAT(outcome.said, HasSubstr("'door-2'"));
    EXPECT_EQ(text("door") + " " + text("door-2"), std::string("4713 ") + each);
  }
  EXPECT_TRUE(item("door-2").kind.isNote());
  EXPECT_THAT(item("door-2").collections, testing::ElementsAre("home"));

  keep("0815", 2);
  sent.clear();
  keep("0817", 1);  // a device that read nothing since the host began
  EXPECT_THAT(sent, testing::Contains(HasSubstr("plim이 다시 시작해서")));
  EXPECT_EQ(text("door") + " " + text("door-2") + " " + text("door-3"), "0815 0816 0817");

  // What it read of another note does not make that one's name free.
  notesRead(host, 2)->add("door-2", "0816");
  host.vault.store->keep("elsewhere", item("door"));
  keep("0818", 2);
  EXPECT_EQ(text("door") + " " + text("door-2") + " " + text("door-4"), "elsewhere 0816 0818");

  // It opens the note anew, which changes again meanwhile: what it wrote beside the text before is no draft of this
  // one.
  notesRead(host, 2)->add("door", "elsewhere");
  host.vault.store->keep("elsewhere again", item("door"));
  for (const char* each : {"0819", "0820"}) {
    keep(each, 2);
    EXPECT_EQ(text("door") + " " + text("door-4") + " " + text("door-5"), std::string("elsewhere again 0818 ") + each);
  }
}

/// Its form stood open on two computers.
TEST_F(VaultOptionsTest, AChangedLoginKeepsWhatOthersChangedInIt) {
  using PlimProtocol::KeepPlace;
  const auto site = [](const char* address) { return KeepPlace{KeepPlace::Site{address, false}}; };
  const PlimProtocol::KeepLogin shown{"ann", {site("shop.test"), site("old.test")}, {}};
  keepValue(host, {.name = "shop", .value = "1", .login = shown}, "", {});
  settle();
  PlimCore::VaultItem elsewhere = item("shop");
  elsewhere.kind = PlimCore::VaultKind::login("ann.new");
  elsewhere.places = {elsewhere.places[0], PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of("https://pay.test"),
                                                                      PlimCore::VaultSite::Match::site)};
  host.vault.store->describe(elsewhere);

  PlimProtocol::KeepLogin typed = shown;
  typed.places.push_back(site("more.test"));
  keepValue(host, {.name = "shop", .value = "2", .login = typed, .edit = true}, "", {});
  settle();
  EXPECT_EQ(PlimCore::VaultValue::of(*host.vault.store->value("shop")).main, "2");
  EXPECT_EQ(item("shop").kind, PlimCore::VaultKind::login("ann.new"));
  std::vector<std::string> hosts;
  for (const PlimCore::VaultPlace& each : item("shop").places) hosts.push_back(each.site()->origin.host);
  EXPECT_THAT(hosts, testing::UnorderedElementsAre("shop.test", "pay.test", "more.test"));
}

TEST_F(VaultOptionsTest, ShowTheSharedVaultsWordsOnThisScreenOnly) {
  session.policy.serviceURL = "https://localhost";
  session.policy.vaultJoinPoll = 0.01;
  host.vault.shared = device("this one", own);
  host.vault.shared->keep("1", PlimCore::KeptSecret::value("one").item);
  readVault(host);
  settle();
  EXPECT_EQ(row("vaultCode").action, std::nullopt) << "a host without windows";
  FakeVaultScreen screen;
  std::optional<std::string> refusal = "no owner";
  host.ownScreen = {[&]() -> VaultWindows& { return screen; }, [&](const std::string&) { return refusal; }};

  changeOption(host, {"vaultCode", "show"}, "phone", 2);
  EXPECT_EQ(screen.answer({}).said, "no owner");
  refusal.reset();
  changeOption(host, {"vaultCode", "show"}, "phone", 2);
  const std::vector<std::string> code = screen.answer(VaultWindows::Answer{true, {}}).words;
  ASSERT_EQ(code.size(), 24u);
  VaultPage check = screen.answer(VaultWindows::Answer{true, {"wrong", "wrong", "wrong"}});
  VaultWindows::Answer right{true, {}};
  for (const std::string& label : check.fields) right.typed.push_back(code.at(std::stoul(label) - 1));
  EXPECT_THAT(screen.answer(right).problem, HasSubstr("번째 단어가 달라요"));
  EXPECT_THAT(screen.answer({}).said, HasSubstr("잊었어요"));
  EXPECT_FALSE(host.vault.shared->here().codeWaits);

  const std::shared_ptr<E2EStore> other = device("other");
  const std::string words = Base::joined(other->askToJoin().words(), " ");
  readVault(host);
  settle();
  changeOption(host, {"vaultJoin", "add"}, "phone", 2);
  screen.answer(VaultWindows::Answer{true, {"these are no words"}});
  EXPECT_NE(screen.answer(VaultWindows::Answer{true, {words}}).problem, "");
  EXPECT_THAT(screen.answer(VaultWindows::Answer{true, {}}).heading, HasSubstr("other"));
  EXPECT_THAT(screen.answer({}).said, HasSubstr("더했어요"));
  EXPECT_EQ(host.vault.shared->seats().size(), 3u);

  // The other way round: this machine waits for a member of another vault.
  host.vault.shared = device("newcomer");
  readVault(host);
  settle();
  changeOption(host, {"vaultJoin", "ask"}, "phone", 2);
  auto [page, told] = screen.pages.take().value();
  other->value("one");
  host.work.end();
  EXPECT_EQ(page.words.size(), 8u);
}

}  // namespace
