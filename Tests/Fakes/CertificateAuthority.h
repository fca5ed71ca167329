#pragma once

#include <fmt/format.h>

#include <optional>
#include <string>

#include "Base/JSON/JSON.h"
#include "Fakes/Eventually.h"
#include "Fakes/FreePort.h"
#include "Fakes/TestIdentity.h"

/// A certificate authority that speaks ACME, with a DNS of its own in which the test publishes.
class CertificateAuthority {
 public:
  /// Its certificates are good for so many seconds.
  explicit CertificateAuthority(int64_t validity = 90 * 86400);

  std::string directory() const { return "https://localhost:" + port_ + "/dir"; }
  /// By which clients know the authority itself.
  Base::Path trusted() const { return identity_.certificate(); }

  void publish(const std::string& name, const std::optional<std::string>& proof) const;
  /// Sets the record with a name's proof in the DNS that is managed there, or clears it.
  static void publish(const std::string& dns, const std::string& name, const std::optional<std::string>& proof);
  /// By which clients know the certificates that it gave out, in PEM.
  std::string root() const;

  /// Is away until it starts again, with new certificates of its own.
  void end() { authority_.reset(); }
  void start();

 private:
  bool answers() const;

  const int64_t validity_;
  const TestIdentity identity_;
  const std::string port_ = freePort(), managementPort_ = freePort(), dnsPort_ = freePort(), publishPort_ = freePort();
  std::optional<System::Child> dns_, authority_;
};
