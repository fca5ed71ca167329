#pragma once

#include <functional>
#include <optional>
#include <stdexcept>
#include <string>

#include "Base/Files/Files.h"
#include "Base/Time/Clock.h"
#include "System/Crypto/P256.h"
#include "System/HTTPS/Client.h"

namespace PlimCore {
struct LinkPolicy;
}

namespace PlimLink {

/// Gets certificates from an authority by ACME (RFC 8555). That a name is ours it proves with a record in the DNS.
struct ACMEClient {
  struct Failed : std::runtime_error {
    using std::runtime_error::runtime_error;
  };
  /// Puts a value into the name's record for such proofs, or takes it out again. May throw.
  using Publish = std::function<void(const std::optional<std::string>& value)>;

  System::P256Key account;
  const PlimCore::LinkPolicy& policy;
  const System::HTTPS::Caller& web;
  std::function<void(const std::string&)> log;
  const Base::Clock& clock = Base::bootClock();

  /// The account's key in the file; a missing file is made with a new one. Throws Failed, FileError, and CryptoError
  /// when the file holds no key: then it stays as it is.
  static System::P256Key accountKey(const Base::Path& file);

  /// Orders a certificate, with the request for it in DER, and waits for it. Gives it in PEM, with those that lead to
  /// the authority behind it. Throws Failed, HTTPS::Error, and what `publish` throws.
  std::string certificate(const std::string& name, const std::string& request, const Publish& publish) const;
};

}  // namespace PlimLink
