#pragma once

#include <optional>
#include <string>
#include <vector>

#include "PlimCore/Person/PersonPrompt.h"
#include "PlimCore/Shared/Errors.h"

namespace plim_host {

class AXReader;

/// The prompts that only the person answers: those of the settings' `agentHandsOffApps`.

struct PromptNotAnswered : PlimCore::AgentError {
  using AgentError::AgentError;
};

std::vector<PlimCore::PersonPrompt> prompts(AXReader& reader);
/// Presses a button of a prompt that still shows as it was read, after entering a text into its field. False when that
/// could not be done.
bool press(AXReader& reader, const std::string& button, const std::optional<std::string>& typed,
           const PlimCore::PersonPrompt& in);
/// The same in the only open prompt that has the button, and a field when there is a text. Throws PromptNotAnswered.
void answer(AXReader& reader, const std::string& button, const std::optional<std::string>& typed);

}  // namespace plim_host
