#include "Fakes/BrowserBench.h"
#include "Fakes/Eventually.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class DownloadsTest : public BrowserBench::PrivateBrowserTest {
 protected:
  DownloadsTest() { rules.download = PlimCore::DownloadRule::save; }

  std::vector<std::string> notes() { return browser->focus("m1")->notes; }
  /// Each result tells what happened since the one before.
  bool hears(
      const std::string& text, const std::function<void()>& step = [] {}) {
    return eventually([&] {
      step();
      for (const std::string& each : notes()) heard.push_back(each);
      return std::ranges::any_of(heard, [&](const std::string& each) { return each.find(text) != std::string::npos; });
    });
  }

  std::vector<std::string> heard;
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
  // The file may begin to come after the press has been answered.
  EXPECT_TRUE(hears("download \"small.bin\": the person was asked on their devices and has not answered",
                    [&] { click("Go on"); }));
  EXPECT_EQ(browser->focus("m1")->window, "on");
}

/// A page that starts them without end holds up neither its agent nor the person.
TEST_F(DownloadsTest, AskAboutAFewAtOnce) {
  rules.download = PlimCore::DownloadRule::ask;
  ponders = true;
  serve("/small.bin", "bytes");
  show(R"html(<button onclick="this.textContent = 'Off'; for (let n = 0; n < 30; n++) setTimeout(() => {
    const a = document.createElement('a'); a.href = 'small.bin'; a.download = 'n' + n + '.bin'; a.click() },
    60 * n)">Go</button>)html");
  const auto began = std::chrono::steady_clock::now();
  click("Go");
  EXPECT_TRUE(hears("did not get them"));
  click("Off");
  EXPECT_LT(std::chrono::steady_clock::now() - began, std::chrono::seconds(50));
  EXPECT_LE(asked, 5);
  ponders = false;
}

TEST_F(DownloadsTest, TellWhenTheyBreakOff) {
  WebServer broken([](const auto&) {
    return WebServer::Answer{.body = std::string(99'000, 'x'),
                             .headers = {{"Content-Type", "application/zip"}, {"Content-Length", "9000000"}}};
  });
  show("<a href='" + broken.address() + "/all.zip'>Get</a>");
  click("Get");
  EXPECT_TRUE(hears("was not saved")) << testing::PrintToString(heard);
  EXPECT_THAT(heard, testing::Each(testing::Not(HasSubstr("download saved"))));
}

TEST_F(DownloadsTest, TellWhenTheBrowserEndedBefore) {
  WebServer slow([](const auto&) {
    return WebServer::Answer{.body = std::string(99'000, 'x'),
                             .headers = {{"Content-Type", "application/zip"}, {"Content-Length", "9000000"}},
                             .promisesMore = true};
  });
  show("<a href='" + slow.address() + "/all.zip'>Get</a>");
  click("Get");
  EXPECT_TRUE(hears("downloading to")) << testing::PrintToString(heard);
  kill(process(), SIGKILL);
  ASSERT_TRUE(eventually([&] { return browser->list().empty(); }));
  show("<p>again</p>");
  EXPECT_THAT(notes(), ElementsAre("the download for \"all.zip\" was not saved: the browser ended"));
  EXPECT_TRUE(std::filesystem::is_empty(folder / "browser-downloads"));
}

}  // namespace
