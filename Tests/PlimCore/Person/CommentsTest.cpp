#include <gtest/gtest.h>
#include <cmath>

#include <thread>

#include "PlimCore/Person/PinComments.h"
#include "PlimCore/Person/PinPicture.h"
#include "PlimCore/Person/PlimNeeds.h"
#include "PlimCore/Person/ReviewLink.h"
#include "PlimCore/Settings/Policy.h"

namespace PlimCore {
namespace {

PinComment saved(std::string id, std::optional<std::string> picture = {}) {
  PinComment comment{.id = std::move(id), .text = "text"};
  comment.picture = std::move(picture);
  return comment;
}

std::string ids(const std::vector<PinComment>& comments) {
  std::string ids;
  for (const PinComment& each : comments) ids += each.id + " ";
  return ids;
}

template <class Call>
std::string failure(Call call) {
  try {
    call();
    return "none";
  } catch (const std::runtime_error& error) {
    return error.what();
  }
}

TEST(PinComment, IsWrittenAndReadAsItWas) {
  std::string text = R"({"at":1.5,"id":"c1","point":{"x":1,"y":2},"state":"open","text":"a"})";
  auto comment = Base::fromJSON<PinComment>(Base::JSON::parse(text));
  EXPECT_EQ(Base::toJSON(comment).encoded(), text);
  for (const char* wrong : {R"({"at":1,"id":"c1","point":{"x":1,"y":2},"state":"new","text":"a"})",
                            R"({"at":1,"id":"c1","point":{"x":1,"y":2},"place":"web","state":"open","text":"a"})",
                            R"({"at":1,"id":"c1","state":"open","text":"a"})"}) {
    EXPECT_THROW(Base::fromJSON<PinComment>(Base::JSON::parse(wrong)), Base::JSONError) << wrong;
  }
  EXPECT_EQ((PinScreen{"Settings", std::vector<std::string>{"Form", "Toggle"}}.said()), "Settings · Form, Toggle");
  EXPECT_EQ((PinScreen{"Settings", std::vector<std::string>()}.said()), "Settings");
}

TEST(PinDrop, BecomesADraftWhenItHasWords) {
  auto drop = Base::fromJSON<PinDrop>(Base::JSON::parse(
      R"({"text":" fix this\n","point":{"x":1,"y":2},"picture":"iVBORw==","device":"","screens":[],"system":{}})"));
  EXPECT_EQ(drop.picture->bytes, "\x89PNG");
  PinDraft draft = drop.draft().value();
  EXPECT_EQ(draft.text, "fix this");
  EXPECT_EQ(draft.place, PinPlace::app);
  EXPECT_EQ(draft.device, "");
  EXPECT_FALSE(draft.screens || draft.system || draft.picture);
  drop.text = " \n ";
  EXPECT_FALSE(drop.draft());
}

TEST(PinComments, NumbersKeepsAndDrops) {
  std::vector<std::string> told;
  PinComments book(2, {saved("c3"), saved("c7", "old.png"), saved("x12"), saved("c"), saved("cabc")},
                   {.save = [&](const auto& all) { told.push_back(ids(all)); },
                    .dropped = [&](const auto& pictures) { told.push_back(pictures.at(0)); }});
  EXPECT_EQ(ids(book.all()), "c3 c7 ");
  EXPECT_TRUE(told.empty());
  EXPECT_EQ(book.add({.text = "new"}, 5).id, "c13");
  EXPECT_EQ(told, (std::vector<std::string>{"old.png", "c13 c3 "}));
  EXPECT_EQ(ids(book.open()), "c3 c13 ");

  PinComments none(0);
  EXPECT_EQ(none.add({.text = "a"}, 1).id, "c1");
  EXPECT_TRUE(none.all().empty());
}

TEST(PinComments, AreAnswered) {
  PinComments book(10, {saved("c1")});
  EXPECT_EQ(book.answer("c1", " done \n", 7).answer, "done");
  EXPECT_EQ(book.answer("c1", "again", 8).answeredAt, 8);
  EXPECT_TRUE(book.open().empty());
  EXPECT_EQ(failure([&] { book.answer("c9", "  ", 1); }), "answer is empty");
  EXPECT_EQ(failure([&] { book.answer("c99", "x", 1); }), "no comment c99; call comments for the ids");
}

/// Two changes at once: the file must not end up with the older list.
TEST(PinComments, SavesInTheOrderOfTheChanges) {
  std::vector<PinComment> last;
  PinComments* self = nullptr;
  PinComments book(1000, {}, {.save = [&](const auto& all) {
                     last = all;
                     EXPECT_GE(self->all().size(), all.size());  // a hook may read
                   }});
  self = &book;
  std::vector<std::jthread> threads;
  for (int i = 0; i < 8; i++) {
    threads.emplace_back([&] {
      for (int n = 0; n < 50; n++) book.add({.text = "x"}, 1);
    });
  }
  threads.clear();
  EXPECT_EQ(last, book.all());
  EXPECT_EQ(last.size(), 400u);
  EXPECT_EQ(last.front().id, "c400");
}

TEST(PlimNeeds, AreFiledAndClosed) {
  const Policy policy;
  NeedDraft draft{.client = "C", .door = AgentDoor::remote, .doing = " ", .blocked = "", .need = "n"};
  EXPECT_EQ(draft.refusal(policy), "doing is empty");
  draft.doing = draft.blocked = "x";
  draft.need = std::string(1499, ' ') + "é";
  EXPECT_EQ(draft.refusal(policy), std::nullopt);
  draft.need += " ";
  EXPECT_EQ(draft.refusal(policy), "need is over 1500 characters");

  std::vector<PlimNeed> kept;
  PlimNeeds needs(2, {}, [&](const auto& all) { kept = all; });
  needs.add(draft, 1);
  needs.add(draft, 2);
  PlimNeed third = needs.add(draft, 3);
  EXPECT_EQ(third.id, "n3");
  EXPECT_EQ(kept.size(), 2u);
  EXPECT_EQ(needs.close("n2", " it is there ", 4).answer, "it is there");
  EXPECT_EQ(needs.open(), std::vector{third});
  EXPECT_EQ(failure([&] { needs.close("n1", "x", 1); }), "no need n1; report_need without doing lists the ids");

  EXPECT_EQ(Base::fromJSON<std::vector<PlimNeed>>(Base::JSON::parse(Base::toJSON(kept).encoded())), kept);
}

TEST(PinPicture, ShowsTheElementOrTheSurroundings) {
  const Policy policy;
  const std::pair<std::optional<PinRect>, PinRect> cases[] = {
      {PinRect{500, 300, 100, 40}, {470, 240, 160, 160}},
      {PinRect{200, 100, 700, 500}, {176, 76, 748, 548}},
      {PinRect{0, 0, 852, 10}, {-24, -75, 900, 160}},
      {PinRect{0, 0, 853, 10}, {800, 300, 400, 400}},
      {std::nullopt, {800, 300, 400, 400}},
      {PinRect{0, 0, NAN, 1}, {800, 300, 400, 400}},
  };
  for (const auto& [element, region] : cases) {
    EXPECT_EQ(PinPicture::region({1000, 500}, element, policy), region);
  }
}

TEST(PinMark, LiesWhereThePersonPointed) {
  const Policy policy;
  PinComment comment{.id = "c1", .point = {1000, 500}};
  EXPECT_EQ(PinMark::place(comment, {800, 800}, policy), (PinPoint{0.5, 0.5}));
  EXPECT_TRUE(PinMark::place(comment, {800, 790}, policy));
  EXPECT_FALSE(PinMark::place(comment, {800, 780}, policy));
  EXPECT_FALSE(PinMark::place(comment, {0, 0}, policy));
  comment.element = PinnedElement{.role = "AXButton", .frame = PinRect{500, 300, 100, 40}};
  EXPECT_FALSE(PinMark::place(comment, {160, 160}, policy));

  std::string png("\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\x06\x20\0\0\x03\xd4", 24);
  EXPECT_EQ(PinMark::sizeOfPNG(png + "more"), (PinMark::Size{1568, 980}));
  EXPECT_EQ(PinMark::sizeOfPNG(png.substr(0, 23)), std::nullopt);
  png[12] = 'J';
  EXPECT_EQ(PinMark::sizeOfPNG(png), std::nullopt);
}

TEST(ReviewCode, IsReadAsPeopleTypeIt) {
  for (const char* text : {"12345678", "1234 5678", " 1234-5678\n", "12345678 ４"}) {
    EXPECT_EQ(ReviewCode::typed(text), ReviewCode{"12345678"}) << text;
  }
  for (const char* text : {"1234567", "123456789", "1234567a", "12345678.", "1234_5678", ""}) {
    EXPECT_EQ(ReviewCode::typed(text), std::nullopt) << text;
  }
  ReviewCode code = ReviewCode::drawn([] { return 0; });
  EXPECT_EQ(code.shown(), "0000 0000");
  EXPECT_EQ(code.seed(), "plim review 00000000");
  EXPECT_EQ(ReviewCode::typed(ReviewCode::drawn().shown())->text.size(), 8u);
}

TEST(ReviewLetter, IsTakenOnce) {
  const Policy policy;
  ReviewNonces seen;
  auto check = [&](int64_t at, const char* nonce, int64_t now) {
    auto refused = checkLetter({.at = at, .nonce = nonce}, now, seen, policy);
    return refused ? Base::textOf(*refused) : "taken";
  };
  EXPECT_EQ(check(399, "a", 1000), "too old");
  EXPECT_EQ(check(1601, "a", 1000), "too old");
  EXPECT_EQ(check(400, "a", 1000), "taken");
  EXPECT_EQ(check(1000, "a", 1600), "sent before");
  EXPECT_EQ(check(1601, "a", 1601), "taken");
  // A device whose clock runs ahead: its letter stays fresh for longer.
  EXPECT_EQ(check(2600, "b", 2000), "taken");
  EXPECT_EQ(check(2600, "b", 3200), "sent before");
  EXPECT_EQ(check(std::numeric_limits<int64_t>::min(), "c", 1000), "too old");
}

}  // namespace
}  // namespace PlimCore
