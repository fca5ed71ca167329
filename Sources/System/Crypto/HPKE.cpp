#include "System/Crypto/Digest.h"
#include "System/Crypto/P256.h"
#include "System/Crypto/Seal.h"

/// RFC 9180; the names are those of its sections 4 and 5.
namespace System {
namespace {

using std::string;
using std::string_view;

constexpr size_t pointSize = 65, keySize = 32, nonceSize = 12, secretSize = 32;

/// Numbers in two bytes, highest first: the key agreement's, and those of the three parts together.
const string agreementSuite("KEM\x00\x10", 5);
const string wholeSuite("HPKE\x00\x10\x00\x01\x00\x02", 10);

string labeledExtract(string_view suite, string_view salt, string_view label, string_view secret) {
  return hkdfExtract(salt, string("HPKE-v1").append(suite).append(label).append(secret));
}

string labeledExpand(string_view suite, string_view key, string_view label, string_view info, size_t count) {
  const char length[] = {char(count >> 8), char(count)};
  return hkdfExpand(key, string(length, 2).append("HPKE-v1").append(suite).append(label).append(info), count);
}

string sharedSecret(string_view agreed, string_view encapsulated, string_view recipient) {
  const string extracted = labeledExtract(agreementSuite, "", "eae_prk", agreed);
  return labeledExpand(agreementSuite, extracted, "shared_secret", string(encapsulated).append(recipient), secretSize);
}

/// Of the first message, which is the only one here.
struct Schedule {
  Schedule(string_view shared, string_view info) {
    const string context = string(1, '\0') + labeledExtract(wholeSuite, "", "psk_id_hash", "") +
                           labeledExtract(wholeSuite, "", "info_hash", info);
    const string secret = labeledExtract(wholeSuite, shared, "secret", "");
    key = labeledExpand(wholeSuite, secret, "key", context, keySize);
    nonce = labeledExpand(wholeSuite, secret, "base_nonce", context, nonceSize);
  }
  string key, nonce;
};

}  // namespace

string hpkeWrap(string_view publicKey, string_view info, string_view bytes) {
  const P256Key once = P256Key::make();
  const string encapsulated = once.publicKey();
  const Schedule schedule(sharedSecret(once.agree(publicKey), encapsulated, publicKey), info);
  return encapsulated + aesSealWith(schedule.key, schedule.nonce, bytes, "");
}

string hpkeUnwrap(const P256Key& key, string_view info, string_view box, string_view beside) {
  if (box.size() <= pointSize) throw CryptoError("The wrapped bytes are too short");
  const string_view encapsulated = box.substr(0, pointSize);
  const Schedule schedule(sharedSecret(key.agree(encapsulated), encapsulated, key.publicKey()), info);
  return aesOpenWith(schedule.key, schedule.nonce, box.substr(pointSize), beside);
}

}  // namespace System
