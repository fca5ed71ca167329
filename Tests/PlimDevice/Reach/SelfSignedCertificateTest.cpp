#include "PlimDevice/Reach/SelfSignedCertificate.h"

#include <gtest/gtest.h>

#include "Base/Text/Coding.h"

using namespace PlimProtocol::SelfSignedCertificate;

namespace {

TEST(SelfSignedCertificate, WritesDER) {
  EXPECT_EQ(Base::hex(length(300)), "82012c");
  EXPECT_EQ(Base::hex(integer(std::string("\0\0\1", 3))), "020101");
  EXPECT_EQ(Base::hex(integer("")), "020100");
  EXPECT_EQ(integer("\x80" + std::string(15, 'x')).size(), 2u + 17u);
  EXPECT_EQ(time({2524607999}),
            "\x17\x0d"
            "491231235959Z");
  EXPECT_EQ(time({2524608000}),
            "\x18\x0f"
            "20500101000000Z");
}

TEST(SelfSignedCertificate, SignsWhatItHolds) {
  std::string toSign;
  const std::string made = der({std::string(65, '\4'), std::string(200, 'n'), "\x7f", {0}, {1e9}}, [&](auto bytes) {
    toSign = bytes;
    return "signature";
  });
  EXPECT_EQ(made.substr(4, toSign.size()), toSign);
  EXPECT_TRUE(made.ends_with("signature"));
}

}  // namespace
