#pragma once

#include <optional>
#include <string>
#include <vector>

#include "PlimMCP/VaultInputService/VaultInputJournal.h"

namespace PlimMCP {

/// Where one request stands, by its events.
struct VaultInputOperation {
  std::string owner, requestID;
  std::optional<VaultInputEvent::Accepted> accepted = {};  ///< missing when it was taken back before
  bool approved = false, declined = false, expired = false, fenced = false, attempted = false;
  std::optional<VaultInputCommit> confirmed = {};
  std::optional<VaultInputError::Code> rejection = {};

  /// Missing when nothing happened to that request.
  static std::optional<VaultInputOperation> replay(const std::vector<VaultInputEvent>& events, const std::string& owner,
                                                   const std::string& requestID);

  /// No answer of the person counts any more.
  bool terminal() const { return confirmed || rejection || declined || expired || fenced || attempted; }
  /// The value went to the vault, and nothing tells whether it is kept.
  bool isUnsettled() const { return attempted && !confirmed && !rejection; }
  /// What the agent reads. `active`: the person's answer is awaited.
  Base::JSON receipt(const VaultInputRequest::Context& context, bool active) const;
};

}  // namespace PlimMCP
