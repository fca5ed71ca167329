#pragma once

#include <optional>
#include <string>

#include "Base/JSON/Record.h"
#include "PlimCore/Shared/WebOrigin.h"

namespace PlimFill {

/// A web page asks to be signed in with a kept passkey.
struct WebPasskeySign {
  std::string name;       ///< of the vault item
  Base::Data credential;  ///< the passkey's id
  std::string origin;     ///< of the page, as the browser tells it
  Base::Data challenge;
  std::optional<std::string> user;

  /// Missing for a page that no passkey signs for: it has to be https.
  std::optional<PlimCore::WebOrigin> webOrigin() const;
  /// What is signed, as WebAuthn has it; missing for such a page.
  std::optional<std::string> clientData() const;

  bool operator==(const WebPasskeySign&) const = default;
};
BASE_JSON(WebPasskeySign);

}  // namespace PlimFill
