#include "Desktop/Apps/Apps.h"

#include <gmock/gmock.h>
#include <signal.h>

#include <fstream>

#include "Base/Text/Text.h"
#include "Base/Threads/Mailbox.h"
#include "Desktop/Apps/Identity.h"
#include "Desktop/Apps/Ids.h"
#include "Desktop/Apps/Start.h"
#include "Desktop/Input/Input.h"
#include "Desktop/Picture.h"
#include "Desktop/PlainWindow.h"
#include "Fakes/TestApp.h"

using namespace Desktop;

namespace {

struct AppsTest : testing::Test {
  std::unique_ptr<Windows> windows = makeWindows();
  std::atomic<bool> locked = false;
  std::unique_ptr<Apps> apps = makeApps(*windows, [this] { return locked.load(); });

  /// Installs the program with the many fields, and an icon for it.
  static void installFields(const std::string& id, const std::string& name) {
    std::filesystem::path home = std::getenv("HOME"), data = home / ".local/share";
    std::filesystem::create_directories(home / ".config");
    std::filesystem::create_directories(data / "applications");
    std::filesystem::create_directories(data / "icons/hicolor/64x64/apps");
    Picture icon(64, 64);
    icon.fill({0, 0, 64, 64}, {.red = 200});
    std::ofstream(data / "icons/hicolor/64x64/apps/fields.png") << *icon.png();
    std::string program = std::filesystem::canonical("/proc/self/exe").replace_filename("QtFields");
    std::ofstream(data / "applications" / (id + ".desktop"))
        << "[Desktop Entry]\nType=Application\nName=" << name << "\nIcon=fields\nExec=" << program << " 3 %u\n";
    std::ofstream(home / ".config/mimeapps.list")
        << "[Default Applications]\nx-scheme-handler/fields=" << id << ".desktop\n";
  }
};

}  // namespace

TEST_F(AppsTest, TellsWhatANewApplicationWouldRun) {
  const std::filesystem::path folder = std::filesystem::path(std::getenv("HOME")) / ".local/share/applications";
  std::filesystem::create_directories(folder);
  const auto write = [&](const std::string& name, const std::string& more) {
    std::ofstream(folder / (name + ".desktop")) << "[Desktop Entry]\nType=Application\nName=" << name << "\n" << more;
  };
  write("early", "Exec=id %u\n");
  std::this_thread::sleep_for(std::chrono::milliseconds(20));  // the disk's clock is a coarse one
  const std::unique_ptr<Apps> later = makeApps(*windows, [] { return false; });
  EXPECT_EQ(later->newCommand("desktop.early"), std::nullopt) << "it was there before";
  EXPECT_EQ(later->newCommand("org.xfce.mousepad"), std::nullopt) << "the system's";
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
  write("early", "Exec=sh -c 'id'\n");
  write("placed", "Exec=sh run\nPath=/srv\n");
  write("org.bus.One", "Exec=id\nDBusActivatable=true\n");
  EXPECT_EQ(later->newCommand("desktop.early"), "sh -c 'id'");
  EXPECT_EQ(later->newCommand("desktop.placed"), "cd /srv && sh run");
  EXPECT_EQ(later->newCommand("org.bus.One"), "(gio launch " + (folder / "org.bus.One.desktop").string() + ")");
  EXPECT_EQ(later->newCommand("desktop.debian-uxterm"), std::nullopt);
  for (const char* name : {".bashrc", ".bash_completion", ".config/fish/conf.d/a.fish"}) {
    const std::filesystem::path start = std::filesystem::path(std::getenv("HOME")) / name;
    std::filesystem::create_directories(start.parent_path());
    std::ofstream(start) << "id\n";
    EXPECT_EQ(later->newCommand("desktop.debian-uxterm"), ". " + start.string() + "; uxterm");
    EXPECT_EQ(later->newCommand("org.xfce.mousepad"), std::nullopt);
    std::filesystem::remove(start);
  }
  for (const char* name : {"early", "placed", "org.bus.One"}) {
    std::filesystem::remove(folder / (std::string(name) + ".desktop"));
  }
}

TEST_F(AppsTest, KnowsWhatRuns) {
  TestApp mousepad("mousepad"), calculator("gnome-calculator"), dialog("zenity", {"--entry"});
  for (TestApp* each : {&calculator, &dialog, &mousepad}) windows->raise(each->window().number);
  App front{.pid = mousepad.pid(), .id = "org.xfce.mousepad", .name = "Mousepad", .regular = true, .isVouched = true};
  EXPECT_EQ(apps->front(), front);
  EXPECT_EQ(apps->running().front(), front);
  EXPECT_EQ(apps->withId("org.gnome.Calculator")->pid, calculator.pid());
  EXPECT_EQ(apps->withId("org.example.None"), std::nullopt);
  EXPECT_EQ(Base::lower(apps->ofPid(dialog.pid())->name), "zenity") << "not installed as an application";
  const std::string id = apps->ofPid(dialog.pid())->id;
  EXPECT_EQ(id, "pid " + std::to_string(dialog.pid()));
  EXPECT_EQ(apps->withId(id)->pid, dialog.pid());
  EXPECT_EQ(apps->ofPid(getppid()), std::nullopt);
  locked = true;
  EXPECT_EQ(apps->front()->id, "com.apple.loginwindow");
}

/// The person may be at work again by then. Of the two programs this one waits for the manager to give it the keyboard;
/// others fetch it themselves once they are told to, and a busy one may do so late.
TEST_F(AppsTest, WhatDidNotComeToTheFrontDoesNotComeLater) {
  TestApp other("xterm"), theirs("mousepad");
  const uint32_t window = theirs.window().number;
  other.window();  // waits until that is there
  const pid_t manager = windowManager();
  ASSERT_GT(manager, 0);
  // The other one may still come to the front by itself, as it has just started.
  ASSERT_TRUE(eventually([&] {
    if (windows->raise(window) != Code::ok) return false;
    kill(manager, SIGSTOP);  // it is busy
    if (windows->active()->number == window) return true;
    kill(manager, SIGCONT);
    return false;
  }));
  EXPECT_TRUE(apps->activate(other.pid()));
  kill(manager, SIGCONT);
  EXPECT_EQ(windows->keepInView(window, true), Code::ok) << "it has done all that it was asked before";
  const auto input = makeInput();  // the manager hears only then who has the keyboard
  EXPECT_TRUE(eventually([&] { return input->keyboard().window == window; }));
}

TEST_F(AppsTest, OpensActivatesAndQuits) {
  installFields("org.example.Fields", "10 Fields");
  Base::Mailbox<App> fronts;
  auto watch = apps->onFront([&](const App& app) { fronts.put(app); });
  EXPECT_EQ(apps->open("org.example.Fields"), std::nullopt);
  EXPECT_EQ(fronts.take()->name, "10 Fields");
  std::optional<pid_t> fields = apps->withId("org.example.Fields")->pid;
  TestApp mousepad("mousepad");
  EXPECT_EQ(fronts.take()->id, "org.xfce.mousepad");
  EXPECT_EQ(apps->open("org.example.Fields"), std::nullopt);
  EXPECT_EQ(fronts.take()->pid, fields) << "the running one, not another";
  EXPECT_EQ(apps->activate(mousepad.pid()), std::nullopt);
  EXPECT_EQ(fronts.take()->id, "org.xfce.mousepad");

  EXPECT_EQ(apps->askToQuit({.pid = *fields}), std::nullopt);
  EXPECT_TRUE(eventually([&] { return !apps->withId("org.example.Fields"); }));
  EXPECT_EQ(apps->open("10 fields"), "No application 10 fields is installed; there: org.example.Fields (10 Fields)");
  EXPECT_THAT(*apps->open("org.example.None"), testing::HasSubstr(", org.xfce.mousepad (Mousepad)"));
  EXPECT_TRUE(apps->activate(*fields)) << "it is gone";

  EXPECT_EQ(apps->openAddress("fields:x", std::nullopt), std::nullopt);
  EXPECT_TRUE(eventually([&] { return bool(apps->withId("org.example.Fields")); }));
  EXPECT_EQ(apps->askToQuit(*apps->withId("org.example.Fields")), std::nullopt);
  EXPECT_TRUE(apps->openAddress("nobody-opens-this:x", std::nullopt));
}

/// Several agents open pages at once. The desktop's way to files elsewhere spoils the memory then.
TEST(OpenerTest, IsFoundForManyAtOnce) {
  constexpr int asking = 4, times = 3000;
  const std::string address = "http://a.example/", opener = openerOf(address);
  EXPECT_NE(opener, "");
  std::atomic<int> found = 0;
  std::vector<Base::Task> all;
  for (int i = 0; i < asking; i++) {
    all.emplace_back("opener", [&] {
      for (int n = 0; n < times; n++) found += openerOf(address) == opener;
    });
  }
  for (Base::Task& each : all) each.join();
  EXPECT_EQ(found, asking * times);
}

TEST_F(AppsTest, TellsTheApplicationsOfOneProcessApart) {
  const std::string text = "org.xfce.mousepad", sums = "org.gnome.Calculator";
  PlainWindow letter({50, 50, 200, 100}), table({300, 50, 200, 100});
  letter.setText("WM_CLASS", "office" + std::string(1, '\0') + text);
  table.setText("WM_CLASS", "office" + std::string(1, '\0') + sums);
  table.x().synchronise();
  letter.x().synchronise();
  // It came last, and would still get the keyboard after the first was raised.
  ASSERT_TRUE(eventually([&] { return windows->active().value_or(Window()).number == table.number(); }));
  for (const auto& [id, window] : {std::pair(text, &letter), std::pair(sums, &table), std::pair(text, &letter)}) {
    EXPECT_EQ(apps->withId(id)->pid, getpid());
    EXPECT_EQ(apps->open(id), std::nullopt);
    EXPECT_EQ(windows->active()->number, window->number()) << id;
    EXPECT_EQ(apps->windowsOf(*apps->withId(id)), std::vector<uint32_t>{window->number()}) << id;
    EXPECT_EQ(apps->front()->id, id);
  }
}

// Any program can say that its window belongs to another's.
TEST_F(AppsTest, TellsWhoseDialogsOtherProcessesShow) {
  const std::string editor = "org.xfce.mousepad", permission = "com.apple.UserNotificationCenter";
  PlainWindow main({50, 50, 400, 300});
  main.setText("WM_CLASS", "editor" + std::string(1, '\0') + editor);
  main.x().synchronise();
  TestApp stranger("mousepad");
  const std::filesystem::path home = std::getenv("HOME"), portal = home / "xdg-desktop-portal-test",
                              files = home / "nautilus";
  for (const std::filesystem::path& each : {portal, files}) {
    std::filesystem::copy_file("/usr/bin/zenity", each, std::filesystem::copy_options::overwrite_existing);
  }
  struct Case {
    std::string program, dialog;
    uint32_t of;
    std::string id;  ///< missing for a program of its own
  };
  for (const Case& c : std::initializer_list<Case>{{"zenity", "--question", main.number(), editor},
                                                   {"zenity", "--question", stranger.window().number, ""},
                                                   {portal, "--file-selection", stranger.window().number, editor},
                                                   {portal, "--question", main.number(), permission},
                                                   {files, "--question", stranger.window().number, editor}}) {
    SCOPED_TRACE(c.program + " " + c.dialog);
    TestApp dialog(c.program, {c.dialog});
    const uint32_t number = dialog.window().number;
    xcb_change_property(main.x(), XCB_PROP_MODE_REPLACE, number, XCB_ATOM_WM_TRANSIENT_FOR, XCB_ATOM_WINDOW, 32, 1,
                        &c.of);
    constexpr std::string_view role = "GtkFileChooserDialog";  // as that of the desktop's own program says
    if (c.dialog == "--file-selection") {
      xcb_change_property(main.x(), XCB_PROP_MODE_REPLACE, number, main.x().atom("WM_WINDOW_ROLE"), XCB_ATOM_STRING, 8,
                          role.size(), role.data());
    }
    main.x().synchronise();
    const std::string own = "pid " + std::to_string(dialog.pid());
    EXPECT_TRUE(eventually([&] { return apps->ofPid(dialog.pid())->id == (c.id.empty() ? own : c.id); }))
        << apps->ofPid(dialog.pid())->id;
    EXPECT_EQ(apps->ofPid(dialog.pid())->pid, dialog.pid());
    if (c.dialog != "--file-selection") continue;
    // The list that completes a path is a part of it.
    EXPECT_TRUE(eventually([&] {
      windows->raise(number);
      return windows->active().value_or(Window()).number == number;
    }));
    makeInput()->type("/");  // opens the field for the rest
    const auto completes = [&] {
      makeInput()->type("\b\b\b/s");
      return eventually([&] { return std::ranges::count(windows->windows(true), dialog.pid(), &Window::pid) == 2; },
                        std::chrono::seconds(1));
    };
    EXPECT_TRUE(eventually(completes));
    EXPECT_EQ(apps->ofPid(dialog.pid())->id, editor);
  }
}

TEST_F(AppsTest, KnowsAProgramWithManyEntriesByItsOwn) {
  const std::filesystem::path program = std::filesystem::canonical("/proc/self/exe");
  const std::filesystem::path all = std::filesystem::path(std::getenv("HOME")) / ".local/share/applications";
  std::filesystem::create_directories(all);
  const std::filesystem::path page = all / "a-page.desktop";
  std::ofstream(page) << "[Desktop Entry]\nType=Application\nName=A page\nExec=" << program.string() << " page\n";
  PlainWindow window({50, 50, 200, 100});
  for (const std::string& name : {program.filename().string(), std::string("org.example.Whole")}) {
    const std::filesystem::path whole = all / (name + ".desktop");
    std::ofstream(whole) << "[Desktop Entry]\nType=Application\nName=Settings\nExec=" << program.string() << " %U\n";
    EXPECT_EQ(apps->ofPid(getpid()).value_or(App()).name, "Settings") << name;
    std::filesystem::remove(whole);
  }
  std::filesystem::remove(page);
}

TEST_F(AppsTest, OpensWhatWritesAndRunsOn) {
  const std::filesystem::path home = std::getenv("HOME"), data = home / ".local/share";
  std::filesystem::create_directories(data / "applications");
  // What the message bus may start is left to another program.
  for (const std::string kind : {"", "DBusActivatable=true\n"}) {
    std::filesystem::remove(home / "written");
    std::ofstream(data / "applications/org.example.Talker.desktop")
        << "[Desktop Entry]\nType=Application\nName=Talker\n"
        << kind << "Exec=sh -c \"sleep 0.2; echo a; echo b >&2; echo > written\"\n";
    ASSERT_TRUE(eventually([&] { return apps->open("org.example.Talker") == std::nullopt; }));
    EXPECT_TRUE(eventually([&] { return std::filesystem::exists(home / "written"); }))
        << "it starts in the home folder " << kind;
  }
}

TEST_F(AppsTest, TellsThatAProgramEndedAtOnce) {
  const std::filesystem::path folder = std::filesystem::path(std::getenv("HOME")) / ".local/share/applications";
  std::filesystem::create_directories(folder);
  std::ofstream(folder / "org.example.Broken.desktop")
      << "[Desktop Entry]\nType=Application\nName=Broken\nExec=sh -c \"exit 3\"\n";
  // Its window tells nothing of its desktop file.
  std::ofstream(folder / "org.example.Mask.desktop")
      << "[Desktop Entry]\nType=Application\nName=Mask\nExec=xterm -class Other -n other -T other\n";
  ASSERT_TRUE(eventually([&] { return apps->open("org.example.Mask") == std::nullopt; }));
  EXPECT_TRUE(eventually([&] { return bool(apps->withId("org.example.Mask")); }));
  EXPECT_EQ(apps->open("org.example.Broken"), "The application ended at once, with status 3; its program is sh");
  EXPECT_EQ(apps->askToQuit(*apps->withId("org.example.Mask")), std::nullopt);
}

/// Some hand the file over to the first one of theirs, and call that a failure.
TEST_F(AppsTest, LeavesOpenWhetherARunningProgramTookAFile) {
  const std::filesystem::path folder = std::filesystem::path(std::getenv("HOME")) / ".local/share/applications";
  std::filesystem::create_directories(folder);
  std::ofstream(folder / "org.example.Once.desktop")
      << "[Desktop Entry]\nType=Application\nName=Once\n"
      << "Exec=sh -c \"mkdir once || exit 3; exec xterm -class Other -n other -T other\" sh %U\n";
  ASSERT_TRUE(eventually([&] { return apps->open("org.example.Once") == std::nullopt; }));
  EXPECT_TRUE(eventually([&] { return bool(apps->withId("org.example.Once")); }));
  EXPECT_THAT(apps->openAddress("file:///tmp/a", "org.example.Once").value_or(""),
              testing::HasSubstr("may have opened"));
  EXPECT_EQ(apps->askToQuit(*apps->withId("org.example.Once")), std::nullopt);
  std::filesystem::remove(Base::homeFolder() / "once");
}

TEST(Start, ReadsCommandsOfDesktopFiles) {
  const Opening two{{"file:///a%20b", "https://x.org/?a=1"}, "Name"}, none{{}, "Name"};
  using Command = std::vector<std::string>;
  EXPECT_EQ(commandOf("app %U", two), (Command{"app", "file:///a%20b", "https://x.org/?a=1"}));
  EXPECT_EQ(commandOf("app --open=%f", two), (Command{"app", "--open=/a b"}));
  EXPECT_EQ(commandOf("\"my app\" 100%% %i -c %c", two),
            (Command{"my app", "100%", "-c", "Name", "/a b", "https://x.org/?a=1"}))
      << "it keeps no place for them";
  EXPECT_EQ(commandOf("app %F \"\"", none), (Command{"app", ""}));
}

TEST_F(AppsTest, ListsWhatIsInstalled) {
  installFields("fields", "9 Fields");
  installFields("org.example.Fields", "10 Fields");
  std::vector<App> all = apps->installed();
  auto place = [&](std::string_view name) {
    return std::find_if(all.begin(), all.end(), [&](const App& each) { return each.name == name; });
  };
  ASSERT_LT(place("9 Fields"), place("10 Fields"));
  ASSERT_LT(place("10 Fields"), place("Mousepad"));
  ASSERT_NE(place("Mousepad"), all.end());
  EXPECT_EQ(place("9 Fields")->id, "desktop.fields");
  EXPECT_EQ(place("Mousepad")->id, "org.xfce.mousepad");
  auto icon = apps->icon("desktop.fields", 32);
  ASSERT_TRUE(icon);
  EXPECT_EQ(icon->width(), 32);
  EXPECT_TRUE(apps->icon("org.xfce.mousepad", 128));
  EXPECT_FALSE(apps->icon("org.example.None", 32));

  auto browser = apps->browser({"com.google.Chrome", "org.chromium.Chromium"});
  ASSERT_TRUE(browser);
  EXPECT_EQ(browser->path, "/usr/bin/chromium");
  EXPECT_EQ(browser->folder, "/usr/lib/chromium");
  EXPECT_GT(std::stoi(browser->version.value()), 100);
}

/// As KDE's prompt for passwords does; to anybody but its user each program is such a one.
TEST(Identity, NamesAProgramThatKeepsItsFileToItself) {
  const auto isNamed = [] {
    constexpr uid_t nobody = 65534;
    if (getuid() == 0 && setresuid(nobody, nobody, nobody) != 0) return false;
    std::error_code refused;
    const std::string file = std::filesystem::read_symlink("/proc/1/exe", refused);
    const std::string command = Base::readFile("/proc/1/cmdline").value_or("");
    return file.empty() && !command.empty() && programOf(1) == command.c_str();
  };
  EXPECT_EXIT(std::exit(isNamed() ? 0 : 1), testing::ExitedWithCode(0), "");
}

TEST(Ids, HaveADotAndNameTheProgramsThatAskThePerson) {
  EXPECT_EQ(idOfDesktopFile("org.xfce.mousepad"), "org.xfce.mousepad");
  EXPECT_EQ(idOfDesktopFile("vim"), "desktop.vim");
  EXPECT_EQ(idOfDesktopFile("google-chrome"), "com.google.Chrome");
  EXPECT_EQ(idOfPrompt("pinentry-gnome3"), "com.apple.SecurityAgent");
  EXPECT_EQ(idOfPrompt("xdg-desktop-portal-gtk"), "com.apple.UserNotificationCenter");
  EXPECT_EQ(idOfPrompt("mousepad"), "");
}
