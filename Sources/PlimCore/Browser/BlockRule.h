#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "PlimCore/Browser/Block.h"
#include "PlimWords/Phrase.h"

namespace PlimCore {

PlimWords::Phrase title(const AskChoice& choice);

/// The rules for what holds up a page of the agent browser.
namespace BlockRule {

/// The way that the person's settings choose. `ownChrome`: the agent may work in the person's own browser.
Way way(const Block& block, const BrowserSettings& settings, bool ownChrome);

/// Choices for a captcha that takes no taps in the tab.
std::vector<AskChoice> afterLoop(std::vector<AskChoice> choices);
/// Choices where a real mouse serves best.
std::vector<AskChoice> mouseFirst(std::vector<AskChoice> choices);

// What the card says.

PlimWords::Phrase question(const Block& block);
PlimWords::Phrase looped(const Block& block);
PlimWords::Phrase shown(const Block& block);
PlimWords::Phrase onCard();     ///< the note beside a tab's picture
PlimWords::Phrase onScreen();   ///< the note beside a window of the desktop
PlimWords::Phrase suggested();  ///< the note below what a page suggests as its answer

/// What an agent asked of the person, in which tab.
struct HandedOver {
  Block block;
  std::string tab;
  std::string agent;  ///< see Actor::identity
};
/// Whether both are met by doing one of them. A captcha or sign-in is the site's; a step is one of its agent and tab,
/// and what it is about.
bool isSame(const HandedOver& one, const HandedOver& other);
/// What an agent reads that asks for it again.
std::string again(const Block& block);

/// A file name that stays in its folder and is not taken.
std::string savedName(std::string_view suggested, const std::function<bool(const std::string&)>& taken);

// Captchas.

/// Names of the hidden fields that are filled once a captcha is passed.
std::span<const std::string_view> captchaAnswers();
/// Selectors of all that may show a captcha.
std::vector<std::string> captchaBoxes();
/// Whether a page shows a captcha that is not passed yet.
bool isCaptcha(std::string_view title, const std::vector<std::string>& frames, const std::vector<std::string>& answers);

}  // namespace BlockRule

namespace BlockCard {

/// Refusals first, each group in its order.
std::vector<AskChoice> order(std::vector<AskChoice> choices);
/// The place of the choice that the card is about: the first that is no refusal.
std::optional<int64_t> primary(const std::vector<AskChoice>& choices);

}  // namespace BlockCard

}  // namespace PlimCore
