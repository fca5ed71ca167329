#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "PlimCore/Browser/BrowserHands.h"
#include "PlimCore/Browser/BrowserSettings.h"
#include "PlimCore/Browser/HidingRules.h"
#include "PlimCore/Browser/KeptTabs.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Browser/SessionCookies.h"
#include "PlimCore/Settings/Policy.h"

using namespace PlimCore;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

TEST(PlimBrowser, IsNamedAsAnApplication) {
  EXPECT_TRUE(PlimBrowser::names("plim.browser"));
  EXPECT_TRUE(PlimBrowser::names("plim.browser/m3"));
  EXPECT_EQ(PlimBrowser::tab(PlimBrowser::app("m3")), "m3");
  for (const char* other : {"plim.browser/", "plim.browsers", "com.example", ""}) {
    EXPECT_FALSE(PlimBrowser::names(other)) << other;
  }
  EXPECT_FALSE(PlimBrowser::names(std::nullopt));
  EXPECT_EQ(PlimBrowser::tab("plim.browser"), std::nullopt);
}

TEST(BrowserSettings, AMissingMemberKeepsItsDefault) {
  auto read = [](std::string_view json) { return Base::fromJSON<BrowserSettings>(Base::JSON::parse(json)); };
  EXPECT_TRUE(read(R"({"remote":true})").remote);
  EXPECT_EQ(read(R"({"sign_in":"refuse"})").signIn, AskOrRefuse::refuse);
  EXPECT_EQ(read("{}"), BrowserSettings());
  EXPECT_THROW(read(R"({"popup":"save"})"), Base::JSONError);
  BrowserSettings settings;
  settings.signIn = AskOrRefuse::refuse;
  EXPECT_EQ(Base::fromJSON<BrowserSettings>(Base::toJSON(settings)), settings);
}

TEST(BrowserHands, PlacesOfThePictureArePointsOfThePage) {
  BrowserHands::Viewport viewport{1000, 500, 50, 2};
  EXPECT_EQ(BrowserHands::point(0.5, 0.5, viewport), (BrowserHands::Point(250, 100)));
  EXPECT_EQ(BrowserHands::fraction(250, 100, viewport), (BrowserHands::Point(0.5, 0.5)));
  EXPECT_EQ(BrowserHands::point(0.5, 0, viewport), (BrowserHands::Point(250, 0)));
  EXPECT_EQ(BrowserHands::point(1.1, 0.5, viewport), std::nullopt);
  EXPECT_EQ(BrowserHands::point(0.5, 0.5, {0, 500, 0, 1}), std::nullopt);
  EXPECT_EQ(BrowserHands::held(std::nullopt, 0.1, 2), 0.1);
  EXPECT_EQ(BrowserHands::held(5, 0.1, 2), 2);
  EXPECT_EQ(BrowserHands::held(-1, 0.1, 2), 0);
}

TEST(BrowserHands, ACardShowsThePartAroundTheCaptcha) {
  BrowserHands::Viewport viewport{1200, 800, 0, 1};
  EXPECT_EQ(BrowserHands::around(std::vector<BrowserHands::Box>{{10, 10, 20, 20}, {50, 5, 10, 10}, {0, 0, 0, 9}, {1}}),
            (BrowserHands::Box{10, 5, 50, 25}));
  auto part = BrowserHands::focus({540, 380, 120, 40}, viewport, {0.4, 4.0 / 3});
  ASSERT_TRUE(part);
  EXPECT_THAT(*part, ElementsAre(DoubleNear(0.3, 1e-9), DoubleNear(0.275, 1e-9), 0.4, DoubleNear(0.45, 1e-9)));
  EXPECT_EQ(BrowserHands::focus({1300, 0, 10, 10}, viewport, {0.4, 1}), std::nullopt);
  EXPECT_FALSE(BrowserHands::moved(part, part));
  EXPECT_TRUE(BrowserHands::moved(part, std::nullopt));
}

TEST(HidingRules, HidesOnASiteWhatTheListSays) {
  auto rules = std::make_shared<HidingRules>(R"([Adblock Plus 2.0]
! a comment with ##no-rule
||ads.example^
##.ad
##.sponsor
##.gone
#@#.gone
shop.example,~blog.shop.example##.promo
news.example#@#.sponsor
~quiet.example##.banner
shop.example#?#div:-abp-has(.x)
##p:has-text(ad)
##.x{}body{}
)");
  EXPECT_THAT(rules->generic, ElementsAre(".ad", ".sponsor", ".banner"));
  ListNoise noise(rules);
  EXPECT_THAT(noise.styles("www.shop.example"), HasSubstr(".promo{display:none!important}"));
  EXPECT_THAT(noise.styles("blog.shop.example"), Not(HasSubstr(".promo")));
  EXPECT_THAT(noise.styles("news.example"), Not(HasSubstr(".sponsor")));
  EXPECT_THAT(noise.styles("quiet.example"), Not(HasSubstr(".banner")));
}

TEST(KeptTabs, ATabInUseHoldsUpARestart) {
  const Policy policy;
  std::vector<KeptTab> tabs = {{"m1", "https://a.example", 0, false}, {"m2", "https://b.example", 0, true}};
  EXPECT_EQ(KeptTabs::restartWaits(tabs, 3600, policy), std::nullopt);
  std::optional<std::string> text = KeptTabs::restartWaits(tabs, 600, policy);
  ASSERT_TRUE(text);
  EXPECT_THAT(*text, HasSubstr("\n  plim.browser/m2 at https://b.example, used 600 s ago, with typing\nRun it again"));
  EXPECT_THAT(*text, Not(HasSubstr("m1")));
  EXPECT_TRUE(
      text->ends_with("once they are idle (10 min after their last use, 60 with typing), or with --now to "
                      "restart anyway."));
}

TEST(SessionCookies, LiveOnForThirtyDays) {
  EXPECT_THAT(SessionCookies::keep(0, Policy()), HasSubstr("expires_utc = 11647065600000000 "));
}
