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
  std::vector<std::string> allow;     ///< ids of passkeys; any when empty
  std::optional<std::string> chosen;  ///< the one that the person picked of several
  std::optional<bool> lists;          ///< it signs with none yet: the person may pick one in a field

  /// Asks for the passkeys; missing for a page that may not have that site's, and for what is malformed.
  std::optional<FillAsk> listAsk() const;
  /// Signs with the chosen one of the list, else with its first; missing when there is none.
  std::optional<FillAsk> signAsk(const FillList& list) const;
  bool operator==(const ChromeAsk&) const = default;
};
BASE_JSON(ChromeAsk);

struct ChromeAnswer;

/// A sign-in form wants something for one of its fields.
struct ChromeFill {
  /// What there is, or what the login of that name holds. An account is in the list already, unless it is hidden there.
  enum class What { logins, codes, account, password, code };

  What fill;
  std::string origin;  ///< of the page
  std::optional<std::string> name;

  bool isList() const { return fill == What::logins || fill == What::codes; }
  /// Asks for the site's logins; missing for a page that gets none.
  std::optional<FillAsk> listAsk() const;
  /// Asks for the secret; missing unless the login is one of the site's.
  std::optional<FillAsk> secretAsk(const FillList& list) const;
  /// What of the reply it wanted.
  ChromeAnswer answerOf(const FillReply& reply) const;
};
constexpr auto textsOf(ChromeFill::What) {
  using What = ChromeFill::What;
  return Base::texts<What>({{What::logins, "logins"},
                            {What::codes, "codes"},
                            {What::account, "account"},
                            {What::password, "password"},
                            {What::code, "code"}});
}
BASE_JSON(ChromeFill);

/// What the person can pick in the page.
struct ChromeEntry {
  std::string name, account;
  std::optional<bool> codes;
  std::optional<std::string> credential;  ///< of a passkey
  std::optional<bool> hidden;             ///< an agent may be looking, and is not to know of it
  bool operator==(const ChromeEntry&) const = default;
};
BASE_JSON(ChromeEntry);

struct ChromeAnswer {
  std::optional<bool> none;
  std::optional<bool> away;  ///< the host does not answer
  std::optional<std::string> refused, credential, authenticatorData, signature, userHandle, clientData;
  std::optional<std::string> account, password, code;
  std::optional<std::vector<ChromeEntry>> logins;  ///< the site's alone
  std::optional<std::vector<ChromeEntry>> choose;  ///< one of these passkeys

  static ChromeAnswer of(const FillReply& reply);
  static ChromeAnswer loginsOf(const FillList& list);
  static ChromeAnswer passkeysOf(const FillList& list);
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
