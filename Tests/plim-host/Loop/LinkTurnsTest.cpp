#include "plim-host/Loop/LinkTurns.h"

#include <gmock/gmock.h>

#include "Fakes/FakeHost.h"

using namespace plim_host;

namespace {

struct LinkTurnsTest : FakeHost {};

TEST_F(LinkTurnsTest, ADeviceThatSendsALotHoldsUpNobodyElse) {
  std::deque<Event> loop;
  LinkTurns turns([&](Event event) { loop.push_back(std::move(event)); });
  std::string heard;
  const auto put = [&](uint64_t link, char name) {
    turns.put(link, {"link", [&heard, name](Host&) { heard += name; }, true});
  };
  for (char each : std::string("abcdef")) put(1, each);
  put(2, 'X');
  put(2, 'Y');

  while (!loop.empty()) {
    const Event event = std::move(loop.front());
    loop.pop_front();
    event.handle(host);
  }
  EXPECT_EQ(heard, "aXbYcdef");
  put(1, 'g');
  EXPECT_EQ(loop.size(), 1u);
}

}  // namespace
