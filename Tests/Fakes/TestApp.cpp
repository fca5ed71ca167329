#include "Fakes/TestApp.h"

#include "Desktop/X11/Clients.h"
#include "Desktop/X11/Properties.h"

TestApp TestApp::own(const std::string& name, std::vector<std::string> arguments, System::Environment more) {
  return TestApp(std::filesystem::canonical("/proc/self/exe").replace_filename(name), std::move(arguments),
                 std::move(more));
}

TestApp TestApp::chromium(const std::string& address, std::vector<std::string> more) {
  std::vector<std::string> arguments = {"--no-sandbox",
                                        "--password-store=basic",
                                        "--disable-gpu",
                                        "--no-first-run",
                                        "--disable-background-networking",
                                        "--disable-dev-shm-usage",
                                        "--hide-crash-restore-bubble"};
  arguments.push_back("--user-data-dir=" + System::ownEnvironment()["HOME"] + "/chromium");
  arguments.insert(arguments.end(), more.begin(), more.end());
  arguments.push_back(address);
  return TestApp("chromium", std::move(arguments));
}

void TestApp::install(const Base::Path& program) {
  const std::string name = program.filename();
  const Base::Path folder = Base::homeFolder() / ".local/share/applications";
  Base::makeFolders(folder, 0700);
  Base::writeFile(folder / (name + ".desktop"),
                  "[Desktop Entry]\nType=Application\nName=" + name + "\nExec=" + program.string() + "\n");
}

void TestApp::forgetUnsaved() { std::filesystem::remove_all(Base::homeFolder() / ".local/share/Mousepad"); }

Desktop::Window TestApp::window(std::string_view title) {
  Desktop::Window found;
  auto windows = Desktop::makeWindows();
  bool came = eventually(
      [&] {
        for (const Desktop::Window& each : windows->windows(true)) {
          if (each.pid != pid() || each.layer != 0 || each.title.value_or("").find(title) == std::string::npos)
            continue;
          found = each;
          return true;
        }
        return false;
      },
      std::chrono::seconds(60));  // a browser takes long on a busy machine
  EXPECT_TRUE(came) << "no window \"" << title << "\" came up";
  return found;
}

System::Launch TestApp::launch(std::string program, std::vector<std::string> arguments, System::Environment more) {
  forgetUnsaved();
  System::Environment environment = System::ownEnvironment();
  for (auto& [name, value] : more) environment[name] = value;
  return {std::move(program), std::move(arguments), std::move(environment)};
}

pid_t windowManager() {
  const std::shared_ptr<Desktop::X11::Connection> x = Desktop::X11::shared();
  const auto check = Desktop::X11::Property(*x, x->root(), "_NET_SUPPORTING_WM_CHECK").number();
  const pid_t manager = check ? Desktop::X11::processesOf(*x, {*check}).front() : 0;
  EXPECT_GT(manager, 0);
  return manager;
}
