#include "PlimFill/Fill/FillRequest.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace PlimFill {
namespace {

using testing::ElementsAre;
using testing::StartsWith;
using testing::ThrowsMessage;
using Failed = FillRequest::Failed;

/// Replies in their order; the asks as they came.
struct FillRequestTest : testing::Test {
  FillRequest request(FillWish wish) {
    return {std::move(wish), [this](const FillAsk& ask) {
              asks.push_back(Base::toJSON(ask).encoded());
              if (replies.empty()) throw std::runtime_error("nobody");
              FillReply reply = replies.front();
              replies.erase(replies.begin());
              return reply;
            }};
  }
  std::vector<FillReply> replies;
  std::vector<std::string> asks;
  const FillEntry shop{.name = "shop", .account = "me"};
  const FillEntry key{.name = "shop", .credential = Base::Data{"id"}};
};

TEST_F(FillRequestTest, FillsWhatWasChosen) {
  replies = {{FillReply::Entry{shop}}, {FillReply::Code{"123456"}}, {FillReply::Password{"me", "pw"}}};
  const FillRequest filling = request({FillWish::Record{"shop", true}});
  const auto offer = std::get<FillRequest::Offer>(filling.start());
  ASSERT_EQ(offer.chosen, shop);
  EXPECT_EQ(filling.take(*offer.chosen), (FillReply{FillReply::Code{"123456"}}));
  EXPECT_THAT([&] { filling.take(shop); }, ThrowsMessage<Failed>("Nothing was filled"));
  EXPECT_THAT([&] { filling.take(shop); },
              ThrowsMessage<Failed>(StartsWith("Nothing was filled: plim on this computer could not")));
  EXPECT_THAT(asks, ElementsAre(R"({"entry":{"_0":"shop"}})", R"({"code":{"_0":"shop"}})", R"({"code":{"_0":"shop"}})",
                                R"({"code":{"_0":"shop"}})"));
}

TEST_F(FillRequestTest, SignsWithPasskeysAndFillsPasswordsBeside) {
  replies = {{FillReply::List{{.passkeys = {key}, .fit = {shop}}}},
             {FillReply::Assertion{}},
             {FillReply::Password{"me", "pw"}}};
  const FillRequest filling = request({FillWish::Passkey{"a.com", {}, {"hash"}, {"https://a.com"}, {}}});
  EXPECT_EQ(std::get<FillRequest::Offer>(filling.start()).chosen, std::nullopt);
  EXPECT_EQ(filling.take(key), (FillReply{FillReply::Assertion{}}));
  EXPECT_EQ(filling.take(shop), (FillReply{FillReply::Password{"me", "pw"}}));
  const FillRequest signing = request({FillWish::Passkey{"a.com", {}, {"hash"}, {"https://a.com"}, "shop"}});
  EXPECT_THAT([&] { signing.take(shop); }, ThrowsMessage<Failed>("This passkey was not found in shop"));
}

TEST_F(FillRequestTest, KeepsNewPasskeys) {
  FillWish::Register wish{{"a.com", "me", {"u"}}, {"hash"}, {{"old"}}, {-8, -7}};
  replies = {{FillReply::List{{.passkeys = {key}}}}};
  EXPECT_TRUE(std::holds_alternative<FillRequest::Excluded>(request({wish}).start()));
  replies = {{FillReply::List{}}, {FillReply::Entry{shop}}, {FillReply::Refused{"no"}}};
  const FillRequest filling = request({wish});
  EXPECT_EQ(std::get<FillRequest::Saving>(filling.start()).home, "shop");
  EXPECT_THAT([&] { filling.save(); }, ThrowsMessage<Failed>("The passkey was not saved: no"));
  wish.algorithms = {-257};
  EXPECT_THAT([&] { request({wish}).start(); }, ThrowsMessage<Failed>(StartsWith("This site does not take")));
}

}  // namespace
}  // namespace PlimFill
