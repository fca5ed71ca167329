#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <csignal>
#include <set>

#include "Fakes/FakeHost.h"
#include "Fakes/TestDesktop.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Vault/SwitchStore.h"
#include "PlimHost/Fill/ChromeHelper.h"
#include "PlimHost/Fill/CredentialIDs.h"
#include "PlimHost/Fill/FillAnswers.h"
#include "PlimHost/Fill/FillOwner.h"
#include "PlimHost/Fill/FillWords.h"
#include "PlimHost/Fill/HostPasskeys.h"
#include "PlimHost/Secrets/FileFilter.h"
#include "PlimVault/Keys/CryptoPasskeyKeys.h"
#include "System/Processes/Child.h"
#include "System/Processes/Programs.h"
#include "plim-host/OwnWindows/OwnerProgram.h"

namespace plim_host {
namespace {

using PlimFill::FillAsk;
using PlimFill::FillReply;
using testing::ElementsAre;
using testing::HasSubstr;

/// An owner who looks at the window until it is closed.
struct SlowOwner : OwnerWindows {
  void askPassword(const OwnerQuestion& question, Answer answer) override {
    answered = std::move(answer);
    reasons.put(question.reason);
  }
  void closePassword() override { answered(std::nullopt); }
  void alert(const std::string&, const std::string&) override {}

  Base::Mailbox<std::string> reasons;
  Answer answered;
};

const FillAsk signIn{FillAsk::Web{{"shop", {"id"}, "https://a.com", {"c"}, "me"}}};

struct FillOwnerTest : FakeHost {
  FillOwnerTest() { Base::writeFile(rules / "plim", "auth required pam_unix.so nodelay\n"); }

  const Base::Path rules = Base::homeFolder() / "rules of fill";
  const System::OwnerCheck check{rules};
  SlowOwner windows;
  OwnerTurns turns;
  const MacOwner owner{check, windows, turns};
  const FillOwner fill{{owner, confirmer, session.policy, session.clock}};
};

TEST_F(FillOwnerTest, AsksHereForPasswords) {
  std::optional<std::string> refusal;
  Base::Task asking("ask", [&] { refusal = fill.refusal({FillAsk::Password{"shop"}}, false); });
  EXPECT_EQ(windows.reasons.take(), "plim 금고의 shop(으)로 채워요");
  windows.closePassword();
  asking.join();
  EXPECT_EQ(refusal, "Cancelled; nothing was changed");
}

TEST_F(FillOwnerTest, OneQuestionWaitsForTheOther) {
  SlowOwner panelWindows;
  const MacOwner panel{check, panelWindows, turns};
  const auto ask = [&](const char* name) {
    return Base::Task(name, [&, name] { fill.refusal({FillAsk::Password{name}}, false); });
  };
  Base::Task first = ask("first");
  EXPECT_EQ(windows.reasons.take(), "plim 금고의 first(으)로 채워요");
  Base::Task gone = ask("gone"), unlocking("panel", [&] { panel.confirm("open"); });
  gone = {};  // takes back only its own question
  // A wrong password is no answer: the question stands, and is asked again before any other.
  windows.answered("wrong");
  EXPECT_EQ(windows.reasons.take(), "plim 금고의 first(으)로 채워요");
  EXPECT_FALSE(panelWindows.answered);
  windows.closePassword();
  EXPECT_EQ(panelWindows.reasons.take(), "open");
  panelWindows.closePassword();
}

TEST_F(FillOwnerTest, AsksThePhoneTooWhenNobodyAnswersHere) {
  for (const int64_t button : {0, 1}) {
    std::optional<std::string> refusal;
    Base::Task asking("ask", [&] { refusal = fill.refusal(signIn, true); });
    EXPECT_EQ(windows.reasons.take(),
              "Chrome에서 plim 금고의 shop(으)로 a.com에 로그인해요\n방금까지 에이전트가 화면을 조작했어요. 에이전트가 "
              "시켰을 수 있어요.");
    EXPECT_FALSE(desk.answer(PlimCore::PersonCardID::confirmBase + button, button));
    EXPECT_TRUE(eventually([&] {
      session.clock.advance(1);
      return desk.answer(PlimCore::PersonCardID::confirmBase + button, button);
    }));
    asking.join();
    EXPECT_EQ(refusal, button == FillWords::yes ? std::nullopt : std::optional<std::string>("폰에서 거절했어요"));
  }
}

TEST(FillWords, NameNoSecretsInTheLog) {
  EXPECT_EQ(FillWords::logged(signIn), "Chrome passkey on a.com with shop");
  EXPECT_EQ(FillWords::logged({FillAsk::Text{"no name\n"}}), "text ?");
  EXPECT_FALSE(FillWords::card({FillAsk::Code{"shop"}}, true));
  const auto card = FillWords::card(signIn, false);
  ASSERT_TRUE(card);
  EXPECT_THAT(say(card->text, PlimWords::Lang::en), HasSubstr("Chrome wants to sign in to a.com as me"));
  EXPECT_THAT(card->owner, ElementsAre(FillWords::yes));
}

struct FillAnswersTest : FakeHost {
  FileFilter filter{session.policy, vault.parts()};
  const PlimVault::CryptoPasskeyKeys keys;
  const PlimFill::FillDesk desk{*vault.store, filter, filter, keys};
  std::optional<std::string> refusal;
  std::vector<std::string> lines;
  int kept = 0;
  bool isAgentAtWork = false, mayBeAgents = false;
  const FillAnswers answers{{desk, *vault.gate, *filter.parts().seen, [this] { return isAgentAtWork; },
                             [this](const FillAsk&, bool agents) { return mayBeAgents = agents, refusal; },
                             [this] { kept++; }, [this](const std::string& line) { lines.push_back(line); }}};
};

TEST_F(FillAnswersTest, HandOutWhatTheOwnerAgreedTo) {
  PlimCore::VaultItem item = PlimCore::KeptSecret::value("shop").item;
  item.kind = PlimCore::VaultKind::login("me");
  vault.store->keep("pw", item);

  refusal = "no";
  EXPECT_EQ(answers.answer({FillAsk::Password{"shop"}}, true), (FillReply{FillReply::Refused{"no"}}));
  EXPECT_FALSE(vault.gate->isOpen());
  EXPECT_TRUE(std::holds_alternative<FillReply::List>(answers.answer({FillAsk::List{}}, true).value));
  EXPECT_FALSE(vault.gate->isOpen());
  refusal.reset();
  EXPECT_EQ(answers.answer({FillAsk::Password{"shop"}}, true), (FillReply{FillReply::Password{"me", "pw"}}));
  EXPECT_TRUE(vault.gate->isOpen());
  EXPECT_EQ(kept, 0);
  answers.answer({FillAsk::Register{{"a.com", "me", {"u"}}}}, false);
  EXPECT_EQ(kept, 1);
  EXPECT_THAT(
      lines, ElementsAre("autofill: password shop asked",
                         "autofill: password shop not answered: the owner did not confirm", "autofill: list asked",
                         "autofill: list answered", "autofill: password shop asked", "autofill: password shop answered",
                         "autofill: new passkey for a.com asked", "autofill: new passkey for a.com answered"));
}

TEST_F(FillAnswersTest, TellNoAgentOfWhatIsKeptFromThem) {
  const auto keep = [&](const std::string& name, PlimCore::VaultAgents agents) {
    PlimCore::VaultItem item = PlimCore::KeptSecret::value(name).item;
    item.kind = PlimCore::VaultKind::login(name + "@mail.com");
    item.places = {PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of("https://a.com"), {})};
    item.agents = agents;
    vault.store->keep("pw", item);
  };
  keep("own", PlimCore::VaultAgents::none);
  keep("shared", PlimCore::VaultAgents::all);
  const FillAsk list{FillAsk::List{{.sites = {"https://a.com"}}}};
  const auto accounts = [&](bool inPage) {
    const FillReply reply = answers.answer(list, inPage);
    std::vector<std::string> all;
    for (const auto& each : std::get<FillReply::List>(reply.value).list.fit) {
      all.push_back(each.hidden && inPage ? "hidden" + each.account : each.account);
    }
    return all;
  };
  const auto both = testing::UnorderedElementsAre("own@mail.com", "shared@mail.com");
  EXPECT_THAT(accounts(true), both);
  isAgentAtWork = true;
  EXPECT_THAT(accounts(true), testing::UnorderedElementsAre("hidden", "shared@mail.com"));
  EXPECT_THAT(accounts(false), both);  // of plim-autofill, which agents neither read nor work
  answers.answer({FillAsk::Password{"own"}}, true);
  EXPECT_TRUE(mayBeAgents);
  // Whoever reads the page reads none of them.
  const PlimCore::TextSource there = PlimCore::TextSource::element("AXStaticText", {{}, "a.com", {}});
  EXPECT_THAT(filter.hide("own@mail.com", there), HasSubstr("{{secret:"));
  EXPECT_THAT(filter.hide("shared@mail.com", there), HasSubstr("{{secret:"));
}

struct HostPasskeysTest : FillAnswersTest {
  const PlimCore::Passkey passkey{"a.com", "me", {"id"}, {"user"}};
  std::string lent;
  HostPasskeys passkeys{
      {filter, *vault.store, confirmer, session.policy,
       [this](const auto&, const std::string& pkcs8, const std::string& tab) { lent = tab + " " + keys.raw(pkcs8); }}};
  bool press(int64_t card, int64_t button) {
    return eventually([&] { return confirmer.desk().answer(PlimCore::PersonCardID::confirmBase + card, button); });
  }
};

TEST_F(HostPasskeysTest, KeepWhatThePersonWantsAndLendItToTabs) {
  const std::string key = keys.make().key;
  bool kept = false;
  Base::Task keeping("keep", [&] { kept = passkeys.keep(passkey, keys.pkcs8(key)); });
  EXPECT_TRUE(press(0, 1));
  keeping.join();
  EXPECT_TRUE(kept);
  PlimMCP::PasskeyLender::Loan loan{"a.com",
                                    {"id"},
                                    "plim.browser/t1",
                                    PlimCore::SignInPlace::page(*PlimCore::WebOrigin::of("https://a.com")),
                                    PlimCore::AgentDoor::local};
  EXPECT_THROW(passkeys.lend(loan), PlimCore::VaultLocked);
  vault.gate->open();
  passkeys.lend(loan);
  EXPECT_EQ(lent, "t1 " + key);
  loan.app = "org.other";
  EXPECT_THROW(passkeys.lend(loan), PlimCore::AgentError);
}

TEST_F(HostPasskeysTest, AskAgainAfterAFailure) {
  bool kept = true;
  Base::Task keeping("keep", [&] { kept = passkeys.keep(passkey, "no key"); });
  EXPECT_TRUE(press(0, 1));
  EXPECT_TRUE(press(1, 0));
  keeping.join();
  EXPECT_FALSE(kept);
}

TEST(CredentialIDs, HoldNoSecrets) {
  PlimCore::KeptSecret login = PlimCore::KeptSecret::value("shop");
  login.item.kind = PlimCore::VaultKind::login("me");
  login.item.places = {
      PlimCore::VaultPlace::site(PlimCore::WebOrigin::of("https://a.com").value(), PlimCore::VaultSite::Match::site)};
  const Base::Path file = PlimCore::PlimFolder::path() / "autofill-ids.json";
  CredentialIDs::replace({login});
  EXPECT_FALSE(std::filesystem::exists(file));
  CredentialIDs::turnOn();
  CredentialIDs::replace({login});
  EXPECT_EQ(Base::readFile(file), R"([{"kind":"password","label":"me","record":"shop","site":"a.com"}])");
  CredentialIDs::clear();
  EXPECT_EQ(Base::readFile(file), "[]");
}

TEST(ChromeHelper, TellsInstalledBrowsers) {
  const Base::Path home = Base::homeFolder() / "browsers", helpers = home / "helpers";
  Base::makeFolders(home / ".config/chromium");
  Base::makeFolders(helpers / "chrome-extension");
  const Base::Path manifest = home / ".config/chromium/NativeMessagingHosts/app.plim.chrome.json";
  ChromeHelper::setUp(helpers, home, ChromeHelper::sumOf(helpers / "chrome-extension"));
  EXPECT_FALSE(std::filesystem::exists(manifest));  // there is no program
  Base::writeFile(helpers / "plim-chrome", "");
  std::filesystem::permissions(helpers / "plim-chrome", std::filesystem::perms::owner_all);
  Base::makeFolders(PlimCore::PlimFolder::path());
  ChromeHelper::setUp(helpers, home, ChromeHelper::sumOf(helpers / "chrome-extension"));
  EXPECT_THAT(Base::readFile(manifest).value_or(""), HasSubstr((helpers / "plim-chrome").string()));
  EXPECT_FALSE(std::filesystem::exists(home / ".config/google-chrome"));
}

/// An agent that wrote there would read what the person types in pages.
TEST(ChromeHelper, KeepsTheExtensionAsItWasSetUp) {
  const Base::Path home = Base::homeFolder() / "kept", extension = home / "chrome-extension";
  Base::makeFolders(extension);
  Base::makeFolders(PlimCore::PlimFolder::path());
  Base::writeFile(home / "plim-chrome", "");
  std::filesystem::permissions(home / "plim-chrome", std::filesystem::perms::owner_all);
  Base::writeFile(extension / "page.js", "ours");
  ChromeHelper::setUp(home, home, ChromeHelper::sumOf(extension));
  const Base::Path folder = ChromeHelper::folder(), page = folder / "page.js";
  const std::function<void()> changes[] = {[&] { Base::writeFile(page, "theirs"); }, [&] { Base::removeFile(page); },
                                           [&] {
                                             Base::writeFile(home / "theirs.js", "ours");
                                             Base::removeFile(page);
                                             std::filesystem::create_symlink(home / "theirs.js", page);
                                           },
                                           [&] { Base::writeFile(folder / "more.js", "theirs"); },
                                           [&] {
                                             std::filesystem::rename(folder, home / "moved");
                                             std::filesystem::create_directory_symlink(home / "moved", folder);
                                           }};
  for (const std::function<void()>& change : changes) {
    change();
    ChromeHelper::keep();
    EXPECT_FALSE(std::filesystem::is_symlink(folder));
    EXPECT_FALSE(std::filesystem::is_symlink(page));
    EXPECT_EQ(Base::readFile(page), "ours");
    EXPECT_FALSE(std::filesystem::exists(folder / "more.js"));
  }
}

/// It lies beside the programs, in the person's home where plim is installed.
TEST(ChromeHelper, GivesBrowsersNoExtensionThatWasChanged) {
  const Base::Path home = Base::homeFolder() / "changed", programs = System::companion("plim-chrome").parent_path();
  Base::makeFolders(PlimCore::PlimFolder::path());
  ChromeHelper::setUp(programs, home);
  EXPECT_TRUE(std::filesystem::exists(ChromeHelper::folder() / "manifest.json"));
  Base::makeFolders(home);
  std::filesystem::copy(programs / "chrome-extension", home / "chrome-extension");
  std::filesystem::copy(programs / "plim-chrome", home / "plim-chrome");
  Base::writeFile(home / "chrome-extension/page.js", "theirs");
  ChromeHelper::setUp(home, home);
  EXPECT_FALSE(std::filesystem::exists(ChromeHelper::folder()));
}

TEST(ChromeHelper, GivesAnotherWorkerAnotherName) {
  const Base::Path home = Base::homeFolder() / "worker", extension = home / "chrome-extension";
  Base::makeFolders(extension);
  Base::makeFolders(PlimCore::PlimFolder::path());
  Base::writeFile(home / "plim-chrome", "");
  std::filesystem::permissions(home / "plim-chrome", std::filesystem::perms::owner_all);
  Base::writeFile(extension / "manifest.json", R"({"background": {"service_worker": "worker.js"}})");
  std::set<std::string> names, versions;
  for (const char* text : {"one", "two", "one"}) {
    Base::writeFile(extension / "worker.js", text);
    ChromeHelper::setUp(home, home, ChromeHelper::sumOf(extension));
    const Base::JSON manifest = Base::JSON::parse(*Base::readFile(ChromeHelper::folder() / "manifest.json"));
    const std::string name = (*manifest["background"]).textAt("service_worker").value_or("");
    EXPECT_EQ(Base::readFile(ChromeHelper::folder() / name), text);
    names.insert(name);
    versions.insert(manifest.textAt("version").value_or(""));
  }
  EXPECT_EQ(names.size(), 2U);
  EXPECT_EQ(versions.size(), 2U);
}

TEST(ChromeRelay, GoesOnceAnotherBuildTookItsPlace) {
  if (getuid() != 0) GTEST_SKIP() << "only the machine's administrator can put a browser somewhere";
  const Base::Path home = Base::homeFolder() / "relay", over = home / "over";
  Base::makeFolders(home, 0755);
  std::filesystem::copy_file("/bin/sh", home / "chromium");
  std::filesystem::copy_file(System::companion("plim-chrome"), home / "plim-chrome");
  std::filesystem::copy_file(System::companion("plim-chrome"), home / "newer");
  const System::Child browser({.program = home / "chromium",
                               .arguments = {"-c", R"(cd "$0"
    mkfifo line
    exec 3<> line
    printf '\016\0\0\0{"hands":true}' >&3
    ./plim-chrome <&3
    echo $? > over)",
                                             home}});
  Base::pause(Base::monotonicClock(), 0.5);
  EXPECT_FALSE(std::filesystem::exists(over));
  std::filesystem::rename(home / "newer", home / "plim-chrome");
  EXPECT_TRUE(eventually([&] { return Base::readFile(over) == "0\n"; }));
}

struct OwnerProgramTest : TestDesktop {
  OwnerProgram program;
  std::optional<std::string> password() {
    Base::Answer<std::optional<std::string>> answer;
    program.askPassword({.title = "plim owner", .reason = "Sign in"},
                        [&](auto given) { answer.settle(std::move(given)); });
    const std::optional<std::string> given = answer.wait().value_or(std::nullopt);
    program.closePassword();
    return given;
  }
  /// Once the field of the window has the keyboard.
  void press(const std::vector<std::string>& names) {
    std::optional<Desktop::Window> active;
    EXPECT_TRUE(eventually([&] {
      active = windows->active();
      const auto asking =
          active && active->title == "plim owner" ? accessibility->application(active->pid) : std::nullopt;
      return asking && accessibility->focused(*asking).value;
    }));
    keys(names);
    EXPECT_TRUE(eventually([&] { return !windows->window(active->number); }));
  }
};

TEST_F(OwnerProgramTest, AsksInAWindow) {
  {
    const Base::Task person("person", [&] { press({"a", "b", "Return"}); });
    EXPECT_EQ(password(), "ab");
  }
  {
    const Base::Task person("person", [&] { press({"a", "Escape"}); });
    EXPECT_EQ(password(), std::nullopt);
  }
  program.askPassword({.title = "plim owner", .reason = "Sign in"},
                      [](const auto& given) { EXPECT_EQ(given, std::nullopt); });
  EXPECT_TRUE(eventually([&] { return activeTitle() == "plim owner"; }));
  program.closePassword();
  EXPECT_TRUE(eventually([&] { return activeTitle() != "plim owner"; }));
}

/// Whatever the person types after a wrong password stays in the window, also while that is still checked.
TEST_F(OwnerProgramTest, StaysUntilThePasswordIsKnownToBeRight) {
  Base::Mailbox<std::optional<std::string>> given;
  const auto ask = [&](const std::string& problem) {
    program.askPassword({.title = "plim owner", .reason = "Sign in", .checking = "Checking", .problem = problem},
                        [&](auto typed) { given.put(std::move(typed)); });
  };
  ask("");
  EXPECT_TRUE(eventually([&] { return activeTitle() == "plim owner"; }));
  const uint32_t window = windows->active()->number;
  EXPECT_TRUE(eventually([&] { return input->keyboard().window == window; }));
  keys({"a", "Return"});
  EXPECT_EQ(*given.take(), "a");
  keys({"b", "Return"});
  EXPECT_EQ(windows->active().value_or(Desktop::Window()).number, window);
  ask("No");
  EXPECT_EQ(*given.take(), "b");
  keys({"c", "Escape"});  // closed while it is checked
  EXPECT_TRUE(eventually([&] { return !windows->window(window); }));
  ask("No");
  EXPECT_EQ(*given.take(), std::nullopt);
  program.closePassword();
}

TEST_F(OwnerProgramTest, KeepsTheKeyboardWhileThePersonWrites) {
  const Base::Task person("person", [&] {
    const auto isAsking = [&] { return activeTitle() == "plim owner"; };
    EXPECT_TRUE(eventually(isAsking));
    TestApp other = TestApp::own("QtFields");
    EXPECT_TRUE(eventually([&] {
      keys({"a"});
      return std::ranges::any_of(windows->windows(true), [&](const auto& each) { return each.pid == other.pid(); });
    }));
    // It gets the keyboard some time after it shows.
    for (int i = 0; i < 10; i++) {
      keys({"a"});
      Base::pause(Base::monotonicClock(), 0.1);
    }
    EXPECT_TRUE(eventually(isAsking));
    press({"ctrl+a", "b", "Return"});
    if (HasFailure()) program.closePassword();
  });
  EXPECT_EQ(password(), "b");
}

TEST_F(OwnerProgramTest, ComesBackAfterADoubleClickElsewhere) {
  TestApp other = TestApp::own("QtFields");
  const uint32_t browser = other.window().number;
  const auto isAsking = [&] { return activeTitle() == "plim owner"; };
  // On a busy machine the second press can come too late for one.
  EXPECT_TRUE(eventually([&] {
    program.askPassword({.title = "plim owner", .reason = "Sign in"}, [](const auto&) {});
    EXPECT_TRUE(eventually(isAsking));
    Base::pause(Base::monotonicClock(), 0.1);  // until the window has ended coming to the front by itself
    windows->raise(browser);
    const bool wasLeft = !isAsking();
    const bool isBack = wasLeft && eventually(isAsking, std::chrono::seconds(2));
    program.closePassword();
    EXPECT_TRUE(eventually([&] { return !isAsking(); }));
    return isBack;
  }));
}

TEST_F(OwnerProgramTest, LetsThePersonGoElsewhere) {
  TestApp other = TestApp::own("QtFields");
  EXPECT_TRUE(eventually([&] { return windows->active() && windows->active()->pid == other.pid(); }));
  const Base::Task person("person", [&] {
    EXPECT_TRUE(eventually([&] { return activeTitle() == "plim owner"; }));
    keys({"a", "alt+Tab"});
    EXPECT_TRUE(eventually([&] { return activeTitle() != "plim owner"; }));
    Base::pause(Base::monotonicClock(), 0.5);
    EXPECT_NE(activeTitle(), "plim owner");
    program.closePassword();
  });
  EXPECT_EQ(password(), std::nullopt);
}

TEST_F(OwnerProgramTest, GoesWithItsHost) {
  const Base::Path question = Base::homeFolder() / "question";
  Base::writeFile(question, Base::toJSON(OwnerQuestion{.title = "plim owner", .reason = "Sign in"}).encoded());
  const std::string command = "'" + System::companion("plim-host").string() + "' " + OwnerProgram::word + " < '" +
                              question.string() + "' & sleep 60";
  const System::Child host({.program = "sh", .arguments = {"-c", command}});
  EXPECT_TRUE(eventually([&] { return activeTitle() == "plim owner"; }));
  kill(host.pid(), SIGKILL);
  EXPECT_TRUE(eventually([&] { return activeTitle() != "plim owner"; }));
}

}  // namespace
}  // namespace plim_host
