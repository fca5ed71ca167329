#pragma once

#include <optional>
#include <string>
#include <vector>

#include "PlimCore/Person/PersonPrompt.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimWords/Phrase.h"

namespace Desktop {
class Windows;
}

namespace plim_host {

class AXReader;

/// The prompts that only the person answers: those of the settings' `agentHandsOffApps`.

struct PromptNotAnswered : PlimCore::AgentError {
  using AgentError::AgentError;
};

std::vector<PlimCore::PersonPrompt> prompts(AXReader& reader);
/// What a device is told of a window of ours that pictures leave out and that takes none of its input; its button
/// closes such windows. Missing once the window has gone; 0 is no window.
std::optional<PlimCore::PersonPrompt> ownPrompt(Desktop::Windows& windows, uint32_t number, PlimWords::Lang lang);
/// Presses a button of a prompt that still shows as it was read, after entering a text into its field. False when that
/// could not be done.
bool press(AXReader& reader, const std::string& button, const std::optional<std::string>& typed,
           const PlimCore::PersonPrompt& in);
/// The only open prompt that has the button, and a field when a text goes in. Throws PromptNotAnswered.
PlimCore::PersonPrompt promptFor(AXReader& reader, const std::string& button, bool typed);
/// Presses that button there. Throws PromptNotAnswered.
void answer(AXReader& reader, const std::string& button, const std::optional<std::string>& typed);

}  // namespace plim_host
