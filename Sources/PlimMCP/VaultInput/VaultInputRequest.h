#pragma once

#include <optional>
#include <string>
#include <variant>

#include "PlimMCP/VaultInput/VaultInputScope.h"

namespace PlimMCP {

/// What an agent wants of the vault into which the person types secrets.
struct VaultInputRequest {
  /// The vault, and the journal of its requests, that the agent means.
  struct Context {
    std::string storeID, journalID;
    bool operator==(const Context&) const = default;
  };

  struct Create {
    VaultInputScope scope;
    std::optional<std::string> accountRef;  ///< of a login: "{{vault:NAME}}"
    bool operator==(const Create&) const = default;
  };
  struct Replace {
    std::string name, revision;
    bool operator==(const Replace&) const = default;
  };
  struct Change {
    std::variant<Create, Replace> value;
    const Create* create() const { return std::get_if<Create>(&value); }
    /// What a new value is to be that has no account; null for any other change.
    const VaultInputScope* newValue() const;
    bool operator==(const Change&) const = default;
  };

  struct Describe {
    bool operator==(const Describe&) const = default;
  };
  struct Inspect {
    Context context;
    std::string name;
    bool operator==(const Inspect&) const = default;
  };
  /// A value is to be typed. The id is the agent's, a UUID in lower case.
  struct Ask {
    Context context;
    std::string id;
    Change change;
    std::string why;
    bool operator==(const Ask&) const = default;
  };
  struct Status {
    Context context;
    std::string id;
    bool operator==(const Status&) const = default;
  };
  struct Cancel {
    Context context;
    std::string id;
    bool operator==(const Cancel&) const = default;
  };
  struct Operation {
    std::variant<Describe, Inspect, Ask, Status, Cancel> value;
    bool operator==(const Operation&) const = default;
  };

  Operation operation;

  /// The arguments of a call. Throws VaultInputError.
  static VaultInputRequest parse(const Base::JSON& value);
  /// When a value is to be typed.
  const Ask* ask() const { return std::get_if<Ask>(&operation.value); }
  bool operator==(const VaultInputRequest&) const = default;
};
BASE_JSON(VaultInputRequest::Context);
BASE_JSON(VaultInputRequest);

}  // namespace PlimMCP
