#include <gtest/gtest.h>

#include "PlimCore/Upkeep/HostPulse.h"
#include "PlimCore/Upkeep/MacUpdate.h"

namespace PlimCore {
namespace {

using MacUpdate::Mode;
using MacUpdate::Next;

TEST(MacUpdate, ReadsPlainNumbersOnly) {
  EXPECT_EQ(MacUpdate::build("812"), 812);
  for (const char* text : {"", " 812", "812\n", "+812", "８１２", "99999999999999999999"}) {
    EXPECT_EQ(MacUpdate::build(text), std::nullopt) << text;
  }
}

TEST(MacUpdate, DecidesWhatIsNext) {
  struct Case {
    MacUpdate::Facts facts;
    Next next;
  };
  const Case cases[] = {
      {{.running = 5, .latest = 5, .ready = true, .asked = true}, Next::nothing},
      {{.running = {}, .latest = 6, .asked = true}, Next::nothing},
      {{.running = 5, .latest = 6}, Next::prepare},
      {{.running = 5, .latest = 6, .ready = true, .busy = true}, Next::nothing},
      {{.running = 5, .latest = 6, .ready = true}, Next::install},
      {{.running = 5, .latest = 6, .failed = true}, Next::nothing},
      {{.running = 5, .latest = 6, .mode = Mode::notify}, Next::nothing},
      {{.running = 5, .latest = 6, .mode = Mode::off, .asked = true, .failed = true}, Next::prepare},
      {{.running = 5, .latest = 6, .ready = true, .mode = Mode::off, .busy = true, .asked = true}, Next::install},
  };
  for (const Case& each : cases) EXPECT_EQ(MacUpdate::next(each.facts), each.next) << &each - cases;
  EXPECT_EQ(MacUpdate::mode(Mode::notify, true), Mode::off);
  EXPECT_EQ(MacUpdate::mode({}, false), Mode::auto_);
  EXPECT_FALSE(MacUpdate::looks(Mode::notify, 100, 110, 21600));
  EXPECT_TRUE(MacUpdate::looks(Mode::notify, 100, 21700, 21600));
}

TEST(MacUpdate, WaitsForThePersonsAnswersButNotWithoutEnd) {
  std::optional<double> since;
  EXPECT_FALSE(MacUpdate::waitsForAnswers(since, false, 10));
  EXPECT_TRUE(MacUpdate::waitsForAnswers(since, true, 100));
  EXPECT_TRUE(MacUpdate::waitsForAnswers(since, true, 3699));
  EXPECT_FALSE(MacUpdate::waitsForAnswers(since, true, 3700));
  EXPECT_FALSE(MacUpdate::waitsForAnswers(since, false, 3800));
  EXPECT_TRUE(MacUpdate::waitsForAnswers(since, true, 3900)) << "those were answered, and this is another";
}

TEST(HostPulse, TellsHowTheLastRunEnded) {
  const HostRunMark silent{.pid = 7, .started = 60, .lastAlive = 120};
  EXPECT_EQ(HostPulse::previousRun(silent)->error,
            "last run ended with no word (started 1970-01-01T00:01:00Z, last alive 1970-01-01T00:02:00Z; killed, "
            "crashed, power lost or asleep)");
  const auto read = Base::fromJSON<HostRunMark>(
      Base::JSON::parse(R"({"pid":7,"started":1,"lastAlive":2,"end":{"failed":{"_0":"no port"}}})"));
  EXPECT_EQ(HostPulse::previousRun(read)->error, "last run ended: no port");
  HostRunMark stopped = silent;
  stopped.end = {HostRunMark::Stopped()};
  EXPECT_EQ(HostPulse::previousRun(stopped), std::nullopt);
  EXPECT_EQ(Base::toJSON(stopped).encoded(), R"({"end":{"stopped":{}},"lastAlive":120,"pid":7,"started":60})");

  EXPECT_EQ(HostPulse::url("https://a.b/path?x=1", "host", {false, "a & 한글 that is cut"}, 6),
            "https://a.b/api/v1/endpoints/host/external?success=false&error=a%20%26%20%ED%95%9C%EA%B8%80");
  EXPECT_EQ(HostPulse::runningBody("host", " \n"), R"({"commit":"unknown","name":"host"})");
}

}  // namespace
}  // namespace PlimCore
