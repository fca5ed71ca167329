#include "PlimProtocol/Messages/Pairing.h"

#include <gtest/gtest.h>

#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/Push.h"

using namespace PlimProtocol;

namespace {

TEST(PairingInvite, IsTheTextOfTheCode) {
  PairingInvite invite{.name = "desk", .host = "ab", .code = "1/2", .addresses = {"10.0.0.2"}, .port = 4433};
  invite.until = Base::Date::since2001(1.5);
  const std::string text =
      R"(plim-pair:{"addresses":["10.0.0.2"],"code":"1\/2","host":"ab","name":"desk","port":4433,"until":1.5,"v":1})";
  EXPECT_EQ(invite.text(), text);
  EXPECT_EQ(PairingInvite::read(text), invite);
  invite.name.reset();
  EXPECT_EQ(invite.text().find("name"), std::string::npos);
  for (const std::string& other : {" " + text, "PLIM-PAIR:" + text.substr(10), std::string("plim-pair:{}"),
                                   std::string(text).replace(text.find("4433"), 4, "70000")}) {
    EXPECT_FALSE(PairingInvite::read(other)) << other;
  }
}

TEST(PairRequest, HidesItsCodeFromLogs) {
  EXPECT_EQ((PairRequest{"secret", "Phone"}.description()), "PairRequest(name: Phone)");
  EXPECT_FALSE(JSONWire::decode<PairResult>(R"({"outcome":"Paired"})"));
}

TEST(PushToken, IsLowerCaseHexadecimal) {
  const auto fits = [](size_t length, char digit) { return PushToken{std::string(length, digit)}.isWellFormed(); };
  EXPECT_TRUE(fits(32, 'a') && fits(200, '0'));
  EXPECT_FALSE(fits(31, 'a') || fits(201, 'a') || fits(64, 'A') || fits(64, ' ') || fits(64, 'g'));
}

TEST(PushRequest, AsksForTheAppWhereItsButtonsDoNotReach) {
  using Kind = PushRequest::Kind;
  using Answers = std::map<std::string, int64_t>;
  EXPECT_EQ(PushRequest::forCard(Answers{{"no", 0}, {"yes", 1}}, 2), Kind::confirm);
  EXPECT_EQ(PushRequest::forCard(Answers{{"no", 0}, {"yes", 1}}, 3), Kind::ask);
  EXPECT_EQ(PushRequest::forCard(Answers{{"no", 0}, {"yes", 1}, {"maybe", 2}}, 3), Kind::ask);
  EXPECT_EQ(PushRequest::forCard(std::nullopt, 0), Kind::confirm);
  EXPECT_EQ(PushRequest::buttons(Kind::confirm, PlimWords::Lang::en).at(2),
            (PushRequest::Button{"always", "Always allow"}));
}

}  // namespace
