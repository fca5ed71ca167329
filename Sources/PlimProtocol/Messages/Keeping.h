#pragma once

#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "Base/JSON/Record.h"

/// The device as the vault's keyboard. These messages carry secrets: none of them goes into a log.
namespace PlimProtocol {

/// Where a login is used.
struct KeepPlace {
  struct Site {
    std::string address;
    bool thisHostOnly;  ///< no other host of the same site
    bool operator==(const Site&) const = default;
  };
  struct App {
    std::string bundleID;
    bool operator==(const App&) const = default;
  };
  std::variant<Site, App> value;
  bool operator==(const KeepPlace&) const = default;
};
BASE_JSON(KeepPlace::Site);
BASE_JSON(KeepPlace::App);
BASE_JSON(KeepPlace);

struct KeepLogin {
  std::string account;
  std::vector<KeepPlace> places;
  std::optional<bool> hasOneTime;  ///< told to the device only

  /// The account is taken from the value.
  bool fromValue() const { return account.empty(); }
  bool operator==(const KeepLogin&) const = default;
};
BASE_JSON(KeepLogin);

/// Keep what was typed on the device.
struct KeepValue {
  static constexpr const char* takesLogins = "add-login";  ///< the option row whose form makes it

  std::string name;
  std::string value;
  bool replace = false;
  std::optional<KeepLogin> login;
  std::optional<bool> edit;  ///< an item that exists; counts more than `replace`
  std::optional<std::string> oneTime;
  std::optional<bool> note;
  bool operator==(const KeepValue&) const = default;
};
BASE_JSON(KeepValue);

struct OpenNote {
  std::string name;
  bool operator==(const OpenNote&) const = default;
};
BASE_JSON(OpenNote);

/// The note's text, or why it is not given.
struct NoteText {
  std::string name;
  std::optional<std::string> text;
  std::optional<std::string> refusal;
  bool operator==(const NoteText&) const = default;
};
BASE_JSON(NoteText);

/// The device joins the shared vault under these words.
struct JoinVault {
  static constexpr const char* rowID = "vaultPhone";  ///< the option row for it, and its button
  static constexpr const char* join = "join";

  std::string words;
  bool operator==(const JoinVault&) const = default;
};
BASE_JSON(JoinVault);

}  // namespace PlimProtocol
