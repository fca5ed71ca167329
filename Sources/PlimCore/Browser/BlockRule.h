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
PlimWords::Phrase onCard();    ///< the note beside a tab's picture
PlimWords::Phrase onScreen();  ///< the note beside a window of the desktop

/// The last thing that the person did for an agent.
struct Done {
  BlockKind kind = BlockKind::action;
  std::string site;
  double at = 0;
  bool operator==(const Done&) const = default;
};
/// Whether the person did the same on the same site less than `within` seconds ago.
bool justDone(const Block& block, const std::optional<Done>& done, double now, double within);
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
