#pragma once

#include <openssl/bn.h>
#include <openssl/ec.h>
#include <openssl/evp.h>
#include <openssl/x509.h>

#include <memory>
#include <string>
#include <string_view>

/// For the .cpp files of this room.
namespace System::OpenSSL {

template <auto release>
struct Release {
  template <class T>
  void operator()(T* each) const {
    release(each);
  }
};
template <class T, auto release>
using Owned = std::unique_ptr<T, Release<release>>;

using Key = Owned<EVP_PKEY, EVP_PKEY_free>;
using Number = Owned<BIGNUM, BN_clear_free>;
using Certificate = Owned<X509, X509_free>;
inline void releaseAll(STACK_OF(X509) * all) { sk_X509_pop_free(all, X509_free); }
using Chain = Owned<STACK_OF(X509), releaseAll>;

inline const unsigned char* bytes(std::string_view text) {
  return reinterpret_cast<const unsigned char*>(text.data() ? text.data() : "");
}
inline unsigned char* bytes(std::string& text) { return reinterpret_cast<unsigned char*>(text.data()); }

/// Throws CryptoError: `what`, and the library's reason when it gives one.
[[noreturn]] void fail(std::string_view what);
inline void check(bool good, std::string_view what) {
  if (!good) fail(what);
}

/// What one of the library's `i2d_` functions writes.
template <class T>
std::string encoded(int (*write)(T*, unsigned char**), T* value) {
  std::string der(std::max(write(value, nullptr), 0), '\0');
  unsigned char* at = bytes(der);
  if (!der.empty()) write(value, &at);
  return der;
}

bool isP256(const EVP_PKEY* key);
/// The public half of a key on the curve P-256, in 65 bytes.
std::string pointOf(const EVP_PKEY* key);

}  // namespace System::OpenSSL
