#pragma once

#include <gtest/gtest.h>

#include <filesystem>

#include "Base/Files/Files.h"
#include "Desktop/Windows/Windows.h"
#include "Fakes/Eventually.h"
#include "System/Processes/Child.h"

/// A real program on the test desktop. Its end kills it with all that it started.
class TestApp {
 public:
  explicit TestApp(std::string program, std::vector<std::string> arguments = {}, System::Environment more = {})
      : child_(launch(std::move(program), std::move(arguments), std::move(more))) {}

  /// One of Tests/Programs.
  static TestApp own(const std::string& name, std::vector<std::string> arguments = {}, System::Environment more = {}) {
    return TestApp(std::filesystem::canonical("/proc/self/exe").replace_filename(name), std::move(arguments),
                   std::move(more));
  }

  /// With a profile of its own, showing an address.
  static TestApp chromium(const std::string& address, std::vector<std::string> more = {}) {
    std::vector<std::string> arguments = {
        "--no-sandbox",   "--password-store=basic",          "--disable-gpu",
        "--no-first-run", "--disable-background-networking", "--disable-dev-shm-usage"};
    arguments.push_back("--user-data-dir=" + System::ownEnvironment()["HOME"] + "/chromium");
    arguments.insert(arguments.end(), more.begin(), more.end());
    arguments.push_back(address);
    return TestApp("chromium", std::move(arguments));
  }

  /// Lists a program among those of the desktop, so that it has a name that lasts.
  static void install(const Base::Path& program) {
    const std::string name = program.filename();
    const Base::Path folder = Base::homeFolder() / ".local/share/applications";
    Base::makeFolders(folder, 0700);
    Base::writeFile(folder / (name + ".desktop"),
                    "[Desktop Entry]\nType=Application\nName=" + name + "\nExec=" + program.string() + "\n");
  }

  pid_t pid() const { return child_.pid(); }
  System::Child& process() { return child_; }

  /// Waits for a window of it on the screen whose title holds `title`. An empty one when none comes.
  Desktop::Window window(std::string_view title = "") {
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

 private:
  static System::Launch launch(std::string program, std::vector<std::string> arguments, System::Environment more) {
    System::Environment environment = System::ownEnvironment();
    for (auto& [name, value] : more) environment[name] = value;
    return {std::move(program), std::move(arguments), std::move(environment)};
  }

  System::Child child_;
};
