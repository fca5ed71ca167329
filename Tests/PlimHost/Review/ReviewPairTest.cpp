#include "PlimHost/Review/ReviewPair.h"

#include "Base/Threads/Mailbox.h"
#include "Fakes/JoinServer.h"
#include "PlimHost/Review/ReviewTest.h"
#include "PlimReview/ReviewSeal.h"

namespace plim_host {
namespace {

using PlimCore::ReviewCode;
using PlimCore::ReviewHello;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
namespace ReviewSeal = PlimReview::ReviewSeal;

/// A person who sees the windows.
struct Person : ReviewAlerts {
  void show(const ReviewAlert& alert) override { shown.put(alert); }
  void ask(const ReviewAlert& question, const std::string&, std::function<void(bool)> answered) override {
    shown.put(question);
    answered(confirms);
  }
  void closeCode() override { shown.put({.text = "the code goes"}); }

  std::string next() { return shown.take().value().text; }
  ReviewCode code() { return ReviewCode::typed(shown.take().value().code).value(); }

  Base::Mailbox<ReviewAlert> shown;
  std::atomic<bool> confirms = true;
};

struct ReviewPairTest : ReviewTest {
  ReviewPairTest() {
    policy.serviceURL = server.address();
    clock.hurries = true;
  }

  /// What the device answers once the person typed the code there.
  std::optional<std::string> answer(const std::string& id, const std::string& ask) {
    const std::optional<ReviewCode> code = typed.takeNow();
    if (!code) return std::nullopt;
    EXPECT_EQ(id, ReviewSeal::joinID(*code));
    invite = ReviewSeal::open<PlimCore::ReviewInvite>(ask, ReviewSeal::joinKey(*code));
    return ReviewSeal::seal(hello, ReviewSeal::joinKey(sealedWith.value_or(*code)));
  }

  const System::P256Key phone = System::P256Key::make();
  ReviewHello hello{"Phone", "Shop", {phone.publicKey()}};
  std::optional<ReviewCode> sealedWith;  ///< in place of the code
  Base::Mailbox<ReviewCode> typed;
  PlimCore::ReviewInvite invite;
  JoinServer server{[this](const std::string& id, const std::string& ask) { return answer(id, ask); }};
  Person person;
  ReviewPair pair{{.policy = policy,
                   .devices = devices,
                   .web = server.web(),
                   .alerts = person,
                   .clock = clock,
                   .wall = wall,
                   .log = log,
                   .lang = PlimWords::Lang::en,
                   .machine = "studio"}};
};

TEST_F(ReviewPairTest, LinksADeviceWhoseCodeFits) {
  policy.reviewCodeSeconds = 1e9;
  pair.start("fingerprint");
  typed.put(person.code());
  EXPECT_THAT(person.next(), HasSubstr("Phone wants to connect. Is that the device"));
  EXPECT_EQ(person.next(), "the code goes");
  EXPECT_EQ(person.next(), "Connected Shop on Phone. Comments from that app now come to this computer.");
  EXPECT_THAT(logged(), ElementsAre("review: paired Shop on Phone"));
  const ReviewBook book = devices.book();
  EXPECT_THAT(book.devices, ElementsAre(PlimCore::ReviewDevice{hello.key, "Phone", "Shop", wall.since1970()}));
  const std::string mine = System::P256Key::fromRaw(book.key.bytes).publicKey();
  EXPECT_EQ(invite, (PlimCore::ReviewInvite{"fingerprint", {mine}, "studio"}));
}

TEST_F(ReviewPairTest, EndsWhenTheCodeRunsOut) {
  policy.reviewCodeSeconds = 10;
  pair.start("fingerprint");
  person.code();
  EXPECT_EQ(person.next(), "the code goes");
  EXPECT_EQ(server.requests().size(), 1 + 5u);
  EXPECT_THAT(logged(), ElementsAre("review: pairing ended, the code ran out"));
  EXPECT_THAT(devices.book().devices, IsEmpty());
}

TEST_F(ReviewPairTest, TellsWhyItFailed) {
  const auto failure = [&] {
    pair.start("fingerprint");
    typed.put(person.code());
    EXPECT_EQ(person.next(), "the code goes");
    return person.next();
  };
  person.confirms = false;
  pair.start("fingerprint");
  typed.put(person.code());
  EXPECT_THAT(person.next(), HasSubstr("Is that the device"));
  EXPECT_EQ(person.next(), "the code goes");
  EXPECT_EQ(person.next(), "Could not connect: you did not confirm the device");
  sealedWith = ReviewCode{"00000000"};
  EXPECT_EQ(failure(), "Could not connect: the app's answer does not open");
  sealedWith.reset();
  hello.key = {"no key"};
  EXPECT_EQ(failure(), "Could not connect: the app's answer does not open");
  server.taken = 409;
  EXPECT_EQ(failure(), "Could not connect: plim.example refused the code");
  policy.serviceURL = "https://localhost:1";
  EXPECT_THAT(failure(), HasSubstr("Could not connect: plim.example: The vault at plim.example could not be reached"));
  EXPECT_THAT(devices.book().devices, IsEmpty());
}

TEST_F(ReviewPairTest, StartsNothingWithoutItsNeeds) {
  pair.start(std::nullopt);
  EXPECT_THAT(person.next(), HasSubstr("no key to the door of plim.example"));
  policy.serviceURL = "https://plim.example";
  pair.start(std::nullopt);
  EXPECT_THAT(person.next(), HasSubstr("need a plim service of your own"));
  EXPECT_FALSE(std::filesystem::exists(folder / "review-devices.json"));

  policy.serviceURL = server.address();
  Base::writeFile(folder / "review-devices.json", "{");
  pair.start("fingerprint");
  EXPECT_THAT(person.next(), HasSubstr("The list of connected devices could not be read: "));
  EXPECT_THAT(server.requests(), IsEmpty());
}

TEST_F(ReviewPairTest, OnlyTheNewestCodeCounts) {
  policy.reviewCodeSeconds = 1e9;
  pair.start("fingerprint");
  person.code();
  pair.start("fingerprint");
  typed.put(person.code());
  person.next();
  EXPECT_EQ(person.next(), "the code goes");
  EXPECT_THAT(person.next(), HasSubstr("Connected Shop"));
  EXPECT_FALSE(person.shown.takeNow());
}

}  // namespace
}  // namespace plim_host
