#include "System/QUIC/Handshake.h"

#include <stdexcept>

namespace System::QUIC {
namespace {

constexpr char ciphers[] =
    "NORMAL:-VERS-ALL:+VERS-TLS1.3:-CIPHER-ALL:+AES-128-GCM:+AES-256-GCM:+CHACHA20-POLY1305:"
    "-GROUP-ALL:+GROUP-SECP256R1:+GROUP-X25519:+GROUP-SECP384R1:%DISABLE_TLS13_COMPAT_MODE";

void check(int result, const char* what) {
  if (result < 0) throw std::runtime_error(std::string(what) + ": " + gnutls_strerror(result));
}

gnutls_datum_t datumOf(const std::string& bytes) {
  return {reinterpret_cast<unsigned char*>(const_cast<char*>(bytes.data())), static_cast<unsigned>(bytes.size())};
}

}  // namespace

Credentials::Credentials(const std::optional<KeyAndCertificates>& identity) {
  gnutls_certificate_credentials_t made = nullptr;
  check(gnutls_certificate_allocate_credentials(&made), "no credentials");
  handle_.reset(made);
  if (!identity) return;
  const gnutls_datum_t certificate = datumOf(identity->certificates.at(0)), key = datumOf(identity->key);
  check(gnutls_certificate_set_x509_key_mem(made, &certificate, &key, GNUTLS_X509_FMT_DER),
        "the key and its certificate cannot be used");
}

Handshake::Handshake(ngtcp2_conn* connection, const Credentials& credentials, const std::vector<std::string>& protocols,
                     Accept accept)
    : connection_(connection),
      accept_(std::move(accept)),
      way_{[](ngtcp2_crypto_conn_ref* way) { return static_cast<Handshake*>(way->user_data)->connection_; }, this} {
  const bool dials = accept_ != nullptr;
  const unsigned flags = dials ? GNUTLS_CLIENT | GNUTLS_NO_END_OF_EARLY_DATA
                               : GNUTLS_SERVER | GNUTLS_NO_AUTO_SEND_TICKET | GNUTLS_NO_END_OF_EARLY_DATA;
  check(gnutls_init(&session_, flags), "no TLS");
  gnutls_priority_set_direct(session_, ciphers, nullptr);
  if (dials) {
    ngtcp2_crypto_gnutls_configure_client_session(session_);
    gnutls_session_set_verify_function(session_, judge);
  } else {
    ngtcp2_crypto_gnutls_configure_server_session(session_);
    gnutls_certificate_server_set_request(session_, GNUTLS_CERT_REQUEST);
  }
  gnutls_session_set_ptr(session_, &way_);
  gnutls_credentials_set(session_, GNUTLS_CRD_CERTIFICATE, credentials.get());
  std::vector<gnutls_datum_t> names;
  for (const std::string& each : protocols) names.push_back(datumOf(each));
  gnutls_alpn_set_protocols(session_, names.data(), static_cast<unsigned>(names.size()), GNUTLS_ALPN_MANDATORY);
  ngtcp2_conn_set_tls_native_handle(connection, session_);
}

std::optional<std::string> Handshake::certificateOf(gnutls_session_t session) {
  unsigned count = 0;
  const gnutls_datum_t* shown = gnutls_certificate_get_peers(session, &count);
  if (!shown || count == 0) return std::nullopt;
  return std::string(reinterpret_cast<const char*>(shown[0].data), shown[0].size);
}

/// 0 accepts.
int Handshake::judge(gnutls_session_t session) {
  const auto* way = static_cast<ngtcp2_crypto_conn_ref*>(gnutls_session_get_ptr(session));
  const std::optional<std::string> certificate = certificateOf(session);
  return certificate && static_cast<Handshake*>(way->user_data)->accept_(*certificate) ? 0 : -1;
}

}  // namespace System::QUIC
