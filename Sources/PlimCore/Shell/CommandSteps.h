#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "PlimCore/Secrets/SecretRef.h"
#include "PlimWords/Phrase.h"

namespace PlimCore {

/// A stretch of a command as a card shows it: plain text, or a secret that is never shown.
struct CommandRun {
  std::variant<std::string, SecretRef> value;
  bool operator==(const CommandRun&) const = default;
};
std::vector<CommandRun> commandRuns(std::string_view text);

/// A shell command as a short list of steps, for the person who is asked about it. It only reads; whatever it does not
/// understand stays in the text of a step.
struct CommandSteps {
  /// What makes a step worth a second look.
  enum class Mark { removes, deploys, pushes, asAdmin };

  struct Step {
    std::vector<CommandRun> runs;
    std::optional<Mark> mark;
    bool operator==(const Step&) const = default;
  };

  std::optional<std::string> place;  ///< the folder that it changes into first
  std::vector<Step> steps;
  bool stopsOnFail = false;  ///< each step runs only when the one before succeeded

  static CommandSteps of(std::string_view command);
  /// One line for the whole command: its first marked step, or the last, and how many more there are.
  std::string gist(PlimWords::Lang lang) const;

  bool operator==(const CommandSteps&) const = default;
};

std::string name(CommandSteps::Mark mark, PlimWords::Lang lang);

}  // namespace PlimCore
