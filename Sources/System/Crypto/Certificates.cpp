#include "System/Crypto/Certificates.h"

#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/pkcs12.h>
#include <openssl/x509v3.h>

#include "System/Crypto/OpenSSL.h"

namespace System {
namespace {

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
  const OpenSSL::Chain chain(others);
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

std::optional<Validity> validityOf(std::string_view pem) {
  const OpenSSL::Owned<BIO, BIO_free_all> source(BIO_new_mem_buf(pem.data(), int(pem.size())));
  const OpenSSL::Certificate certificate(PEM_read_bio_X509(source.get(), nullptr, nullptr, nullptr));
  ERR_clear_error();
  tm from{}, until{};
  if (!certificate || ASN1_TIME_to_tm(X509_get0_notBefore(certificate.get()), &from) != 1 ||
      ASN1_TIME_to_tm(X509_get0_notAfter(certificate.get()), &until) != 1) {
    return std::nullopt;
  }
  return Validity{double(timegm(&from)), double(timegm(&until))};
}

std::string newIdentity(const std::string& name, int days, const std::string& password) {
  const OpenSSL::Key key(EVP_EC_gen("prime256v1"));
  OpenSSL::check(key != nullptr, "The key could not be made");
  const OpenSSL::Certificate certificate(X509_new());
  X509* const it = certificate.get();
  const OpenSSL::Owned<BIGNUM, BN_free> serial(BN_new());
  X509_NAME* const subject = X509_get_subject_name(it);
  OpenSSL::check(X509_set_version(it, X509_VERSION_3) && BN_rand(serial.get(), 159, BN_RAND_TOP_ANY, 0) &&
                     BN_to_ASN1_INTEGER(serial.get(), X509_get_serialNumber(it)) &&
                     X509_gmtime_adj(X509_getm_notBefore(it), 0) &&
                     X509_time_adj_ex(X509_getm_notAfter(it), days, 0, nullptr) &&
                     X509_NAME_add_entry_by_txt(subject, "CN", MBSTRING_UTF8, OpenSSL::bytes(name), -1, -1, 0) &&
                     X509_set_issuer_name(it, subject) && X509_set_pubkey(it, key.get()),
                 "The certificate could not be made");
  X509V3_CTX about;
  X509V3_set_ctx(&about, it, it, nullptr, nullptr, 0);
  for (const auto& [which, value] :
       {std::pair(NID_subject_key_identifier, "hash"), std::pair(NID_authority_key_identifier, "keyid:always"),
        std::pair(NID_basic_constraints, "critical,CA:TRUE")}) {
    const OpenSSL::Owned<X509_EXTENSION, X509_EXTENSION_free> extension(
        X509V3_EXT_conf_nid(nullptr, &about, which, value));
    OpenSSL::check(extension && X509_add_ext(it, extension.get(), -1), "The certificate could not be made");
  }
  OpenSSL::check(X509_sign(it, key.get(), EVP_sha256()) > 0, "The certificate could not be signed");
  const OpenSSL::Owned<PKCS12, PKCS12_free> file(
      PKCS12_create(password.c_str(), name.c_str(), key.get(), it, nullptr, 0, 0, 0, 0, 0));
  OpenSSL::check(file != nullptr, "The PKCS#12 file could not be made");
  return OpenSSL::encoded<const PKCS12>(i2d_PKCS12, file.get());
}

}  // namespace System
