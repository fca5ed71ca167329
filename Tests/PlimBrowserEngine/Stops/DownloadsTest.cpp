#include "Fakes/BrowserBench.h"
#include "Fakes/Eventually.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class DownloadsTest : public BrowserBench::PrivateBrowserTest {
 protected:
  DownloadsTest() { rules.download = PlimCore::DownloadRule::save; }

  std::vector<std::string> notes() { return browser->focus("m1")->notes; }
};

TEST_F(DownloadsTest, AreSavedOnceTheirFileIsThere) {
  serve("/small.bin", "bytes");
  show("<a href=/small.bin download>Get</a>");
  click("Get");
  EXPECT_THAT(notes(), ElementsAre(HasSubstr("download saved to")));
  EXPECT_EQ(Base::readFile(Base::homeFolder() / policy.browserDownloads / "small.bin"), "bytes");
}

TEST_F(DownloadsTest, LeaveTheTabToItsAgentWhileNobodyAnswers) {
  rules.download = PlimCore::DownloadRule::ask;
  serve("/small.bin", "bytes");
  show("<a href=/small.bin download>Get</a><button onclick=\"document.title = 'on'\">Go on</button>");
  click("Get");
  EXPECT_THAT(notes(), ElementsAre(testing::AllOf(HasSubstr("download small.bin"), HasSubstr("has not answered"))));
  click("Go on");
  EXPECT_EQ(browser->focus("m1")->window, "on");
}

TEST_F(DownloadsTest, TellWhenTheyBreakOff) {
  WebServer broken([](const auto&) {
    return WebServer::Answer{.body = std::string(99'000, 'x'),
                             .headers = {{"Content-Type", "application/zip"}, {"Content-Length", "9000000"}}};
  });
  show("<a href='" + broken.address() + "/all.zip'>Get</a>");
  click("Get");
  std::vector<std::string> all;
  EXPECT_TRUE(eventually([&] {
    for (const std::string& each : notes()) all.push_back(each);
    return !all.empty() && all.back().find("was not saved") != std::string::npos;
  })) << testing::PrintToString(all);
  for (const std::string& each : all) EXPECT_EQ(each.find("download saved"), std::string::npos) << each;
}

}  // namespace
