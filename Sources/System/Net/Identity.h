#pragma once

#include <memory>
#include <string>
#include <string_view>

namespace System {

struct KeyAndCertificates;

/// What a server shows to prove its name over TLS: a private key and its certificate, with those that lead to a known
/// authority. Copies share it.
class Identity {
 public:
  /// PEM texts: the certificates, the server's own first, and the key. Throws NetError when they do not fit.
  static Identity fromPEM(std::string_view certificates, std::string_view key);
  /// What a PKCS#12 file holds. Throws NetError when it does not fit.
  static Identity of(const KeyAndCertificates& held);

  struct Context;
  const std::shared_ptr<Context>& context() const { return context_; }

 private:
  std::shared_ptr<Context> context_;
};

}  // namespace System
