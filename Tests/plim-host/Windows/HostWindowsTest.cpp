#include "plim-host/OwnWindows/HostWindows.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include "Base/Text/Text.h"
#include "Base/Threads/Mailbox.h"
#include "Base/Threads/Timer.h"
#include "Base/Threads/Within.h"
#include "Desktop/Capture/Capture.h"
#include "Desktop/Clipboard/Clipboard.h"
#include "Desktop/TextReader/TextReader.h"
#include "Fakes/TestDesktop.h"
#include "PlimHost/Owner/MacOwner.h"
#include "PlimHost/Review/ReviewAlerts.h"
#include "PlimHost/VaultDesk/KeepForm.h"
#include "PlimHost/VaultDesk/VaultBrowser.h"
#include "PlimHost/VaultDesk/VaultWindows.h"
#include "PlimHost/Windows/HiddenWindows.h"
#include "PlimHost/Windows/ScreenOwner.h"
#include "System/Net/Listener.h"
#include "plim-host/OwnWindows/BrowserWindows.h"
#include "plim-host/OwnWindows/CommentWindows.h"
#include "plim-host/OwnWindows/GuideWindows.h"
#include "plim-host/OwnWindows/MenuWindows.h"
#include "plim-host/OwnWindows/SettingsWindow.h"

namespace plim_host {
namespace {

using testing::HasSubstr;

/// Other tests make pictures on threads of their own; the main thread has to be the first.
const std::optional<std::string> firstPicture = Desktop::Picture(1, 1).png();

struct HostWindowsTest : TestDesktop {
  /// This program's window of that title, once it has the keyboard; an empty one when it never does.
  Desktop::Window front(const std::string& title) {
    std::optional<Desktop::Window> active;
    decltype(apps->front()) app;
    const bool came = eventually([&] {
      active = windows->active();
      app = apps->front();
      return active && active->pid == getpid() && active->title == title && app && app->pid == getpid() &&
             input->keyboard().window == active->number;
    });
    EXPECT_TRUE(came) << title;
    if (!came) return {};
    const ScreenOwner owner(*windows, *apps);
    const std::optional<Desktop::Window> pressed = owner.window(active->frame.center());
    if (pressed && pressed->number == active->number) {
      EXPECT_THROW(owner.checkHandsOff(active->frame.center(), policy), PlimCore::TargetError) << "agents work in it";
    }
    EXPECT_THROW(owner.checkHandsOff(app->id, policy), PlimCore::TargetError) << "agents work in it";
    return *active;
  }
  /// The same, and somebody hears it who sees nothing.
  Desktop::Window heard(const std::string& title, const char* key = "Tab") {
    const Desktop::Window window = front(title);
    const std::string ear = std::filesystem::canonical("/proc/self/exe").replace_filename("hear");
    const System::Finished heard = System::run(ear, {std::to_string(getpid()), title, key});
    EXPECT_TRUE(heard.exit.good()) << heard.output << heard.errors;
    return window;
  }
  /// Waits for a line of the trace that holds this.
  void expectTraced(const std::string& part) {
    EXPECT_TRUE(eventually([&] {
      while (std::optional<std::string> line = traced.takeNow()) trace += *line + "\n";
      return trace.find(part) != trace.npos;
    })) << part
        << " is not in\n"
        << trace;
  }
  bool goes(const Desktop::Window& window) {
    return eventually([&] { return !windows->window(window.number); });
  }
  /// Waits until a person would read the text in the window; agents never see the host's own.
  void expectText(const Desktop::Window& window, const std::string& text) {
    // The reader of pictures finds the letters, and not always the spaces between them.
    const std::string letters = Base::replaced(text, " ", "");
    std::string all;
    eventually([&] {
      const Desktop::Picture picture = capture->still({.subject = {Desktop::Subject::Kind::window, window.number}});
      all.clear();
      for (const Desktop::TextLine& line : reader->recognise(picture, {"en-US"})) all += line.text + "\n";
      all = Base::replaced(all, " ", "");
      return all.find(letters) != all.npos;
    });
    EXPECT_THAT(all, HasSubstr(letters));
  }

  /// A slip is no refusal: the window stays, and keeps what is typed while the last password is checked.
  void slipThriceAndClose() {
    const Desktop::Window window = front("plim asks for your password");
    for (int tries = 0; tries < 3; tries++) {
      keys({"x", "Return", "Return"});
      expectText(window, "That was not the password");
    }
    EXPECT_EQ(front("plim asks for your password").number, window.number);
    keys({"Escape"});
    EXPECT_TRUE(goes(window));
  }

  /// By a machine that wants the account's password, which nobody here knows.
  void askOwner(OwnerWindows& prompts) {
    const Base::Path rules = Base::temporaryFolder() / "pam";
    Base::writeFile(rules / "plim", "auth required pam_unix.so nodelay\n");
    const System::OwnerCheck check(rules);
    OwnerTurns turns;
    MacOwner owner(check, prompts, turns);
    auto confirmed = [&](const std::vector<std::string>& typed) {
      std::optional<std::string> refusal;
      Base::Task asking("asking", [&] { refusal = owner.confirm("Open the vault"); });
      const Desktop::Window window = front("plim asks for your password");
      keys(typed);
      if (typed.empty()) asking.stop();
      asking.join();
      EXPECT_TRUE(goes(window));
      return refusal.value_or("confirmed");
    };
    std::optional<std::string> refusal;
    Base::Task asking("asking", [&] { refusal = owner.confirm("Open the vault"); });
    slipThriceAndClose();
    asking.join();
    EXPECT_EQ(refusal, "Cancelled; nothing was changed");
    EXPECT_EQ(confirmed({"Escape"}), "Cancelled; nothing was changed");
    EXPECT_EQ(confirmed({}), "Cancelled; nothing was changed");

    bool done = false;
    owner.ask({.id = "lock", .title = "Lock"}, [&] { done = true; });
    EXPECT_TRUE(done) << "not everything is the owner's alone";

    Base::Mailbox<bool> answers;
    owner.ask(
        {.id = "open", .title = "Open", .owner = true}, [&] { answers.put(true); }, [&] { answers.put(false); });
    slipThriceAndClose();
    EXPECT_EQ(answers.take(), false);
  }

  /// The button waits for all words; a page that another one replaces is told so.
  void typeWords(VaultWindows& words) {
    Base::Mailbox<std::string> told;
    auto tell = [&](const std::optional<VaultWindows::Answer>& answer) {
      told.put(answer ? Base::joined(answer->typed, "|") : "closed");
    };
    words.show(
        {.window = "Page 1", .heading = "Words", .said = "Two words", .typed = 2, .close = "Cancel", .next = "Next"},
        tell);
    heard("Page 1");
    keys({"a", "Return", "space", "b", "Return"});
    EXPECT_EQ(told.take(), "a b");
    words.show({.window = "Page 2",
                .heading = "Words",
                .said = "Written down?",
                .words = {"one", "two"},
                .unheard = "Have them read to you",
                .close = "Later",
                .next = "Next"},
               tell);
    EXPECT_EQ(told.take(), "closed");
    const Desktop::Window second = heard("Page 2");
    expectText(second, "two");
    keys({"Escape"});
    EXPECT_EQ(told.take(), "closed");
    EXPECT_TRUE(goes(second));
  }

  /// No picture that agents or phones get shows any of this.
  void lookIntoTheVault(VaultWindows& vault) {
    Base::Mailbox<std::string> done;
    const VaultDeskState state{.vault = {std::vector{PlimCore::KeptSecret::value("deploy")}}};
    const VaultDeskActions actions{
        .change = [&](const auto& change, const Reply&) { done.put(change.id + " " + change.value); }};
    const auto browser = VaultBrowser::of(state, actions, policy);
    vault.browse(browser, [] {});
    front("plim 금고");
    EXPECT_TRUE(eventually([&] {  // a window that has just come up may lose some
      keys({"ctrl+f", "ctrl+a", "d", "e", "p", "Return", "Menu"});
      return Base::within(5, 0.05, [&] { return !windows->openMenus().empty(); });
    }));
    expectHidden(2);
    keys({"Down", "Down", "Return"});
    EXPECT_EQ(done.take(), "vault.deploy reveal");
    vault.reveal({.window = "plim vault value",
                  .name = "deploy",
                  .said = "For your eyes",
                  .parts = {{"Value", "s3cret"}},
                  .copy = "Copy",
                  .close = "Close"});
    const Desktop::Window value = heard("plim vault value");
    expectText(value, "s3cret");
    expectHidden(2);
    keys({"Return"});
    EXPECT_TRUE(goes(value));
  }
  /// A key does not throw away what they wrote.
  void writeANote(VaultWindows& vault) {
    vault.ask(KeepForm::ofNote("door", "4711", PlimWords::Lang::en, {}));
    const Desktop::Window form = front("plim vault");
    std::optional<Desktop::Window> asked;
    const auto asks = [&] {
      keys({"Escape"});
      return eventually([&] { return (asked = windows->active()) && asked->number != form.number; });
    };
    keys({"x"});
    ASSERT_TRUE(asks());
    keys({"Escape"});
    EXPECT_TRUE(goes(*asked));
    EXPECT_EQ(front("plim vault").number, form.number);
    ASSERT_TRUE(asks());
    keys({"Tab", "Return"});
    EXPECT_TRUE(goes(form));
  }
  /// After a failure Return tries again, and throws nothing away.
  void keepAgain(VaultWindows& vault) {
    std::atomic<int> tries = 0;
    vault.ask(KeepForm::ofNew({}, {}, PlimWords::Lang::en, [&](const PlimProtocol::KeepValue&, const Reply& reply) {
      reply(++tries == 1 ? Outcome{false, "The disk is full"} : Outcome{});
    }));
    const Desktop::Window form = front("plim vault");
    keys({"d", "Tab", "x", "Tab", "Tab", "space"});
    expectText(form, "disk is full");
    keys({"Return"});
    EXPECT_TRUE(goes(form));
    EXPECT_EQ(tries, 2);
  }

  /// So many windows of this program show, and all stay out of pictures.
  void expectHidden(size_t count) {
    std::vector<Desktop::Window> own;
    EXPECT_TRUE(eventually([&] {
      own = windows->windows(true);
      std::erase_if(own, [](const Desktop::Window& each) { return each.pid != getpid(); });
      return own.size() == count;
    })) << own.size();
    for (const Desktop::Window& each : own) EXPECT_TRUE(HiddenWindows::holds(each)) << each.title.value_or("");
  }

  /// A tab that is the person's turn takes what they press and type, Return too; its window stays open.
  void workTab(BrowserWindows& tabs) {
    using PlimProtocol::BrowserHand;
    Base::Mailbox<std::string> hands;
    const auto written = [](BrowserHand hand) {
      hand.tab = "7";
      return Base::toJSON(hand).encoded();
    };
    auto expectHand = [&](BrowserHand hand) { EXPECT_EQ(hands.take(), written(std::move(hand))); };
    tabs.turn({.tab = "7", .site = "a.example"}, {"Claude", "Accept the terms"}, [&](BrowserHand hand) {
      hand.held.reset();
      hands.put(Base::toJSON(hand).encoded());
    });
    tabs.show({.tab = "7", .url = "https://a.example", .jpeg = Desktop::Picture(1600, 1000).jpeg(0.5).value()});
    const std::string title = "Agent's tab · a.example";
    std::optional<Desktop::Window> window;
    ASSERT_TRUE(eventually([&] {
      for (const Desktop::Window& each : windows->windows(true)) {
        if (each.title == title) window = each;
      }
      return window.has_value();
    }));
    windows->raise(window->number);
    const Desktop::Window turn = heard(title, "shift+Tab");
    keys({"x", "Return", "Escape"});
    expectHand({.kind = BrowserHand::Kind::text, .text = "x"});
    expectHand({.kind = BrowserHand::Kind::key, .text = "return"});
    expectHand({.kind = BrowserHand::Kind::key, .text = "escape"});
    // As a code out of a mail, copied with its line: pasting it sends no form.
    const std::unique_ptr<Desktop::Clipboard> copied = Desktop::makeClipboard();
    copied->setText("20 359\tx\n");
    keys({"ctrl+v"});
    expectHand({.kind = BrowserHand::Kind::text, .text = "20 359 x"});
    keys({"shift+Tab"});
    const std::string done = written({.kind = BrowserHand::Kind::done});
    std::optional<std::string> hand;
    EXPECT_TRUE(eventually([&] {
      keys({"Return"});  // the buttons rest at first
      hand = hands.takeNow();
      return hand.has_value();
    }));
    EXPECT_EQ(hand, done);
    keys({"alt+F4"});
    while (hand == done) hand = hands.take();
    EXPECT_EQ(hand, written({.kind = BrowserHand::Kind::decline}));
    EXPECT_TRUE(windows->window(turn.number));
  }

  /// Its news does not get in front of what the person looks at.
  void setUp(GuideWindows& guide) {
    SetupPage page{.window = "Set-up", .title = "Nearly there", .steps = {{.title = "Phone", .button = "Show"}}};
    guide.setup(
        page, [](size_t, bool) {}, [] {});
    const Desktop::Window setup = front("Set-up");
    TestApp dialog("zenity", {"--entry"});
    bringToFront(dialog);
    for (const char* note : {"1234", "5678"}) {
      page.note = note;
      guide.setup(
          page, [](size_t, bool) {}, [] {});
      expectText(setup, note);
    }
    EXPECT_EQ(windows->active()->pid, dialog.pid());
    // What was closed stays closed, whatever a step brings meanwhile.
    windows->raise(setup.number);
    keys({"ctrl+w"});
    EXPECT_TRUE(goes(setup));
    guide.setupChanged(page);
    guide.setup(
        page, [](size_t, bool) {}, [] {});
    EXPECT_NE(front("Set-up").number, setup.number);
    keys({"Escape"});
  }

  void tryAPhone(GuideWindows& guide) {
    Base::Mailbox<bool> pressed;
    guide.trial({.title = "Your phone is a trackpad", .said = "Press the circle", .target = "Here"},
                [&] { pressed.put(true); });
    const Desktop::Window trial = front("plim");
    keys({"Tab", "space"});
    EXPECT_TRUE(pressed.take());
    EXPECT_TRUE(goes(trial));
  }
  void comment(CommentWindows& comments) {
    Base::Mailbox<std::string> kept;
    const auto about = comments.ask({.title = "Comment", .hint = "What to change", .keep = "Leave", .cancel = "Cancel"},
                                    [&](const std::string& text) { kept.put(text); });
    about("Mousepad");
    heard("Comment");
    keys({"x", "Return"});
    EXPECT_EQ(kept.take(), "x");
  }

  std::unique_ptr<Desktop::Capture> capture =
      Desktop::makeCapture(*windows, [](const Desktop::Window&) { return false; });
  Base::Timer timer{Base::monotonicClock()};
  Base::Mailbox<std::string> traced;
  std::string trace;
  std::unique_ptr<Desktop::TextReader> reader = Desktop::makeTextReader(timer);
};

TEST_F(HostWindowsTest, ShowReviewAlertsUntilTheyAreClosed) {
  const std::unique_ptr<HostWindows> own = HostWindows::open();
  Base::Answer<FocusServices::Press> press;
  for (int i = 0; i < 2; i++) {
    own->traceFocus({*apps, [&] { return press.settled() ? press.wait() : std::nullopt; },
                     [&](const std::string& line) { traced.put(line); }});
  }
  Base::Task person("person", [&] {
    ReviewAlerts& alerts = own->reviewAlerts();
    alerts.show({"Code", "Enter these digits", "1111 2222", "Close"});
    const Desktop::Window first = front("Code");
    alerts.show({"Newer", "Enter these digits", "1234 5678", "Close"});
    EXPECT_TRUE(goes(first));
    const Desktop::Window code = front("Newer");
    expectTraced("focus: plim window became key (QDialog, app active true, front ");
    expectTraced(" (plim); no phone press yet");
    expectText(code, "1234 ");
    alerts.closeCode();
    EXPECT_TRUE(goes(code));

    alerts.show({"Linked", "Phone is linked", "", "Close"});
    const Desktop::Window linked = front("Linked");
    alerts.closeCode();
    expectText(linked, "Phone is linked");
    const Desktop::Point middle = linked.frame.center();
    press.settle({middle.x, middle.y, 1.25});
    TestApp other("mousepad");
    const Desktop::Window editor = other.window();
    const std::string place = std::to_string(int(middle.x)) + "," + std::to_string(int(middle.y));
    expectTraced("focus: front is org.xfce.mousepad; phone press 1.2 s ago at " + place +
                 " on a plim window (QDialog)");
    windows->raise(linked.number);
    front("Linked");
    keys({"Return"});
    EXPECT_TRUE(goes(linked));
    askOwner(own->ownerWindows());
    typeWords(own->vaultWindows());
    lookIntoTheVault(own->vaultWindows());
    writeANote(own->vaultWindows());
    keepAgain(own->vaultWindows());
    workTab(own->browserWindows(PlimWords::Lang::en));
    setUp(own->guideWindows());
    tryAPhone(own->guideWindows());
    comment(own->commentWindows());
    own->end();
  });
  own->run();
}

/// Desktops wait some seconds at each logout for programs that called their session.
TEST_F(HostWindowsTest, HoldUpNoLogout) {
  const Base::Path place = Base::temporaryFolder() / "session";
  System::Listener session(place);
  bool called = false;
  Base::Task manager("manager", [&] {
    try {
      session.accept();
      called = true;
    } catch (const System::NetStopped&) {
    }
  });
  setenv("SESSION_MANAGER", ("local/:" + place.string()).c_str(), 1);
  const std::unique_ptr<HostWindows> own = HostWindows::open();
  unsetenv("SESSION_MANAGER");
  own->end();
  own->run();
  manager.stop();
  manager.join();
  EXPECT_FALSE(called);
}

/// News that moves nothing keeps no press away.
TEST_F(HostWindowsTest, ThePanelTakesAPressWhileAgentsBeginAndRest) {
  const std::unique_ptr<HostWindows> own = HostWindows::open();
  Base::Task person("person", [&] {
    MenuWindows& menu = own->menuWindows();
    Base::Mailbox<MenuCommand> pressed;
    menu.begin({.opened = [] {}, .command = [&](MenuCommand command) { pressed.put(command); }}, 1000);
    MenuPage page{.agent = {.lines = {{.time = "9:00", .text = "Click"}}, .note = "Note"},
                  .rows = {{MenuCommand::settings, "Settings"}, {MenuCommand::quit, "Quit"}}};
    menu.show(page);
    menu.open();
    front("plim");
    keys({"Up"});
    page.agent.status = "An agent is working";
    std::this_thread::sleep_for(std::chrono::seconds(1));  // the panel takes no news until it stands
    menu.show(page);
    keys({"space"});
    EXPECT_TRUE(eventually([&] { return pressed.takeNow() == MenuCommand::quit; }));
    own->end();
  });
  own->run();
}

/// All can be reached on a small screen with large letters.
TEST_F(HostWindowsTest, FitTheScreen) {
  setenv("QT_SCALE_FACTOR", "2", 1);
  const std::unique_ptr<HostWindows> own = HostWindows::open();
  unsetenv("QT_SCALE_FACTOR");
  Base::Task person("person", [&] {
    const Desktop::Rectangle screen = windows->displays().front().visible;
    const auto expectFits = [&](const std::string& title) {
      const Desktop::Window window = front(title);
      EXPECT_EQ(screen.common(window.frame), window.frame) << title;
      keys({"Escape"});
      EXPECT_TRUE(goes(window));
    };
    own->settingsWindow().show(std::make_shared<SettingsShown>(), {.wanted = [] {}}, {});
    expectFits("plim 설정");
    own->vaultWindows().browse(VaultBrowser::of({}, {}, policy), [] {});
    expectFits("plim 금고");
    own->vaultWindows().show({.window = "Words", .next = "Next"}, [](const auto&) {});
    expectFits("Words");
    own->end();
  });
  own->run();
}

}  // namespace
}  // namespace plim_host
