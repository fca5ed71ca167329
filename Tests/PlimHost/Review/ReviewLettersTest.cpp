#include "PlimHost/Review/ReviewLetters.h"

#include "Desktop/Picture.h"
#include "PlimHost/Review/ReviewTest.h"
#include "PlimReview/ReviewSeal.h"

namespace plim_host {
namespace {

using Base::Data;
using testing::ElementsAre;

/// A linked device, played by its real key.
struct ReviewLettersTest : ReviewTest {
  ReviewLettersTest() { devices.add({Data{phone.publicKey()}, "Phone", "Shop", 1}); }

  PlimCore::ReviewSent sent(const std::string& nonce, double at = 0) const {
    return {{.text = "Too small", .app = "com.example.shop"}, static_cast<int64_t>(wall.since1970() + at), nonce};
  }
  std::string letter(const PlimCore::ReviewSent& sent, const System::P256Key& from, const System::P256Key& sealer) {
    const auto mac = System::P256Key::fromRaw(devices.book().key.bytes);
    const std::string key = PlimReview::ReviewSeal::letterKey(sealer, mac.publicKey());
    return Base::toJSON(PlimCore::ReviewLetter{{from.publicKey()}, {PlimReview::ReviewSeal::seal(sent, key)}})
        .encoded();
  }
  std::string letter(const PlimCore::ReviewSent& sent) { return letter(sent, phone, phone); }

  const System::P256Key phone = System::P256Key::make();
  const System::P256Key stranger = System::P256Key::make();
  ReviewLetters letters{{policy, comments, devices, wall, log}};
};

TEST_F(ReviewLettersTest, BecomeCommentsWithPictures) {
  PlimCore::ReviewSent one = sent("1");
  const Desktop::Picture picture(4, 3);
  one.drop.picture = Data{picture.png().value()};
  one.drop.whole = Data{picture.jpeg(0.8).value()};
  one.drop.element = PlimCore::PinnedElement{.role = "AXButton"};
  EXPECT_EQ(letters.take(letter(one)), R"({"id":"c1"})");
  EXPECT_THAT(logged(), ElementsAre("comment c1 in com.example.shop on Phone AXButton"));
  ASSERT_EQ(filed().size(), 1u);
  const PlimCore::PinComment comment = filed()[0];
  EXPECT_EQ(comment.text, "Too small");
  EXPECT_EQ(comment.at, wall.since1970());
  EXPECT_EQ(file.picture(comment.picture.value()), one.drop.picture->bytes);
  EXPECT_EQ(Desktop::Picture::decoded(file.picture(comment.whole.value()).value())->width(), 4);
  EXPECT_TRUE(file.picture(*comment.whole)->starts_with("\x89PNG"));

  PlimCore::ReviewSent noPicture = sent("2");
  noPicture.drop.picture = Data{"no picture"};
  EXPECT_EQ(letters.take(letter(noPicture)), R"({"id":"c2"})");
  EXPECT_EQ(filed()[0].picture, std::nullopt);
}

TEST_F(ReviewLettersTest, BringInNoPictureOfThisMachine) {
  const Base::Path own = folder / "own.png";
  Base::writeFile(own, Desktop::Picture(4, 3).png().value());
  PlimCore::ReviewSent drawn = sent("1");
  drawn.drop.picture = Data{R"(<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink")"
                            R"( width="4" height="3"><image width="4" height="3" xlink:href=")" +
                            own.string() + R"("/></svg>)"};
  EXPECT_EQ(letters.take(letter(drawn)), R"({"id":"c1"})");
  EXPECT_EQ(filed()[0].picture, std::nullopt);
}

TEST_F(ReviewLettersTest, MayComeAgainWhenTheirCommentCouldNotBeKept) {
  const Base::Path blocked = folder / "comments.json.new";
  std::filesystem::create_directory(blocked);
  EXPECT_EQ(letters.take(letter(sent("1"))), R"({"refused":"the comment could not be kept; send it again"})");
  std::filesystem::remove(blocked);
  EXPECT_EQ(letters.take(letter(sent("1"))), R"({"id":"c2"})");
  EXPECT_EQ(letters.take(letter(sent("1"))), R"({"refused":"sent before"})");
}

TEST_F(ReviewLettersTest, AreRefusedForTheirOwnReason) {
  PlimCore::ReviewSent blank = sent("blank");
  blank.drop.text = " ";
  struct Case {
    std::string letter, why;
  };
  const Case cases[] = {
      {"no letter", "the box does not open"},
      {R"({"from":"?","box":""})", "the box does not open"},
      {letter(sent("a"), stranger, stranger), "not paired"},
      {letter(sent("a"), phone, stranger), "the box does not open"},
      {letter(sent("a", -601)), "too old"},
      {letter(sent("a", 601)), "too old"},
      {letter(blank), "no words"},
      {letter(blank), "sent before"},
  };
  for (const Case& each : cases) {
    EXPECT_EQ(letters.take(each.letter), R"({"refused":")" + each.why + "\"}");
    EXPECT_THAT(logged(), ElementsAre("review: a letter refused, " + each.why));
  }
  const std::string good = letter(sent("b", -600));
  EXPECT_EQ(letters.take(good), R"({"id":"c1"})");
  ReviewDevices again(folder);
  EXPECT_EQ(ReviewLetters({policy, comments, again, wall, log}).take(good), R"({"refused":"sent before"})")
      << "also after a restart";
}

TEST_F(ReviewLettersTest, SayWhenTheDevicesCannotBeRead) {
  const std::string sealed = letter(sent("1"));
  const Base::Path book = folder / "review-devices.json";
  Base::writeFile(book, "{");
  EXPECT_EQ(letters.take(sealed), R"({"refused":"the computer could not read its devices"})");
  EXPECT_EQ(Base::readFile(book), "{");
}

TEST_F(ReviewTest, DevicesKeepTheirFirstKeyAndEachDeviceOnce) {
  const Data key = devices.book().key;
  EXPECT_EQ(key.bytes.size(), 32u);
  devices.add({Data{"a"}, "Phone", "Shop", 1});
  devices.add({Data{"b"}, "Tablet", std::nullopt, 2});
  devices.add({Data{"a"}, "New name", std::nullopt, 3});
  const ReviewBook book = ReviewDevices(folder).book();
  EXPECT_EQ(book.key, key);
  EXPECT_THAT(book.devices, ElementsAre(PlimCore::ReviewDevice{Data{"b"}, "Tablet", std::nullopt, 2},
                                        PlimCore::ReviewDevice{Data{"a"}, "New name", std::nullopt, 3}));
}

}  // namespace
}  // namespace plim_host
