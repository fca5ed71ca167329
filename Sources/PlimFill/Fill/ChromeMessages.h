#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "PlimFill/Fill/FillMessages.h"

/// What the browser's extension says, and what it gets. Bytes are base64url texts there.
namespace PlimFill {

/// A page asks to be signed in with a passkey.
struct ChromeAsk {
  std::string kind;    ///< "get"; no other is served
  std::string origin;  ///< of the page
  std::string rpId;    ///< the site whose passkeys it wants
  std::string challenge;
  std::vector<std::string> allow;  ///< ids of passkeys; any when empty

  /// Asks for the passkeys; missing for a page that may not have that site's, and for what is malformed.
  std::optional<FillAsk> listAsk() const;
  /// Signs with the first of the list; missing when there is none.
  std::optional<FillAsk> signAsk(const FillList& list) const;
  bool operator==(const ChromeAsk&) const = default;
};
BASE_JSON(ChromeAsk);

struct ChromeAnswer {
  std::optional<bool> none;
  std::optional<std::string> refused, credential, authenticatorData, signature, userHandle, clientData;

  static ChromeAnswer of(const FillReply& reply);
  /// The vault has nothing to offer; the browser goes on by itself.
  static ChromeAnswer nothing() { return {.none = true}; }
  bool operator==(const ChromeAnswer&) const = default;
};
BASE_JSON(ChromeAnswer);

/// The frames in which a browser speaks to programs: four bytes of length, the lowest first, and the message.
namespace NativeMessage {

/// Missing when there are fewer than four bytes.
std::optional<int64_t> length(std::string_view bytes);
std::string frame(std::string_view message);
/// A message of the agents' hands for the extension; one without a name of its own is about the pointer.
std::string handsLine(std::string_view message);

}  // namespace NativeMessage

}  // namespace PlimFill
