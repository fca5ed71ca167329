#include "PlimMCP/Pairing/PairRequest.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimMCP/Pairing/PairNumber.h"

namespace PlimMCP {
namespace {

constexpr char behindDoor = '/';

std::string sorted(std::vector<std::string> names) {
  std::sort(names.begin(), names.end());
  return Base::joined(names, ",");
}

}  // namespace

std::string PairRequest::message() const {
  return Base::joined(std::vector<std::string>{std::string(PairNumber::scheme), challenge, name, agent, keySHA256,
                                               sorted(reach.collections), sorted(reach.items), reach.names ? "1" : "0"},
                      "\n");
}

std::string PairRequest::challengeOf(const std::string& door, const std::string& random) {
  return door.empty() ? random : door + behindDoor + random;
}

std::optional<std::string> PairRequest::doorIn(const std::string& challenge) {
  const size_t end = challenge.find(behindDoor);
  return end == challenge.npos ? std::nullopt : std::optional(challenge.substr(0, end));
}

}  // namespace PlimMCP
