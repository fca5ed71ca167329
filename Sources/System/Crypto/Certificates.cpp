#include "System/Crypto/Certificates.h"

#include <openssl/err.h>
#include <openssl/pkcs12.h>

#include "System/Crypto/OpenSSL.h"

namespace System {
namespace {

void releaseAll(STACK_OF(X509) * all) { sk_X509_pop_free(all, X509_free); }

std::string derOf(const X509* certificate) { return OpenSSL::encoded<const X509>(i2d_X509, certificate); }

}  // namespace

KeyAndCertificates openPKCS12(std::string_view bytes, const std::string& password) {
  const unsigned char* at = OpenSSL::bytes(bytes);
  const OpenSSL::Owned<PKCS12, PKCS12_free> file(d2i_PKCS12(nullptr, &at, long(bytes.size())));
  ERR_clear_error();
  if (!file) throw PKCS12Error("The bytes are no PKCS#12 file", unreadableFile);
  EVP_PKEY* key = nullptr;
  X509* own = nullptr;
  STACK_OF(X509)* others = nullptr;
  const bool opened = PKCS12_parse(file.get(), password.c_str(), &key, &own, &others) == 1;
  ERR_clear_error();
  const OpenSSL::Key ownedKey(key);
  const OpenSSL::Certificate ownedCertificate(own);
  const OpenSSL::Owned<STACK_OF(X509), releaseAll> chain(others);
  if (!opened) throw PKCS12Error("The password of the PKCS#12 file is another, or the file is damaged", wrongPassword);
  if (!key || !own) throw PKCS12Error("The PKCS#12 file holds no key with its certificate", 0);

  const OpenSSL::Owned<PKCS8_PRIV_KEY_INFO, PKCS8_PRIV_KEY_INFO_free> info(EVP_PKEY2PKCS8(key));
  KeyAndCertificates found{OpenSSL::encoded<const PKCS8_PRIV_KEY_INFO>(i2d_PKCS8_PRIV_KEY_INFO, info.get()),
                           {derOf(own)}};
  for (int i = 0; i < sk_X509_num(others); i++) found.certificates.push_back(derOf(sk_X509_value(others, i)));
  return found;
}

std::optional<std::string> certificateKey(std::string_view der) {
  const unsigned char* at = OpenSSL::bytes(der);
  const OpenSSL::Certificate certificate(d2i_X509(nullptr, &at, long(der.size())));
  const EVP_PKEY* key = certificate ? X509_get0_pubkey(certificate.get()) : nullptr;
  if (!key || !OpenSSL::isP256(key)) {
    ERR_clear_error();
    return std::nullopt;
  }
  return OpenSSL::pointOf(key);
}

}  // namespace System
