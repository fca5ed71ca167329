#pragma once

#include <stdexcept>
#include <string>

#include "Base/JSON/Record.h"

namespace PlimMCP {

/// Why a request for a secret ended without one. Agents and the journal read the code.
struct VaultInputError : std::runtime_error {
  enum class Code {
    badArguments,
    notAuthorized,     ///< the key may not ask for this
    scopeChanged,      ///< what was asked for, or the key, is no longer what it was
    unsupported,       ///< a sound request that this host does not carry out
    contextChanged,    ///< another vault than the one that was named
    notFound,          ///< no such request
    nameTaken,         ///< an item of that name is kept already
    revisionConflict,  ///< the item has changed
    requestConflict,   ///< the id belongs to another request, or too many wait for the person
    requestCancelled,
    badValue,            ///< nothing was typed, or what no vault keeps
    interrupted,         ///< the host ended before the answer
    storageUnavailable,  ///< a file could not be read or written
    storageUnknown       ///< the value may be kept or not
  };
  explicit VaultInputError(Code code);
  Code code;
};
constexpr auto textsOf(VaultInputError::Code) {
  using enum VaultInputError::Code;
  return Base::texts<VaultInputError::Code>({{badArguments, "bad_arguments"},
                                             {notAuthorized, "not_authorized"},
                                             {scopeChanged, "scope_changed"},
                                             {unsupported, "unsupported"},
                                             {contextChanged, "context_changed"},
                                             {notFound, "not_found"},
                                             {nameTaken, "name_taken"},
                                             {revisionConflict, "revision_conflict"},
                                             {requestConflict, "request_conflict"},
                                             {requestCancelled, "request_cancelled"},
                                             {badValue, "bad_value"},
                                             {interrupted, "interrupted"},
                                             {storageUnavailable, "storage_unavailable"},
                                             {storageUnknown, "storage_unknown"}});
}
inline VaultInputError::VaultInputError(Code code) : std::runtime_error(std::string(Base::textOf(code))), code(code) {}

}  // namespace PlimMCP
