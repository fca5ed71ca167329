#include "PlimProtocol/Messages/Browser.h"

#include <gtest/gtest.h>

#include <cmath>

#include "PlimProtocol/Messages/Fill.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/PointerShow.h"

using namespace PlimProtocol;
using namespace PlimProtocol::PointerShow;
using Kind = BrowserPointer::Kind;

namespace {

TEST(BrowserView, HasTheBytesOfTheWire) {
  const std::string bytes("\2ab\0\0j", 6);
  EXPECT_EQ(BrowserView::decode(bytes), (BrowserView{"ab", "", "j"}));
  EXPECT_EQ((BrowserView{"ab", "", "j"}.encoded()), bytes);
  for (size_t cut = 0; cut < bytes.size(); cut++) EXPECT_FALSE(BrowserView::decode(bytes.substr(0, cut))) << cut;
  EXPECT_FALSE(BrowserView::decode(std::string("\1\xff\0\0j", 5)));
  EXPECT_EQ(BrowserView::decode(BrowserView{std::string(300, 't'), "u", "j"}.encoded())->tab.size(), 255u);
}

TEST(TabTurn, IsOverWithoutATab) { EXPECT_EQ(JSONWire::encode(TabTurn()), "{}"); }

TEST(FillTarget, LeavesOutWhatItDoesNotKnow) {
  EXPECT_EQ(JSONWire::encode(FillTarget()), R"({"filled":false,"mark":"","names":[],"secure":false})");
}

TEST(PointerShow, DrawsEachStep) {
  const Point here{0.1, 0.7};
  const auto near = [](double a, double b) { return std::abs(a - b) < 1e-9; };
  const std::vector<Beat> click = beats({.kind = Kind::click, .x = 0.4, .y = 0.3}, here);
  ASSERT_EQ(click.size(), 3u);
  EXPECT_TRUE(near(std::get<Glide>(click[0]).over, 0.43));
  EXPECT_EQ(click[1], Beat(Press{1, false}));
  EXPECT_EQ(click[2], Beat(Hold{0.12}));
  EXPECT_EQ(beats({.kind = Kind::hover, .x = 1.5, .y = -0.2}, std::nullopt), (std::vector<Beat>{Glide{1, 0, 0}}));
  EXPECT_EQ(beats({.kind = Kind::hover, .x = 1, .y = 1}, Point{0, 0}), (std::vector<Beat>{Glide{1, 1, 0.7}}));
  for (const BrowserPointer& step :
       {BrowserPointer{.kind = Kind::scroll, .x = 1}, {.kind = Kind::drag, .x = 1, .y = 1}}) {
    EXPECT_TRUE(beats(step, here).empty());
  }
  for (auto [count, keys] : {std::pair<std::optional<int64_t>, int64_t>(std::nullopt, 1), {0, 1}, {5, 5}}) {
    EXPECT_EQ(beats({.kind = Kind::type, .count = count}, here)[0], Beat(Keys{keys}));
  }
  EXPECT_EQ(beats({.kind = Kind::doubleClick, .x = 0, .y = 0}, here)[1], Beat(Press{2, false}));
  EXPECT_EQ(beats({.kind = Kind::rightClick, .x = 0, .y = 0}, here)[1], Beat(Press{1, true}));
  const std::vector<Beat> drag =
      beats({.kind = Kind::drag, .x = 0.2, .y = 0.7, .toX = 0.8, .toY = 0.7}, Point{0.5, 0.7});
  EXPECT_TRUE(near(std::get<Glide>(drag[0]).over, 0.33) && near(std::get<Glide>(drag[2]).over, 0.33));
}

TEST(PointerShow, TellsWhenStepsAreDue) {
  std::vector<double> due;
  for (const auto& [at, step] : script(tutorials().at(0).steps)) due.push_back(std::round(at * 10) / 10);
  EXPECT_EQ(due, (std::vector<double>{0.4, 1.4, 2.2, 3.6, 4.8, 6.2, 7.6}));
  EXPECT_EQ(script({{.after = -1}})[0].first, 0);
}

}  // namespace
