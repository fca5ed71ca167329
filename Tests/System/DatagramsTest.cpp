#include "System/QUIC/Datagrams.h"

#include <gtest/gtest.h>

using System::QUIC::Datagrams;

namespace {

struct DatagramsTest : testing::Test {
  /// Sends all that wait, under the numbers from `number` on; gives what left.
  std::string sendAll() {
    std::string sent;
    while (const std::string* next = all.next()) {
      sent += *next;
      all.left(++number);
    }
    return sent;
  }

  Datagrams all;
  uint64_t number = 0;
};

TEST_F(DatagramsTest, SendsAgainWhatTheNewestGroupLost) {
  all.add({"a", "b"}, 1);
  EXPECT_EQ(sendAll(), "ab");
  EXPECT_EQ(all.lost(1), std::nullopt);
  EXPECT_EQ(sendAll(), "a");
  EXPECT_EQ(all.arrived(2), std::nullopt);
  EXPECT_EQ(all.arrived(3), (Datagrams::Ended{1, true}));

  all = {};
  number = 3;
  all.add({"c"}, 2);
  EXPECT_EQ(sendAll(), "c");
  all.add({"d"}, 3);
  EXPECT_EQ(all.lost(4), std::nullopt);
  EXPECT_EQ(sendAll(), "cd") << "before the newer one begins";
  EXPECT_EQ(all.lost(5), (Datagrams::Ended{2, false})) << "nobody takes it any more";
}

TEST_F(DatagramsTest, SendsMoreThanOnceWhereTheWayLosesSome) {
  for (uint32_t group = 1; group <= 100; group++) {
    all.add({"x"}, group);
    sendAll();
    group % 10 == 0 ? all.lost(number) : all.arrived(number);
    sendAll();
    all.arrived(number);
  }
  all.add({"a", "b"}, 200);
  const std::string sent = sendAll();
  EXPECT_TRUE(sent.starts_with("abab")) << sent;
  const uint64_t last = number;
  EXPECT_EQ(all.lost(last), std::nullopt) << "others of it are under way";
  EXPECT_EQ(sendAll(), "");
  all.arrived(last - sent.size() + 1);
  EXPECT_EQ(all.arrived(last - sent.size() + 2), (Datagrams::Ended{200, true}));
}

}  // namespace
