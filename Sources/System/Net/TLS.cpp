#include "System/Net/TLS.h"

#include <openssl/bio.h>
#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <poll.h>

#include <exception>
#include <utility>

#include "Base/Threads/Monitor.h"
#include "System/Crypto/Certificates.h"
#include "System/Crypto/OpenSSL.h"

namespace System {

struct Identity::Context {
  OpenSSL::Owned<SSL_CTX, SSL_CTX_free> settings{SSL_CTX_new(TLS_server_method())};
};

namespace {

using OpenSSL::Certificate, OpenSSL::Chain, OpenSSL::Key, OpenSSL::Owned;
using Bytes = Owned<BIO, BIO_free>;

[[noreturn]] void fail(std::string_view what) {
  const char* reason = ERR_reason_error_string(ERR_peek_last_error());
  ERR_clear_error();
  throw NetError(std::string(what) + ": " + (reason ? reason : "unknown reason") + ".");
}

Bytes reading(std::string_view text) { return Bytes(BIO_new_mem_buf(text.data(), static_cast<int>(text.size()))); }

int chooseProtocol(SSL*, const unsigned char** chosen, unsigned char* length, const unsigned char* offered,
                   unsigned count, void*) {
  static constexpr unsigned char ours[] = "\x08http/1.1";
  unsigned char* found = nullptr;
  int result = SSL_select_next_proto(&found, length, ours, sizeof ours - 1, offered, count);
  *chosen = found;
  return result == OPENSSL_NPN_NEGOTIATED ? SSL_TLSEXT_ERR_OK : SSL_TLSEXT_ERR_NOACK;
}

std::shared_ptr<Identity::Context> contextOf(const Certificate& own, const Key& key, const Chain& chain) {
  auto context = std::make_shared<Identity::Context>();
  SSL_CTX* settings = context->settings.get();
  if (SSL_CTX_use_cert_and_key(settings, own.get(), key.get(), chain.get(), 1) != 1) {
    fail("The certificate and the key do not fit");
  }
  SSL_CTX_set_min_proto_version(settings, TLS1_2_VERSION);
  SSL_CTX_set_alpn_select_cb(settings, chooseProtocol, nullptr);
  // Many peers go without a farewell; who reads knows from the content whether it is whole.
  SSL_CTX_set_options(settings, SSL_OP_IGNORE_UNEXPECTED_EOF | SSL_OP_NO_RENEGOTIATION);
  SSL_CTX_set_mode(settings,
                   SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER | SSL_MODE_RELEASE_BUFFERS);
  return context;
}

/// The way from the library to the socket, which must not raise SIGPIPE.
struct Wire {
  std::unique_ptr<Socket> socket;
  std::exception_ptr failure;  ///< what the socket threw within the library
};

Wire& wireOf(BIO* bio) { return *static_cast<Wire*>(BIO_get_data(bio)); }

int sendFor(BIO* bio, const char* bytes, int count) {
  BIO_clear_retry_flags(bio);
  try {
    size_t sent = wireOf(bio).socket->writeNow({bytes, static_cast<size_t>(count)});
    if (sent) return static_cast<int>(sent);
    BIO_set_retry_write(bio);
  } catch (const NetError&) {
    wireOf(bio).failure = std::current_exception();
  }
  return -1;
}

int receiveFor(BIO* bio, char* into, int room) {
  BIO_clear_retry_flags(bio);
  try {
    if (std::optional<size_t> count = wireOf(bio).socket->readNow({into, static_cast<size_t>(room)})) {
      if (*count == 0) BIO_set_flags(bio, BIO_FLAGS_IN_EOF);
      return static_cast<int>(*count);
    }
    BIO_set_retry_read(bio);
  } catch (const NetError&) {
    wireOf(bio).failure = std::current_exception();
  }
  return -1;
}

long controlFor(BIO* bio, int what, long, void*) {
  if (what == BIO_CTRL_EOF) return BIO_test_flags(bio, BIO_FLAGS_IN_EOF) != 0;
  return what == BIO_CTRL_FLUSH;
}

const BIO_METHOD* way() {
  static const BIO_METHOD* const method = [] {
    BIO_METHOD* made = BIO_meth_new(BIO_get_new_index() | BIO_TYPE_SOURCE_SINK, "socket");
    BIO_meth_set_write(made, sendFor);
    BIO_meth_set_read(made, receiveFor);
    BIO_meth_set_ctrl(made, controlFor);
    return made;
  }();
  return method;
}

class Encrypted : public Stream {
 public:
  Encrypted(std::unique_ptr<Socket> socket, const Identity& identity)
      : wire_{std::move(socket), {}}, identity_(identity), session_(SSL_new(identity.context()->settings.get())) {
    if (!session_) fail("A TLS connection cannot be made");
    BIO* bio = BIO_new(way());
    BIO_set_data(bio, &wire_);
    BIO_set_init(bio, 1);
    SSL_set_bio(session_.get(), bio, bio);
    SSL_set_accept_state(session_.get());
  }

  size_t read(std::span<char> into, const Limit& limit) override {
    size_t count = 0;
    while (short waits = step([&](SSL* session) { return SSL_read_ex(session, into.data(), into.size(), &count); })) {
      wire_.socket->waitUntil(waits, limit);
    }
    return count;
  }

  std::optional<size_t> readNow(std::span<char> into) override {
    size_t total = 0;
    while (total < into.size()) {
      size_t count = 0;
      std::span<char> room = into.subspan(total);
      if (step([&](SSL* session) { return SSL_read_ex(session, room.data(), room.size(), &count); })) {
        return total ? std::optional(total) : std::nullopt;
      }
      if (count == 0) break;
      total += count;
    }
    return total;
  }

  void write(std::string_view bytes, const Limit& limit) override {
    while (!bytes.empty()) {
      size_t count = 0;
      while (short waits =
                 step([&](SSL* session) { return SSL_write_ex(session, bytes.data(), bytes.size(), &count); })) {
        wire_.socket->waitUntil(waits, limit);
      }
      if (count == 0) throw NetError("The peer ended the connection before all was sent.");
      bytes.remove_prefix(count);
    }
  }

  void finish() override {
    {
      Base::Monitor::Hold hold(monitor_);
      if (SSL_is_init_finished(session_.get())) SSL_shutdown(session_.get());
      ERR_clear_error();
    }
    wire_.socket->finish();
  }
  void close() override { wire_.socket->close(); }
  Address peer() const override { return wire_.socket->peer(); }
  int descriptor() const override { return wire_.socket->descriptor(); }

 private:
  /// One try of an operation: 0 when it is done or the peer has ended, else what the socket has to be ready for.
  template <class Operation>
  short step(Operation operation) {
    Base::Monitor::Hold hold(monitor_);
    ERR_clear_error();
    int result = operation(session_.get());
    if (wire_.failure) std::rethrow_exception(std::exchange(wire_.failure, nullptr));
    if (result == 1) return 0;
    switch (SSL_get_error(session_.get(), result)) {
      case SSL_ERROR_ZERO_RETURN:
        return 0;
      case SSL_ERROR_WANT_READ:
        return POLLIN;
      case SSL_ERROR_WANT_WRITE:
        return POLLOUT;
      default:
        fail("The encrypted connection to " + wire_.socket->peer().host + " broke");
    }
  }

  Wire wire_;
  const Identity identity_;
  Base::Monitor monitor_;
  Owned<SSL, SSL_free> session_ GUARDED_BY(monitor_);
};

}  // namespace

Identity Identity::fromPEM(std::string_view certificates, std::string_view key) {
  Bytes texts = reading(certificates);
  Certificate own(PEM_read_bio_X509(texts.get(), nullptr, nullptr, nullptr));
  if (!own) fail("The certificate cannot be read");
  Chain chain(sk_X509_new_null());
  while (X509* next = PEM_read_bio_X509(texts.get(), nullptr, nullptr, nullptr)) sk_X509_push(chain.get(), next);
  ERR_clear_error();
  char none[] = "";  // in place of a question at the terminal
  Key secret(PEM_read_bio_PrivateKey(reading(key).get(), nullptr, nullptr, none));
  if (!secret) fail("The key of the certificate cannot be read");
  Identity identity;
  identity.context_ = contextOf(own, secret, chain);
  return identity;
}

Identity Identity::of(const KeyAndCertificates& held) {
  auto read = [](const std::string& der) {
    const unsigned char* at = OpenSSL::bytes(der);
    Certificate certificate(d2i_X509(nullptr, &at, static_cast<long>(der.size())));
    if (!certificate) fail("The certificate cannot be read");
    return certificate;
  };
  const unsigned char* at = OpenSSL::bytes(held.key);
  const Key key(d2i_AutoPrivateKey(nullptr, &at, static_cast<long>(held.key.size())));
  if (!key || held.certificates.empty()) fail("The key of the certificate cannot be read");
  const Chain chain(sk_X509_new_null());
  for (size_t i = 1; i < held.certificates.size(); i++) {
    sk_X509_push(chain.get(), read(held.certificates[i]).release());
  }
  Identity identity;
  identity.context_ = contextOf(read(held.certificates.front()), key, chain);
  return identity;
}

std::unique_ptr<Stream> encrypted(std::unique_ptr<Socket> socket, const Identity& identity) {
  return std::make_unique<Encrypted>(std::move(socket), identity);
}

}  // namespace System
