#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "Base/JSON/Record.h"
#include "PlimProtocol/Reach/UDPEndpoint.h"

namespace PlimCore {

struct CorePolicy;

/// Whether the host makes a way for a device that asks for one from elsewhere.
namespace PunchRules {

enum class Refusal { notPaired, stale, notPublic };
constexpr auto textsOf(Refusal) {
  return Base::texts<Refusal>({{Refusal::notPaired, "the key is not paired with this computer"},
                               {Refusal::stale, "the request's time is too far from the computer's clock"},
                               {Refusal::notPublic, "the phone's address is not a public one"}});
}

/// Missing when it does. `at` and `now` are seconds since 1970.
std::optional<Refusal> check(const PlimProtocol::UDPEndpoint& seen, int64_t at, bool paired, int64_t now,
                             const CorePolicy& policy);

}  // namespace PunchRules
}  // namespace PlimCore
