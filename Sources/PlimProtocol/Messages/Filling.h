#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"

/// A device has values of the vault put into the field that has the keyboard. None of these messages carries a value.
namespace PlimProtocol {

struct FillLogin {
  std::string name;
  std::string account;
  bool downgraded;  ///< kept for protected pages, and the field's is not
  bool operator==(const FillLogin&) const = default;
};
BASE_JSON(FillLogin);

/// The field, and what fits it.
struct FillTarget {
  std::optional<std::string> app;
  std::optional<std::string> field;
  bool secure = false;             ///< it hides what is typed
  std::vector<std::string> names;  ///< of all that can be put in
  std::optional<std::string> refusal;
  std::string mark;                 ///< names the field
  std::optional<std::string> said;  ///< what came of the filling that this answers
  bool filled = false;
  std::optional<std::string> place;
  std::optional<std::vector<FillLogin>> logins;
  std::optional<bool> locked;  ///< only told when the vault is
  bool operator==(const FillTarget&) const = default;
};
BASE_JSON(FillTarget);

struct FillValue {
  std::string name;
  std::string mark;            ///< of the field that the person saw
  std::optional<bool> signIn;  ///< account and password, from the account's field on
  bool operator==(const FillValue&) const = default;
};
BASE_JSON(FillValue);

}  // namespace PlimProtocol
