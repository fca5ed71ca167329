#include <gtest/gtest.h>

#include "Base/Files/Files.h"
#include "Base/Text/Coding.h"
#include "Fakes/TestIdentity.h"
#include "System/Crypto/Certificates.h"
#include "System/Crypto/Digest.h"
#include "System/Crypto/P256.h"

using namespace System;

namespace {

std::string bytes(std::string_view hex) { return Base::fromHex(hex).value(); }
std::string times(size_t count, char byte) { return std::string(count, byte); }

/// The bytes with one bit changed.
std::string changed(std::string text, size_t at) {
  text[at] ^= 1;
  return text;
}

}  // namespace

TEST(Digest, IsThatOfTheStandards) {
  EXPECT_EQ(Base::hex(digest(Hash::md5, "abc")), "900150983cd24fb0d6963f7d28e17f72");
  EXPECT_EQ(Base::hex(digest(Hash::sha1, "abc")), "a9993e364706816aba3e25717850c26c9cd0d89d");
  EXPECT_EQ(Base::hex(sha256("")), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
}

/// RFC 2202 and RFC 4231, and one without a key.
TEST(HMAC, IsThatOfTheStandards) {
  struct Case {
    Hash hash;
    std::string key, message, expected;
  };
  for (const Case& each : {
           Case{Hash::sha1, "Jefe", "what do ya want for nothing?", "effcdf6ae5eb2fa2d27416d5f184df9c259a7c79"},
           Case{Hash::sha256, times(131, '\xaa'), "Test Using Larger Than Block-Size Key - Hash Key First",
                "60e431591ee0b67f0d8a26aacbf5b77f8e0bc6213728c5140546040f0ee37f54"},
           Case{Hash::sha512, "Jefe", "what do ya want for nothing?",
                "164b7a7bfcf819e2e395fbe73b56e0a387bd64222e831fd610270cd7ea2505549758bf75c05a994a6d034f65f8f0e6fdcaeab1"
                "a3"
                "4d4a6b4b636e070a38bce737"},
           Case{Hash::sha256, "", "", "b613679a0814d9ec772f95d778c35fc5ff1697c493715653c6c712144292c5ad"},
       }) {
    EXPECT_EQ(Base::hex(hmac(each.hash, each.key, each.message)), each.expected);
  }
}

/// RFC 5869, A.1 and A.3.
TEST(HKDF, IsThatOfTheStandard) {
  const std::string secret = times(22, '\x0b');
  EXPECT_EQ(Base::hex(hkdf(secret, bytes("f0f1f2f3f4f5f6f7f8f9"), 42, bytes("000102030405060708090a0b0c"))),
            "3cb25f25faacd57a90434f64d0362f2a2d2d0a90cf1a5a4c5db02d56ecc4c5bf34007208d5b887185865");
  EXPECT_EQ(Base::hex(hkdf(secret, "", 42)),
            "8da4e775a563c18f715f802a063c5a31b8a11f5c5ee1879ec3454e5f3c738d2d9d201395faa4b61a96c8");
  EXPECT_EQ(hkdf(secret, "", 0), "");
  EXPECT_EQ(hkdf(secret, "", 8160).size(), 8160u);
  EXPECT_THROW(hkdf(secret, "", 8161), CryptoError);
}

/// The published test case 16 of GCM.
TEST(Seal, IsThatOfTheStandard) {
  const std::string key = bytes("feffe9928665731c6d6a8f9467308308feffe9928665731c6d6a8f9467308308");
  const std::string nonce = bytes("cafebabefacedbaddecaf888"),
                    beside = bytes("feedfacedeadbeeffeedfacedeadbeefabaddad2");
  const std::string plain = bytes(
      "d9313225f88406e5a55909c5aff5269a86a7a9531534f7da2e4c303d8a318a721c3c0c95956809532fcf0e2449a6b525b16aedf5aa0d"
      "e657ba637b39");
  const std::string box = aesSealWith(key, nonce, plain, beside);
  EXPECT_EQ(
      Base::hex(box),
      "522dc1f099567d07f47f37a32a84427d643a8cdcbfe5c0c97598a2bd2555d1aa8cb08e48590dbb3da7b08b1056828838c5f61e6393ba"
      "7a0abcc9f66276fc6ece0f4e1768cddf8853bb2d551b");
  EXPECT_EQ(aesOpenWith(key, nonce, box, beside), plain);
}

TEST(Seal, OpensOnlyWhatWasSealed) {
  const std::string key = times(32, 'k'), box = aesSeal(key, "secret");
  EXPECT_EQ(box.size(), 12 + 6 + 16u);
  EXPECT_EQ(aesOpen(key, box), "secret");
  EXPECT_NE(aesSeal(key, "secret"), box);
  EXPECT_EQ(aesOpen(key, aesSeal(key, "")), "");
  for (size_t at = 0; at < box.size(); at++) EXPECT_THROW(aesOpen(key, changed(box, at)), CryptoError) << at;
  EXPECT_THROW(aesOpen(changed(key, 31), box), CryptoError);
  EXPECT_THROW(aesOpen(key, box, "beside"), CryptoError);
  EXPECT_THROW(aesOpen(key, box.substr(0, 27)), CryptoError);
  EXPECT_THROW(aesSeal("short", "secret"), CryptoError);
}

/// RFC 6979, A.2.5.
TEST(P256Key, SignsAsTheStandardSays) {
  const P256Key key = P256Key::fromRaw(bytes("c9afa9d845ba75166b5c215767b1d6934e50c3db36e89b127b8a622b120f6721"));
  const std::string publicKey = key.publicKey();
  EXPECT_EQ(
      Base::hex(publicKey),
      "0460fed4ba255a9d31c961eb74c6356d68c049b8923b61fa6ce669622e60f29fb67903fe1008b8bc99a41ae9e95628bc64f2f1b20c2d7e9f"
      "5177a3c294d4462299");
  const std::string signature = bytes(
      "efd48b2aacb6a8fd1140dd9cd45e81d69d2c877b56aaf991c34d0ea84eaf3716f7cb1c942d657c41d436c7a1b6e29f65f3e900dbb9aff406"
      "4dc4ab2f843acda8");
  EXPECT_TRUE(signedBy(publicKey, signature, "sample"));
  EXPECT_FALSE(signedBy(publicKey, signature, "Sample"));
  EXPECT_FALSE(signedBy(publicKey, signature.substr(1), "sample"));
  EXPECT_FALSE(signedBy(changed(publicKey, 64), signature, "sample")) << "the point lies beside the curve";
  EXPECT_FALSE(signedBy(P256Key::make().publicKey(), signature, "sample"));
  EXPECT_FALSE(signedBy("", "", ""));

  EXPECT_TRUE(signedBy(publicKey, key.sign(""), ""));
  EXPECT_EQ(key.signDER("sample")[0], '\x30');
}

TEST(P256Key, KeepsItsNumberInEveryForm) {
  for (int i = 0; i < 300; i++) {  // some numbers begin with zeros
    const P256Key key = P256Key::make();
    ASSERT_EQ(key.raw().size(), 32u);
    ASSERT_EQ(P256Key::fromRaw(key.raw()).publicKey(), key.publicKey());
    ASSERT_EQ(P256Key::fromPKCS8(key.pkcs8()).raw(), key.raw());
    ASSERT_EQ(P256Key::fromPKCS8(P256Key::fromRaw(key.raw()).pkcs8()).publicKey(), key.publicKey());
  }
  const std::string order = bytes("ffffffff00000000ffffffffffffffffbce6faada7179e84f3b9cac2fc632551");
  for (const std::string& wrong : {times(31, 'x'), times(33, 'x'), times(32, '\0'), order}) {
    EXPECT_THROW(P256Key::fromRaw(wrong), CryptoError);
  }
  EXPECT_THROW(P256Key::fromPKCS8("no key"), CryptoError);
}

TEST(P256Key, AgreesFromBothSides) {
  const P256Key mine = P256Key::make(), theirs = P256Key::make();
  EXPECT_EQ(mine.agree(theirs.publicKey()), theirs.agree(mine.publicKey()));
  EXPECT_THROW(mine.agree(changed(theirs.publicKey(), 40)), CryptoError);
  EXPECT_THROW(mine.agree(theirs.publicKey().substr(1)), CryptoError);
}

/// A published vector for this suite.
TEST(HPKE, OpensWhatOthersWrapped) {
  const P256Key key = P256Key::fromRaw(bytes("01f59b0596c63d30c1956617095a4084dd8a62c754a7395069a56ab8aa9118fc"));
  const std::string box = bytes(
      "0469f24d3b44c6741cce6660b1c72e05d6d9c615b64dca6947c3eeca104be0cda1d4b3e8b1978e1de88aba437155df4fa9008ee3ad02a72f"
      "1ab6534cf7fcfadb5159b14653f7a80bd228248c71df9caf21319aa29cc90ef8e51761ef91a1275f46653b1b056482b17e1cbe1cb1de");
  EXPECT_EQ(hpkeUnwrap(key, "Ode on a Grecian Urn", box, "Count-0"), "Beauty is truth, truth beauty");
}

TEST(HPKE, WrapsForOneKeyAlone) {
  const P256Key key = P256Key::make();
  const std::string box = hpkeWrap(key.publicKey(), "info", times(32, 'k'));
  EXPECT_EQ(box.size(), 113u);
  EXPECT_EQ(hpkeUnwrap(key, "info", box), times(32, 'k'));
  EXPECT_THROW(hpkeUnwrap(key, "other", box), CryptoError);
  EXPECT_THROW(hpkeUnwrap(P256Key::make(), "info", box), CryptoError);
  EXPECT_THROW(hpkeUnwrap(key, "info", changed(box, 100)), CryptoError);
  EXPECT_THROW(hpkeUnwrap(key, "info", box.substr(0, 65)), CryptoError);
  EXPECT_THROW(hpkeWrap("no key", "info", ""), CryptoError);
}

TEST(PKCS12, GivesTheKeyAndItsCertificates) {
  TestIdentity identity;
  const Base::Path file = identity.key().parent_path() / "identity.p12";
  Finished made = run(
      "openssl", {"pkcs12", "-export", "-inkey", identity.key(), "-in", identity.certificate(), "-out", file,
                  "-passout", "pass:word", "-keypbe", "PBE-SHA1-3DES", "-certpbe", "PBE-SHA1-3DES", "-macalg", "sha1"});
  ASSERT_TRUE(made.exit.good()) << made.errors;
  const std::string whole = Base::readFile(file).value();
  KeyAndCertificates found = openPKCS12(whole, "word");
  ASSERT_EQ(found.certificates.size(), 1u);
  EXPECT_EQ(certificateKey(found.certificates[0]), P256Key::fromPKCS8(found.key).publicKey());
  EXPECT_EQ(certificateKey("no certificate"), std::nullopt);

  auto status = [](std::string_view file, const std::string& password) {
    try {
      openPKCS12(file, password);
    } catch (const PKCS12Error& error) {
      return error.status;
    }
    return 0;
  };
  EXPECT_EQ(status(whole, "other"), wrongPassword);
  EXPECT_EQ(status(changed(whole, whole.size() / 2), "word"), wrongPassword);
  EXPECT_EQ(status("no file", "word"), unreadableFile);
}
