#pragma once

#include <string>

#include "Base/JSON/Record.h"

namespace PlimCore {

struct WebOrigin;

/// What is known of a passkey without its private key.
struct Passkey {
  std::string site;       ///< the host name it was made for
  std::string user;       ///< the account's name
  Base::Data credential;  ///< its id
  Base::Data userHandle;  ///< the site's id of the account

  /// Whether it may sign for a page of that origin: https, and the site itself or a subdomain of it.
  bool fits(const WebOrigin& origin) const;

  bool operator==(const Passkey&) const = default;
};
BASE_JSON(Passkey);

/// A passkey with its private key, as the maker of keys reads it.
struct PasskeyKey {
  std::string name;  ///< of the vault item that holds it
  Passkey passkey;
  std::string key;

  bool operator==(const PasskeyKey&) const = default;
};

}  // namespace PlimCore
