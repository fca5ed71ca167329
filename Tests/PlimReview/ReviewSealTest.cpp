#include "PlimReview/ReviewSeal.h"

#include <gtest/gtest.h>

#include "Base/Text/Coding.h"
#include "System/Crypto/Seal.h"

namespace PlimReview::ReviewSeal {
namespace {

using PlimCore::ReviewHello;

const PlimCore::ReviewCode code{"12345678"};
const System::P256Key mac = System::P256Key::fromRaw(std::string(32, '\x11'));
const System::P256Key device = System::P256Key::fromRaw(std::string(32, '\x22'));

/// The examples of docs/review-link.md, which another program computed.
TEST(ReviewSeal, DerivesWhatDevicesDerive) {
  EXPECT_EQ(joinID(code), "cff2dedfe17f0d45f4006ede13630e7c");
  EXPECT_EQ(Base::hex(joinKey(code)), "76ed37a02f624a7604983d45b2f8af9a1a10a09989d11d1fa10c5e3a4795788a");
  const std::string letter = "f19236802056f2b3414756202ad725fe66e953dc126c8437279a8604fe7c978b";
  EXPECT_EQ(Base::hex(letterKey(mac, device.publicKey())), letter);
  EXPECT_EQ(Base::hex(letterKey(device, mac.publicKey())), letter);
  EXPECT_THROW(letterKey(mac, device.publicKey().substr(1)), System::CryptoError);
}

TEST(ReviewSeal, OpensARecordForItsKeyAlone) {
  const ReviewHello hello{"Phone", std::nullopt, {device.publicKey()}};
  const std::string box = seal(hello, joinKey(code));
  EXPECT_EQ(open<ReviewHello>(box, joinKey(code)), hello);
  EXPECT_EQ(box.size(), open(box, joinKey(code)).size() + 28);
  EXPECT_THROW(open<ReviewHello>(box, joinKey({"12345679"})), System::CryptoError);
  EXPECT_THROW(open<PlimCore::ReviewInvite>(box, joinKey(code)), Base::JSONError);
  EXPECT_THROW(open(box.substr(0, 27), joinKey(code)), System::CryptoError);
}

}  // namespace
}  // namespace PlimReview::ReviewSeal
