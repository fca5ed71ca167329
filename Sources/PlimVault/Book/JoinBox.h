#pragma once

#include <optional>

#include "Base/JSON/Record.h"

namespace PlimVault {

/// A mailbox on the vault server in which two ends that share a code meet. The server sees sealed bytes alone.
struct JoinBox {
  Base::Data ask;
  std::optional<Base::Data> answer;  ///< once the other end gave it
  bool operator==(const JoinBox&) const = default;
};
BASE_JSON(JoinBox);

}  // namespace PlimVault
