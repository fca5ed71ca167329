#include "PlimHost/Browser/BrowserFile.h"

#include <gtest/gtest.h>

using namespace plim_host;

namespace {

std::string outputOf(const std::vector<std::string>& arguments) {
  testing::internal::CaptureStdout();
  EXPECT_EQ(BrowserFile::command(arguments), 0);
  return testing::internal::GetCapturedStdout();
}

TEST(BrowserFileTest, ChangesOneRuleAtATime) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // a fork beside other threads can hang
  BrowserFile::file().remove();
  const std::string path = BrowserFile::file().path();
  EXPECT_EQ(outputOf({}), "local door: on, remote door: off  (" + path +
                              ")\nwhen blocked: captcha ask, sign_in ask, dialog ask, download ask, upload ask, "
                              "permission deny, popup follow, action ask\n");
  EXPECT_FALSE(Base::readFile(path));
  outputOf({"sign_in", "refuse"});
  EXPECT_TRUE(outputOf({"remote", "on"}).ends_with("every site signed in there.\n"));
  PlimCore::BrowserSettings expected;
  expected.remote = true;
  expected.signIn = PlimCore::AskOrRefuse::refuse;
  EXPECT_EQ(BrowserFile::load(), expected);
  for (const std::vector<std::string>& wrong : std::vector<std::vector<std::string>>{
           {"remote"}, {"remote", "maybe"}, {"captcha"}, {"captcha", "save"}, {"signIn", "ask"}}) {
    EXPECT_EXIT(BrowserFile::command(wrong), testing::ExitedWithCode(2), "usage: plim-host browser") << wrong[0];
  }
  EXPECT_EQ(BrowserFile::load(), expected);
}

TEST(BrowserFileTest, NeverWritesOverRulesThatCannotBeRead) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const std::string broken = R"({"captcha":"refuse","upload":"never"})";
  Base::writeFile(BrowserFile::file().path(), broken);
  EXPECT_EXIT(BrowserFile::command({"remote", "on"}), testing::ExitedWithCode(2), "browser.json: ");
  EXPECT_EQ(Base::readFile(BrowserFile::file().path()), broken);
  testing::internal::CaptureStdout();
  for (int look = 0; look < 3; look++) EXPECT_EQ(BrowserFile::load(), PlimCore::BrowserSettings());
  const std::string log = testing::internal::GetCapturedStdout();
  EXPECT_EQ(log.find("browser.json: "), log.rfind("browser.json: ")) << "it is told once, not at each look";
  BrowserFile::file().remove();
}

}  // namespace
