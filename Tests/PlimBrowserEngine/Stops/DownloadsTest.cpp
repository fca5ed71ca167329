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
  EXPECT_THAT(notes(), ElementsAre(testing::AllOf(HasSubstr("download \"small.bin\""), HasSubstr("has not answered"))));
  click("Go on");
  EXPECT_EQ(browser->focus("m1")->window, "on");
}

/// A page that starts them without end holds up neither its agent nor the person.
TEST_F(DownloadsTest, AskAboutAFewAtOnce) {
  rules.download = PlimCore::DownloadRule::ask;
  ponders = true;
  serve("/small.bin", "bytes");
  show(R"html(<button onclick="this.textContent = 'Off'; for (let n = 0; n < 30; n++) setTimeout(() => {
    const a = document.createElement('a'); a.href = 'small.bin'; a.download = 'n' + n + '.bin'; a.click();
    if (n == 29) document.title = 'all' }, 60 * n)">Go</button>)html");
  const auto began = std::chrono::steady_clock::now();
  click("Go");
  EXPECT_TRUE(eventually([&] { return browser->focus("m1")->window == "all"; }));
  click("Off");
  EXPECT_LT(std::chrono::steady_clock::now() - began, std::chrono::seconds(50));
  EXPECT_LE(asked, 5);
  EXPECT_THAT(notes(), testing::Contains(HasSubstr("did not get them")));
  ponders = false;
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
