#pragma once

#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <vector>

/// What a sub-command wrote and how it ended.
struct Said {
  int status;
  std::string out = {}, err = {};

  bool holds(std::string_view part) const { return out.find(part) != std::string::npos; }
};

inline Said say(int (*command)(const std::vector<std::string>&), const std::vector<std::string>& arguments) {
  testing::internal::CaptureStdout();
  testing::internal::CaptureStderr();
  Said said{.status = command(arguments)};
  said.out = testing::internal::GetCapturedStdout();
  said.err = testing::internal::GetCapturedStderr();
  return said;
}
