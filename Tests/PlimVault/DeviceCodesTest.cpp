#include "PlimVault/Keys/DeviceCodes.h"

#include <gtest/gtest.h>

#include "PlimVault/Keys/CryptoPasskeyKeys.h"
#include "System/Crypto/P256.h"
#include "System/Crypto/Seal.h"

namespace PlimVault {
namespace {

using PlimCore::OneTimeSecret;
using Algorithm = OneTimeSecret::Algorithm;
namespace Base32 = PlimCore::Base32;

/// The table of RFC 6238, appendix B.
TEST(DeviceCodes, AreThoseOfTheStandard) {
  const std::string digits = "1234567890123456789012345678901234567890123456789012345678901234";
  const struct {
    double at;
    std::string sha1, sha256, sha512;
  } rows[] = {{59, "94287082", "46119246", "90693936"},         {1111111109, "07081804", "68084774", "25091201"},
              {1111111111, "14050471", "67062674", "99943326"}, {1234567890, "89005924", "91819424", "93441116"},
              {2000000000, "69279037", "90698825", "38618901"}, {20000000000, "65353130", "77737706", "47863826"}};
  auto code = [&](Algorithm algorithm, size_t size, double at) {
    return OneTimeSecret::of(digits.substr(0, size), algorithm, 8, 30)->code(at, codesOnThisDevice().hmac);
  };
  for (const auto& row : rows) {
    EXPECT_EQ(code(Algorithm::sha1, 20, row.at), row.sha1);
    EXPECT_EQ(code(Algorithm::sha256, 32, row.at), row.sha256);
    EXPECT_EQ(code(Algorithm::sha512, 64, row.at), row.sha512);
  }
  EXPECT_EQ(code(Algorithm::sha1, 20, -5), code(Algorithm::sha1, 20, 0));
  EXPECT_EQ(codeNow("JBSWY3DPEHPK3PXP")->size(), 6u);
  EXPECT_EQ(codeNow("no seed 1"), std::nullopt);
}

TEST(OneTimeSecret, ReadsWhatSitesShow) {
  const OneTimeSecret plain = *OneTimeSecret::of("Hello!\xDE\xAD\xBE\xEF", Algorithm::sha1, 6, 30);
  const std::string secret = "JBSWY3DPEHPK3PXP";
  auto address = [&](const std::string& query) {
    return OneTimeSecret::of("otpauth://totp/x?secret=" + secret + query);
  };
  EXPECT_EQ(OneTimeSecret::of(" jbsw y3dp-ehpk 3pxp== "), plain);
  EXPECT_EQ(OneTimeSecret::of("OTPAUTH://TOTP/x?secret=" + secret), plain);
  EXPECT_EQ(address("&algorithm=sha256&digits=+7&period=60"), OneTimeSecret::of(plain.key(), Algorithm::sha256, 7, 60));
  for (const char* wrong : {"&digits=5", "&digits=9", "&period=0", "&algorithm=md5", "&digits=x"}) {
    EXPECT_EQ(address(wrong), std::nullopt) << wrong;
  }
  EXPECT_EQ(OneTimeSecret::of("otpauth://hotp/x?secret=" + secret), std::nullopt);
  EXPECT_EQ(OneTimeSecret::of("otpauth://totp/x"), std::nullopt);
  const OneTimeSecret eight = *OneTimeSecret::of("key", Algorithm::sha512, 8, 45);
  EXPECT_EQ(eight.address("ann b", "Mail"),
            "otpauth://totp/Mail:ann%20b?secret=NNSXS&algorithm=SHA512&digits=8&period=45&issuer=Mail");
  EXPECT_EQ(OneTimeSecret::of(eight.address("ann b", "Mail")), eight);
  EXPECT_EQ(plain.left(0), 30);
  EXPECT_EQ(plain.left(29.5), 1);
  EXPECT_EQ(plain.left(-1), 30);
}

/// RFC 4648, section 10.
TEST(Base32, IsThatOfTheStandard) {
  for (const auto& [bytes, text] : {std::pair("f", "MY"), {"fo", "MZXQ"}, {"foo", "MZXW6"}, {"foobar", "MZXW6YTBOI"}}) {
    EXPECT_EQ(Base32::encode(bytes), text);
    EXPECT_EQ(Base32::decode(text), bytes);
  }
  EXPECT_EQ(Base32::encode(""), "");
  for (const char* none : {"", "M", "MY\n", "M1"}) EXPECT_EQ(Base32::decode(none), std::nullopt);
}

TEST(CryptoPasskeyKeys, SignsForItsPublicKey) {
  const CryptoPasskeyKeys keys;
  const auto [key, x, y] = keys.make();
  EXPECT_EQ(System::P256Key::fromRaw(key).publicKey(), "\x04" + x + y);
  EXPECT_EQ(keys.sign("data", key).front(), '\x30');
  EXPECT_THROW(keys.sign("data", key + "x"), System::CryptoError);
  EXPECT_EQ(keys.raw(keys.pkcs8(key)), key);
}

}  // namespace
}  // namespace PlimVault
