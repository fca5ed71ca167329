#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/JSON/Record.h"
#include "Base/Time/Date.h"

/// How a device gets to know the host and the host a device.
namespace PlimProtocol {

/// What the QR code says that the host shows: all that a device needs to reach it and to know it is the right one.
struct PairingInvite {
  static constexpr std::string_view scheme = "plim-pair:";

  int64_t v = 1;
  std::optional<std::string> name;  ///< of the machine
  std::string host;                 ///< the fingerprint of its key
  std::string code;                 ///< for one pairing
  std::vector<std::string> addresses;
  uint16_t port = 0;
  Base::Date until;

  std::string text() const;
  static std::optional<PairingInvite> read(std::string_view text);
  bool operator==(const PairingInvite&) const = default;
};
BASE_JSON(PairingInvite);

struct PairRequest {
  std::string code;
  std::string name;  ///< of the device

  /// For logs: without the code.
  std::string description() const { return "PairRequest(name: " + name + ")"; }
  bool operator==(const PairRequest&) const = default;
};
BASE_JSON(PairRequest);

struct PairResult {
  enum class Outcome { paired, wrongCode, expired, noKey, failed };

  Outcome outcome = Outcome::failed;
  bool operator==(const PairResult&) const = default;
};
constexpr auto textsOf(PairResult::Outcome) {
  using enum PairResult::Outcome;
  return Base::texts<PairResult::Outcome>(
      {{paired, "paired"}, {wrongCode, "wrongCode"}, {expired, "expired"}, {noKey, "noKey"}, {failed, "failed"}});
}
BASE_JSON(PairResult);

/// Where the host can be reached.
struct HostAddresses {
  std::vector<std::string> addresses;
  bool operator==(const HostAddresses&) const = default;
};
BASE_JSON(HostAddresses);

}  // namespace PlimProtocol
