#include "PlimCore/SignIn/FocusedInput.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace PlimCore {
namespace {

using testing::ElementsAre;

TEST(FocusedInput, SaysWhyNothingCanBeFilledIn) {
  EXPECT_EQ(fillRefusal("AXComboBox", {}), std::nullopt);
  EXPECT_EQ(fillRefusal("AXStaticText", "AXSecureTextField"), std::nullopt);
  EXPECT_THAT(say(fillRefusal("AXButton", {}).value(), PlimWords::Lang::en), testing::StartsWith("No text field"));
  EXPECT_THAT(say(fillRefusal({}, "AXSecureTextField").value(), PlimWords::Lang::en), testing::StartsWith("First"));
}

TEST(FocusedInput, ReadsAPagesAnswer) {
  using Input = std::optional<FocusedInput>;
  const std::pair<const char*, Input> cases[] = {
      {"password 12", Input({FieldFocus::password, 12})},
      {"text", Input({FieldFocus::text, {}})},
      {" text 4", Input({FieldFocus::text, 4})},
      {"text  4", Input({FieldFocus::text, {}})},
      {"text 5 6", Input({FieldFocus::text, {}})},
      {"other 0", Input({FieldFocus::other, 0})},
      {"Password 3", {}},
      {"frame https://a.com", {}},
      {" ", {}},
  };
  for (const auto& [answer, input] : cases) EXPECT_EQ(FocusedInput::of(answer), input) << answer;
}

TEST(FocusFrame, FindsTheFramesToAsk) {
  EXPECT_EQ(FocusFrame::address("frame https://a.com/in"), "https://a.com/in");
  EXPECT_EQ(FocusFrame::address("frames"), std::nullopt);
  const std::map<std::string, std::string> frames = {
      {"3", "https://a.com/in"}, {"2", "https://a.com/x"}, {"1", "https://b.com/in"}, {"0", "about:blank"}};
  EXPECT_THAT(FocusFrame::matching("https://a.com/in", frames), ElementsAre("3"));
  EXPECT_THAT(FocusFrame::matching("https://a.com/other", frames), ElementsAre("2", "3"));
  EXPECT_THAT(FocusFrame::matching("about:srcdoc", frames), ElementsAre());
}

}  // namespace
}  // namespace PlimCore
