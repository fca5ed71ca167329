#pragma once

#include <filesystem>

#include "System/Processes/Child.h"

/// Runs a disabled test of this program in a process of its own and waits for its end.
inline System::Exit rerun(const std::string& test, System::Environment environment = System::ownEnvironment()) {
  System::Child child({.program = std::filesystem::read_symlink("/proc/self/exe"),
                       .arguments = {"--gtest_also_run_disabled_tests", "--gtest_brief=1", "--gtest_filter=" + test},
                       .environment = std::move(environment),
                       .folder = {},
                       .descriptors = {{1, 1}, {2, 2}}});
  return *child.wait();
}
constexpr System::Exit killed = {.status = 9, .bySignal = true};
