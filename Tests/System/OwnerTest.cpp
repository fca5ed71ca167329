#include <gtest/gtest.h>

#include "Base/Random.h"
#include "System/Owner/OwnerCheck.h"

namespace System {
namespace {

using Outcome = OwnerCheck::Outcome;

struct OwnerTest : testing::Test {
  ~OwnerTest() override { std::filesystem::remove_all(rules); }

  /// By a machine whose only rule is that module.
  Outcome ask(const std::string& module, const std::optional<std::string>& password = {}) {
    Base::writeFile(rules / "plim", "auth required " + module + "\n");
    return OwnerCheck(rules).ask([&] {
      asked = true;
      return password;
    });
  }

  const Base::Path rules = Base::temporaryFolder() / ("pam-" + Base::randomUUID());
  bool asked = false;
};

TEST_F(OwnerTest, FollowsTheMachinesRules) {
  EXPECT_EQ(ask("pam_permit.so"), Outcome::confirmed);
  EXPECT_EQ(ask("pam_deny.so"), Outcome::refused);
  EXPECT_FALSE(asked);
}

TEST_F(OwnerTest, TellsNoFromAWrongPassword) {
  EXPECT_EQ(ask("pam_unix.so nodelay"), Outcome::cancelled);
  EXPECT_TRUE(asked);
  EXPECT_EQ(ask("pam_unix.so nodelay", Base::randomUUID()), Outcome::refused);
}

TEST_F(OwnerTest, TellsAnAccountWithoutAPassword) {
  for (const auto& [told, outcome] : {std::pair("ann NP 2026-01-02 0 99999 7 -1", Outcome::noPassword),
                                      {"ann L 2026-01-02 0 99999 7 -1", Outcome::noPassword},
                                      {"ann P 2026-01-02 0 99999 7 -1", Outcome::refused}}) {
    Base::writeFile(rules / "passwd", std::string("#!/bin/sh\necho ") + told + "\n");
    std::filesystem::permissions(rules / "passwd", std::filesystem::perms::owner_all);
    EXPECT_EQ(ask("pam_unix.so nodelay", "wrong"), outcome) << told;
    EXPECT_EQ(ask("pam_unix.so nodelay"), Outcome::cancelled);
  }
}

}  // namespace
}  // namespace System
