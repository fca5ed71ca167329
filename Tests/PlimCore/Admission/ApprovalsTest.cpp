#include "PlimCore/Admission/Approvals.h"

#include <gtest/gtest.h>

#include "PlimCore/Browser/AskChoice.h"
#include "PlimCore/Browser/BrowserSettings.h"
#include "PlimCore/Shell/ShellSettings.h"

using namespace PlimCore;

TEST(Approvals, PassOnlyWhatThePersonChose) {
  using enum CardNeed;
  EXPECT_FALSE(AutoApprove::takes(yes, AutoApproval::off, false));
  EXPECT_TRUE(AutoApprove::takes(yes, AutoApproval::askSecrets, false));
  EXPECT_FALSE(AutoApprove::takes(valueOut, AutoApproval::askSecrets, false));
  EXPECT_TRUE(AutoApprove::takes(valueOut, AutoApproval::handsOnly, false));
  EXPECT_FALSE(AutoApprove::takes(yes, AutoApproval::handsOnly, true));
}

TEST(Approvals, PressTheFirstAnswerThatGoesOn) {
  auto answer = [](PageAnswer its) { return AskChoice::answering(its); };
  AskChoice decline{AskChoice::Kind::decline, {}};
  EXPECT_EQ(AutoApprove::block(std::vector{decline, answer(PageAnswer::follow), answer(PageAnswer::accept)}),
            (AutoAnswer{CardNeed::yes, 1}));
  EXPECT_EQ(AutoApprove::block(std::vector{answer(PageAnswer::dismiss), decline}), std::nullopt);
}

TEST(Approvals, ReadTheirFile) {
  auto read = [](const char* text) { return Base::fromJSON<ApprovalSettings>(Base::JSON::parse(text)).auto_; };
  EXPECT_EQ(read("{}"), AutoApproval::off);
  EXPECT_EQ(read(R"({"auto": "hands_only", "more": 1})"), AutoApproval::handsOnly);
  EXPECT_THROW(read(R"({"auto": "handsOnly"})"), Base::JSONError);
}

TEST(AgentTrust, IsRecognisedByWhatItSets) {
  ShellSettings shell{ShellMode::off, ShellMode::list, {"git"}};
  ApprovalSettings approvals{AutoApproval::handsOnly};
  BrowserSettings browser;
  browser.ads = false;
  for (AgentTrust trust : {AgentTrust::careful, AgentTrust::trusting}) {
    apply(trust, shell, approvals, browser);
    EXPECT_EQ(trustOf(shell, approvals, browser), trust);
  }
  EXPECT_EQ(shell, (ShellSettings{ShellMode::all, ShellMode::all, {"git"}}));
  EXPECT_TRUE(browser.remote && !browser.ads);
  approvals.auto_ = AutoApproval::handsOnly;
  EXPECT_EQ(trustOf(shell, approvals, browser), AgentTrust::custom);
}
