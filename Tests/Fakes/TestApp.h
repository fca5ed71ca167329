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
  static TestApp own(const std::string& name, std::vector<std::string> arguments = {}, System::Environment more = {});

  /// With a profile of its own, showing an address.
  static TestApp chromium(const std::string& address, std::vector<std::string> more = {});

  /// Lists a program among those of the desktop, so that it has a name that lasts.
  static void install(const Base::Path& program);

  /// An editor that was killed asks about the text that it had saved by itself, before it shows anything else.
  static void forgetUnsaved();

  pid_t pid() const { return child_.pid(); }
  System::Child& process() { return child_; }

  /// Waits for a window of it on the screen whose title holds `title`. An empty one when none comes.
  Desktop::Window window(std::string_view title = "");

 private:
  static System::Launch launch(std::string program, std::vector<std::string> arguments, System::Environment more);

  System::Child child_;
};

/// The process of the window manager.
pid_t windowManager();
