#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "PlimCore/Person/PersonPrompt.h"
#include "PlimCore/Person/PromptCard.h"

namespace PlimCore {

/// The cards for the prompts of the system that are on the screen. A plain value with one owner.
struct PromptDesk {
  struct Show {
    PromptCard card;
    bool operator==(const Show&) const = default;
  };
  struct Gone {
    int64_t id;
    bool operator==(const Gone&) const = default;
  };
  using Effect = std::variant<Show, Gone>;

  /// The button to press on the screen.
  struct Press {
    PersonPrompt prompt;
    std::string label;
    bool operator==(const Press&) const = default;
  };

  std::map<int64_t, PersonPrompt> open;  ///< what each card is about
  std::vector<PromptCard> cards;         ///< oldest first
  std::vector<PersonPrompt> pressed;     ///< answered on a device, and still on the screen
  int64_t next = 1;                      ///< the id of the next card; one given before never comes again

  /// Takes all prompts that are on the screen now, and tells what changes on the devices.
  std::vector<Effect> read(const std::vector<PersonPrompt>& prompts);
  /// The person answered a card. Nothing when there is no such card or button.
  std::optional<Press> choose(int64_t id, int64_t button);
  /// Forgets all cards, when nobody is there to see them. Answers to them find no later card.
  void clear();

  /// The note of a card whose prompt stayed although its button was pressed.
  static const PlimWords::Phrase& notTaken();

  bool operator==(const PromptDesk&) const = default;
};

}  // namespace PlimCore
