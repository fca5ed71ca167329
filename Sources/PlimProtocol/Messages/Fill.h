#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"

/// A device has something from the vault typed into the field that has the keyboard. No value travels to the device.
namespace PlimProtocol {

/// A login that fits the field's page or application.
struct FillLogin {
  std::string name;
  std::string account;
  bool downgraded = false;  ///< kept for a page over HTTPS, while this one came without
  bool operator==(const FillLogin&) const = default;
};
BASE_JSON(FillLogin);

/// What can be filled now.
struct FillTarget {
  // The option by which a device opens and locks the vault.
  static constexpr const char* lockID = "vaultLock";
  static constexpr const char* open = "open";
  static constexpr const char* lock = "lock";

  std::optional<std::string> app;
  std::optional<std::string> field;  ///< its label
  bool secure = false;               ///< a password field
  std::vector<std::string> names;    ///< all that the vault could give
  std::optional<std::string> refusal;
  std::string mark;                 ///< names the field
  std::optional<std::string> said;  ///< how the fill went that this answers
  bool filled = false;
  std::optional<std::string> place;
  std::optional<std::vector<FillLogin>> logins;
  std::optional<bool> locked;  ///< only true
  bool operator==(const FillTarget&) const = default;
};
BASE_JSON(FillTarget);

struct FillValue {
  std::string name;
  std::string mark;            ///< of the field that the person saw
  std::optional<bool> signIn;  ///< the account, then the password
  bool operator==(const FillValue&) const = default;
};
BASE_JSON(FillValue);

}  // namespace PlimProtocol
