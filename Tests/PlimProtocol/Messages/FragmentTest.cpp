#include "PlimProtocol/Messages/Fragment.h"

#include <gtest/gtest.h>

#include "PlimProtocol/Messages/VideoFrame.h"

using namespace PlimProtocol;
using Verdict = FrameSequence::Verdict;

namespace {

TEST(VideoFrame, HasTheBytesOfTheWire) {
  const VideoFrame frame{true, 0x0102030405060708, {"vps", ""}, "units"};
  EXPECT_EQ(frame.encoded(), std::string("\1\1\2\3\4\5\6\7\x8\2\0\3vps\0\0units", 22));
  EXPECT_EQ(VideoFrame::decode(frame.encoded()), frame);
  EXPECT_EQ(VideoFrame::decode(std::string("\3\0\0\0\0\0\0\0\0\0", 10)), (VideoFrame{.isKeyframe = true}));
  for (size_t cut = 0; cut < 17; cut++) EXPECT_FALSE(VideoFrame::decode(frame.encoded().substr(0, cut))) << cut;
}

TEST(Ping, IsAnsweredWithItsOwnTime) {
  EXPECT_EQ(Ping::decode(std::string("\0\0\0\0\0\0\1\0", 8)), Ping{256});
  EXPECT_FALSE(Ping::decode("1234567"));
  const Pong pong{1, 2};
  EXPECT_EQ(Pong::decode(pong.encoded() + "more"), pong);
  EXPECT_FALSE(Pong::decode("123456789012345"));
}

TEST(Fragment, HasTheBytesOfTheWire) {
  const Fragment fragment{1, 2, 3, true, "data"};
  EXPECT_EQ(fragment.encoded(), std::string("\0\0\0\1\0\2\0\3\1\0\0\0data", 16));
  EXPECT_EQ(Fragment::decode(fragment.encoded()), fragment);
  EXPECT_FALSE(Fragment::decode(fragment.encoded().substr(0, 11)));
  EXPECT_FALSE(Fragment::decode(Fragment{1, 3, 3, true, "data"}.encoded())) << "its place is behind the last";
}

TEST(Fragment, CutsFramesIntoFullPieces) {
  for (auto [size, count, last] : {std::tuple(0, 1, 0), std::tuple(2200, 2, 1100), std::tuple(2201, 3, 1)}) {
    const std::vector<Fragment> pieces = Fragment::split(std::string(size, 'x'), 7, false, 1100);
    ASSERT_EQ(pieces.size(), size_t(count));
    EXPECT_EQ(pieces.back().payload.size(), size_t(last));
    EXPECT_EQ(pieces.back().index, count - 1);
  }
  EXPECT_TRUE(Fragment::split(std::string(65'536, 'x'), 7, false, 1).empty());
}

TEST(Reassembler, GivesTheNewestFrameOnce) {
  Reassembler reassembler;
  const auto add = [&](uint32_t frame, uint16_t index, const char* payload, uint16_t count = 3) {
    const auto whole = reassembler.add({frame, index, count, true, payload});
    return whole ? whole->bytes : "";
  };
  EXPECT_EQ(add(7, 2, "c"), "");
  EXPECT_EQ(add(7, 0, "a"), "");
  EXPECT_EQ(add(7, 2, "c"), "");
  EXPECT_EQ(add(7, 1, "x", 4), "") << "another count is no part of it";
  EXPECT_EQ(add(7, 1, "b"), "abc");
  EXPECT_EQ(add(7, 1, "b"), "");
  add(UINT32_MAX, 0, "old");
  EXPECT_EQ(add(8, 0, "late", 1), "late");
  add(9, 0, "a");
  EXPECT_EQ(add(8, 1, "b"), "") << "an older frame is given up";
}

TEST(FrameSequence, ShowsNothingBetweenALossAndAKeyframe) {
  FrameSequence sequence;
  const std::tuple<uint32_t, bool, Verdict> rows[] = {{1, false, Verdict::skipAskingKeyframe},
                                                      {2, false, Verdict::skipAskingKeyframe},
                                                      {3, true, Verdict::deliver},
                                                      {4, false, Verdict::deliver},
                                                      {7, false, Verdict::skipAskingKeyframe},
                                                      {8, false, Verdict::skipAskingKeyframe},
                                                      {9, true, Verdict::deliver},
                                                      {9, true, Verdict::skip},
                                                      {8, true, Verdict::skip},
                                                      {UINT32_MAX, true, Verdict::skip}};
  for (const auto& [id, isKeyframe, verdict] : rows) EXPECT_EQ(sequence.accept(id, isKeyframe), verdict) << id;

  FrameSequence wrapping;
  EXPECT_EQ(wrapping.accept(UINT32_MAX, true), Verdict::deliver);
  EXPECT_EQ(wrapping.accept(0, false), Verdict::deliver);
}

}  // namespace
