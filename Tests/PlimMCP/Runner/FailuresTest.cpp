#include "PlimMCP/Runner/Failures.h"

#include <gtest/gtest.h>

#include "PlimCore/Admission/Lane.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Secrets/SecretErrors.h"
#include "PlimCore/Session/CallTakenBack.h"
#include "PlimMCP/Tools/ToolArguments.h"

using namespace PlimCore;
using namespace PlimMCP;

namespace {

template <class Error>
std::string codeOf(const Error& error) {
  ToolResult result = failure(error);
  EXPECT_TRUE(result.isError);
  return *result.structured["code"]->string();
}

TEST(Failure, EachErrorHasItsCode) {
  using Kind = TargetError::Kind;
  EXPECT_EQ(codeOf(TargetError(Kind::stale, "x")), "stale_snapshot");
  EXPECT_EQ(codeOf(TargetError(Kind::notFound, "x")), "not_found");
  EXPECT_EQ(codeOf(TargetError(Kind::covered, "x")), "covered");
  EXPECT_EQ(codeOf(TargetError(Kind::uncertain, "x")), "uncertain");
  EXPECT_EQ(codeOf(HandsOff("x")), "person_only");
  EXPECT_EQ(codeOf(AgentStopped()), "denied");
  EXPECT_EQ(codeOf(CallTakenBack()), "cancelled");
  EXPECT_EQ(codeOf(PermissionMissing("x")), "permission_missing");
  EXPECT_EQ(codeOf(FocusChanged("x", {}, 0)), "focus_changed");
  EXPECT_EQ(codeOf(NotInFront("x", "y", 0)), "focus_changed");
  EXPECT_EQ(codeOf(PersonActive("x")), "paused_for_human");
  EXPECT_EQ(codeOf(LaneBusy({}, {}, 1)), "busy");
  EXPECT_EQ(codeOf(ArgumentError("x")), "bad_arguments");
  EXPECT_EQ(codeOf(BrowserUnavailable("x")), "browser_unavailable");
  EXPECT_EQ(codeOf(BrowserTabUnnamed(2)), "bad_arguments");
  EXPECT_EQ(codeOf(SecretUnknown({})), "not_found");
  EXPECT_EQ(codeOf(VaultLocked({})), "vault_locked");
  EXPECT_EQ(failure(std::runtime_error("disk full")), ToolResult::failure("failed", "disk full"));
  EXPECT_EQ(failure(BrowserRefused("no")), ToolResult::failure("page_refused", "no"));
  EXPECT_EQ(codeOf(BrowserCovered("x")), "covered");
}

TEST(Failure, OfTheBrowserTellsWhatToDoNext) {
  using End = BrowserBlocked::End;
  BrowserTabLost lost("m3", BrowserTabLost::Why::restarted, "https://a.example/");
  EXPECT_EQ(failure(lost).structured, (JSON{{"code", "stale_snapshot"},
                                            {"app", "plim.browser/m3"},
                                            {"message", lost.what()},
                                            {"browser", "restarted"},
                                            {"page", "https://a.example/"}}));
  EXPECT_FALSE(failure(BrowserTabLost("m3", BrowserTabLost::Why::closed, {})).structured["browser"]);

  Block block{BlockKind::signIn, "https://a.example/in", "A"};
  BrowserBlocked declined(block, {End::Plain::declined});
  EXPECT_EQ(failure(declined).structured, (JSON{{"code", "not_approved"},
                                                {"kind", "sign_in"},
                                                {"url", "https://a.example/in"},
                                                {"asked", true},
                                                {"end", "declined"},
                                                {"next", declined.end.next()},
                                                {"message", declined.what()}}));
  JSON refused = failure(BrowserBlocked(block, {End::Refused{"off"}})).structured;
  EXPECT_EQ(*refused["code"], JSON("blocked"));
  EXPECT_EQ(*refused["asked"], JSON(false));
}

}  // namespace
