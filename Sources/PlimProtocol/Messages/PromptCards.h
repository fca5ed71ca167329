#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"

/// Questions that the host puts before the person on every connected device.
namespace PlimProtocol {

/// Show this card. The range of the id tells who asks; see docs/devices.md.
struct PromptShown {
  int64_t id = 0;
  std::string app;  ///< whose question it is; "plim" for the host's own
  std::string text;
  std::vector<std::string> buttons;
  std::optional<std::string> note;
  std::optional<bool> field;        ///< the person types a secret
  std::optional<std::string> code;  ///< to compare with one that is shown elsewhere
  std::optional<std::string> command;
  std::optional<double> life;                             ///< seconds until it lapses
  std::optional<std::string> said;                        ///< by the agent, about the step
  std::optional<std::map<std::string, int64_t>> answers;  ///< buttons by their meaning: "no", "yes", "always"
  std::optional<std::string> value;                       ///< that the step would type or set
  std::optional<std::vector<int64_t>> opens;              ///< buttons that first open the vault
  std::optional<bool> oneTimeCode;
  std::optional<std::vector<int64_t>> owner;  ///< further buttons that only the device's owner may press
  std::optional<std::string> entry;           ///< the kind of text that is asked for
  std::optional<std::string> tab;             ///< of the agent browser
  std::optional<uint32_t> window;
  std::optional<int64_t> primary;  ///< the main button

  /// The card after some seconds: its life is shorter, and never below 0.
  PromptShown aged(double seconds) const;
  bool operator==(const PromptShown&) const = default;
};
BASE_JSON(PromptShown);

/// The person pressed a button.
struct PromptChoice {
  int64_t id = 0;
  int64_t button = 0;
  std::optional<std::string> text;  ///< typed by the person, often a secret: never in a log

  /// For logs: tells only whether there is a text.
  std::string description() const;
  bool operator==(const PromptChoice&) const = default;
};
BASE_JSON(PromptChoice);

/// The card is no longer asked.
struct PromptGone {
  int64_t id = 0;
  bool operator==(const PromptGone&) const = default;
};
BASE_JSON(PromptGone);

}  // namespace PlimProtocol
