#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "System/Crypto/Certificates.h"
#include "System/QUIC/Functions.h"

namespace System::QUIC {

/// What an end shows of itself, for all of its connections.
class Credentials {
 public:
  explicit Credentials(const std::optional<KeyAndCertificates>& identity);

  gnutls_certificate_credentials_t get() const { return handle_.get(); }

 private:
  struct Release {
    void operator()(gnutls_certificate_credentials_t each) const { gnutls_certificate_free_credentials(each); }
  };
  std::unique_ptr<gnutls_certificate_credentials_st, Release> handle_;
};

/// The TLS side of one connection.
class Handshake {
 public:
  /// Judges the peer's certificate, in DER.
  using Accept = std::function<bool(const std::string& certificate)>;

  /// The side that dials gives `accept`; the other takes every peer.
  Handshake(ngtcp2_conn* connection, const Credentials& credentials, const std::vector<std::string>& protocols,
            Accept accept);
  ~Handshake() { gnutls_deinit(session_); }
  Handshake(const Handshake&) = delete;

  std::optional<std::string> peerCertificate() const { return certificateOf(session_); }

 private:
  static std::optional<std::string> certificateOf(gnutls_session_t session);
  static int judge(gnutls_session_t session);

  ngtcp2_conn* const connection_;
  const Accept accept_;
  ngtcp2_crypto_conn_ref way_;  ///< from the TLS session back to this
  gnutls_session_t session_ = nullptr;
};

}  // namespace System::QUIC
