#pragma once

#include <optional>
#include <string>
#include <vector>

#include "PlimCore/Person/PersonPrompt.h"
#include "PlimCore/Session/Errors.h"

namespace plim_host {

class AXReader;

/// The prompts that only the person answers. `apps` are the bundle ids of the programs that show them.

struct PromptNotAnswered : PlimCore::AgentError {
  using AgentError::AgentError;
};

std::vector<PlimCore::PersonPrompt> prompts(AXReader& reader, const std::vector<std::string>& apps);
/// Presses a button of a prompt that still shows as it was read, after entering a text into its field. False when that
/// could not be done.
bool press(AXReader& reader, const std::string& button, const std::optional<std::string>& typed,
           const PlimCore::PersonPrompt& in, const std::vector<std::string>& apps);
/// The same in the only open prompt that has the button, and a field when there is a text. Throws PromptNotAnswered.
void answer(AXReader& reader, const std::string& button, const std::optional<std::string>& typed,
            const std::vector<std::string>& apps);

}  // namespace plim_host
