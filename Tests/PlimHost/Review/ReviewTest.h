#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "Fakes/FakeClock.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Review/ReviewComments.h"
#include "PlimHost/Review/ReviewDevices.h"

/// A host's comments and linked devices in a folder of their own, and its log.
struct ReviewTest : testing::Test {
  std::vector<PlimCore::PinComment> filed() { return file.board().all(); }
  std::vector<std::string> logged() {
    std::lock_guard hold(lock);
    return std::exchange(lines, {});
  }

  const Base::Path folder = Base::homeFolder() / "plim-review";
  const std::shared_ptr<void> removed{nullptr, [this](void*) { std::filesystem::remove_all(folder); }};  // ends last
  std::mutex lock;
  std::vector<std::string> lines;  // guarded by lock
  std::function<void()> whenLogged = [] {};
  const std::function<void(const std::string&)> log = [this](const std::string& line) {
    std::lock_guard hold(lock);
    lines.push_back(line);
    whenLogged();
  };
  FakeClock clock;
  FakeClock wall{1'700'000'000.5};
  PlimCore::Policy policy;
  plim_host::CommentFile file{folder, {policy, clock, wall, log}};
  plim_host::ReviewComments comments{file, wall, log};
  plim_host::ReviewDevices devices{folder};
};
