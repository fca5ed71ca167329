#include "PlimHost/Approval/ApprovalsFile.h"

#include <gtest/gtest.h>

using namespace plim_host;
using PlimCore::AutoApproval;

TEST(ApprovalsFileTest, AsksWhenInDoubt) {
  auto loaded = [](std::string_view json) {
    Base::writeFile(ApprovalsFile::file().path(), json);
    testing::internal::CaptureStdout();
    AutoApproval choice = ApprovalsFile::load().auto_;
    const std::string log = testing::internal::GetCapturedStdout();
    return std::pair(choice, log.empty() ? "" : log.substr(13));  // without the time
  };
  EXPECT_EQ(loaded(R"({"auto":"hands_only"})"), std::pair(AutoApproval::handsOnly, std::string()));
  EXPECT_EQ(loaded(R"({"auto":"ask_secrets"})"),
            std::pair(AutoApproval::askSecrets, std::string("approvals: auto hands_only -> ask_secrets\n")));
  auto [choice, log] = loaded(R"({"auto":"always"})");
  EXPECT_EQ(choice, AutoApproval::off);
  EXPECT_NE(log.find("; every card asks\n"), std::string::npos);
  EXPECT_EQ(loaded("{}"), std::pair(AutoApproval::off, std::string()));
  ApprovalsFile::file().remove();
}
