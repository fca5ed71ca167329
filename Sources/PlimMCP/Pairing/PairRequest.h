#pragma once

#include <functional>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "PlimMCP/Server/Caller.h"

/// Another machine of the person asks this one for an agent key.
namespace PlimMCP {

struct PairRequest {
  std::string hostKey;    ///< bytes: the asking machine's public key in X9.63 form
  std::string challenge;  ///< that this machine gave it
  std::string name;       ///< by which it wants to be known
  std::string agent;
  AgentKeys::Reach reach;
  std::string keySHA256;  ///< of the new key's secret, in lower-case hexadecimal

  /// What the asking machine signs.
  std::string message() const;

  /// A challenge names the door that gives it, where that has a name.
  static std::string challengeOf(const std::string& door, const std::string& random);
  /// Older machines name none.
  static std::optional<std::string> doorIn(const std::string& challenge);
  bool operator==(const PairRequest&) const = default;
};

/// The card on which the person picks the number that the other machine shows.
struct PairCard {
  std::string macName;
  bool isNewPair = false;
  std::string agent;
  AgentKeys::Reach reach;
  std::vector<std::string> choices;

  bool operator==(const PairCard&) const = default;
};

struct PairAnswer {
  enum class Kind { picked, refused, timedOut };

  Kind kind = Kind::timedOut;
  std::string choice;                  ///< the picked one
  std::optional<std::string> by = {};  ///< the key of the paired device that answered

  static PairAnswer picked(std::string choice) { return {Kind::picked, std::move(choice)}; }
  static PairAnswer refused() { return {Kind::refused, {}}; }
  static PairAnswer timedOut() { return {}; }
  bool operator==(const PairAnswer&) const = default;
};

}  // namespace PlimMCP
