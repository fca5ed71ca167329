#pragma once

#include <stdexcept>
#include <string>

#include "Base/Files/Files.h"
#include "System/Net/Identity.h"

namespace plim_host {

/// The certificate with which agents elsewhere recognise this host, as files in a folder of its name. The program
/// "openssl" makes and reads them. What it cannot do is thrown in its own words.
class DoorCertificate {
 public:
  struct Failed : std::runtime_error {
    using std::runtime_error::runtime_error;
  };

  /// Of all names, with the key of the authority's account.
  static const Base::Path& root();
  static Base::Path accountFile() { return root() / "acme-account.key"; }

  /// Throws Failed when it is no name of a host: it comes from outside.
  explicit DoorCertificate(std::string name);
  /// The one that was installed last; missing when there is none.
  static std::optional<DoorCertificate> last();

  const std::string& name() const { return name_; }

  /// Whether there is one that can be used for that many seconds more.
  bool isGood(double seconds) const;
  /// Whether it is time for a new one: `before` seconds ahead of its end, or in the last third of a shorter life.
  bool isDue(double before) const;

  /// What an authority wants for a new one, in DER. The key stays the same.
  std::string request() const;
  /// Puts a new one in place of the old, in PEM with those that lead to the authority. The old one stays when it does
  /// not fit.
  void install(const std::string& chain) const;
  System::Identity identity() const;

 private:
  Base::Path key() const { return folder_ / "key.pem"; }
  Base::Path chain() const { return folder_ / "chain.pem"; }
  Base::Path bundle() const { return folder_ / "door.p12"; }

  std::string name_;
  Base::Path folder_;
};

}  // namespace plim_host
