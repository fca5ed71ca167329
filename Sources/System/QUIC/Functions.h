#pragma once

#include <gnutls/crypto.h>
#include <gnutls/gnutls.h>
#include <ngtcp2/ngtcp2.h>
#include <ngtcp2/ngtcp2_crypto.h>
#include <ngtcp2/ngtcp2_crypto_gnutls.h>

#include <string_view>
#include <type_traits>

#if NGTCP2_VERSION_NUM < 0x010000
// Debian 12 has them under earlier names.
#define ngtcp2_ccerr ngtcp2_connection_close_error
#define ngtcp2_ccerr_default ngtcp2_connection_close_error_default
#define ngtcp2_ccerr_set_application_error ngtcp2_connection_close_error_set_application_error
#define ngtcp2_ccerr_set_liberr ngtcp2_connection_close_error_set_transport_error_liberr
#define ngtcp2_ccerr_set_tls_alert ngtcp2_connection_close_error_set_transport_error_tls_alert
#define ngtcp2_conn_get_ccerr ngtcp2_conn_get_connection_close_error
#define ngtcp2_conn_info ngtcp2_conn_stat
#define ngtcp2_conn_get_conn_info ngtcp2_conn_get_conn_stat
#define ngtcp2_conn_get_conn_info_versioned ngtcp2_conn_get_conn_stat_versioned
#define NGTCP2_CC_ALGO_BBR NGTCP2_CC_ALGO_BBR2
#endif

/// What the libraries of this folder are used for. They bring ten others along, so they are loaded with the first port.
// clang-format off
#define QUIC_FUNCTIONS(each) \
  each(gnutls_alert_get_name) each(gnutls_alpn_set_protocols) each(gnutls_certificate_allocate_credentials) \
  each(gnutls_certificate_free_credentials) each(gnutls_certificate_get_peers) \
  each(gnutls_certificate_server_set_request) each(gnutls_certificate_set_x509_key_mem) \
  each(gnutls_credentials_set) each(gnutls_deinit) each(gnutls_init) each(gnutls_priority_set_direct) \
  each(gnutls_rnd) each(gnutls_session_get_ptr) each(gnutls_session_set_ptr) \
  each(gnutls_session_set_verify_function) each(gnutls_strerror) each(ngtcp2_accept) each(ngtcp2_cid_init) \
  each(ngtcp2_conn_client_new_versioned) each(ngtcp2_conn_del) each(ngtcp2_conn_extend_max_offset) \
  each(ngtcp2_conn_extend_max_stream_offset) each(ngtcp2_conn_get_conn_info_versioned) each(ngtcp2_conn_get_ccerr) \
  each(ngtcp2_conn_get_dcid) each(ngtcp2_conn_get_expiry) each(ngtcp2_conn_get_path) \
  each(ngtcp2_conn_get_path_max_tx_udp_payload_size) \
  each(ngtcp2_conn_get_remote_transport_params) each(ngtcp2_conn_get_send_quantum) each(ngtcp2_conn_get_tls_alert) \
  each(ngtcp2_conn_handle_expiry) each(ngtcp2_conn_is_server) each(ngtcp2_conn_open_bidi_stream) \
  each(ngtcp2_conn_read_pkt_versioned) each(ngtcp2_conn_server_new_versioned) \
  each(ngtcp2_conn_set_keep_alive_timeout) each(ngtcp2_conn_set_tls_native_handle) \
  each(ngtcp2_conn_update_pkt_tx_time) each(ngtcp2_conn_write_connection_close_versioned) \
  each(ngtcp2_conn_writev_datagram_versioned) each(ngtcp2_conn_writev_stream_versioned) \
  each(ngtcp2_ccerr_default) each(ngtcp2_ccerr_set_application_error) \
  each(ngtcp2_ccerr_set_liberr) each(ngtcp2_ccerr_set_tls_alert) each(ngtcp2_crypto_client_initial_cb) \
  each(ngtcp2_crypto_decrypt_cb) each(ngtcp2_crypto_delete_crypto_aead_ctx_cb) \
  each(ngtcp2_crypto_delete_crypto_cipher_ctx_cb) each(ngtcp2_crypto_encrypt_cb) \
  each(ngtcp2_crypto_generate_retry_token) each(ngtcp2_crypto_generate_stateless_reset_token) each(ngtcp2_crypto_get_path_challenge_data_cb) \
  each(ngtcp2_crypto_gnutls_configure_client_session) each(ngtcp2_crypto_gnutls_configure_server_session) \
  each(ngtcp2_crypto_hp_mask_cb) each(ngtcp2_crypto_recv_client_initial_cb) \
  each(ngtcp2_crypto_recv_crypto_data_cb) each(ngtcp2_crypto_recv_retry_cb) each(ngtcp2_crypto_update_key_cb) \
  each(ngtcp2_crypto_verify_retry_token) each(ngtcp2_crypto_version_negotiation_cb) each(ngtcp2_crypto_write_retry) \
  each(ngtcp2_path_storage_zero) \
  each(ngtcp2_pkt_write_stateless_reset) each(ngtcp2_pkt_write_version_negotiation) \
  each(ngtcp2_settings_default_versioned) each(ngtcp2_strerror) each(ngtcp2_transport_params_default_versioned)
// clang-format on

namespace System::QUIC {

// Within this namespace each name is a pointer to the function of that name.
#define QUIC_POINTER(name) extern decltype(::name)* name;
QUIC_FUNCTIONS(QUIC_POINTER)
#undef QUIC_POINTER

/// Before any of them is called. Throws std::runtime_error.
void loadFunctions();

// Where the libraries of Debian 12 and 13 differ in more than a name.

template <class Head>
std::string_view tokenOf(const Head& head) {
  if constexpr (requires { head.tokenlen; }) {
    return {reinterpret_cast<const char*>(head.token), head.tokenlen};
  } else {
    return {reinterpret_cast<const char*>(head.token.base), head.token.len};
  }
}

template <class Settings, class Head>
void setToken(Settings& settings, const Head& head) {
  settings.token = head.token;
  if constexpr (requires { head.tokenlen; }) settings.tokenlen = head.tokenlen;
}

template <class Parameters>
void setOriginal(Parameters& parameters, const ngtcp2_cid& id) {
  parameters.original_dcid = id;
  if constexpr (requires { parameters.original_dcid_present; }) parameters.original_dcid_present = 1;
}

/// The code with which the peer closed the connection: `closedWith(ngtcp2_conn_get_ccerr, connection)`.
template <class Get>
uint64_t closedWith(Get get, ngtcp2_conn* connection) {
  if constexpr (std::is_invocable_v<Get, ngtcp2_conn*>) {
    return get(connection)->error_code;
  } else {
    ngtcp2_ccerr told;
    get(connection, &told);
    return told.error_code;
  }
}

}  // namespace System::QUIC
