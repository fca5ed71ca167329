#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "PlimCore/Admission/Approvals.h"
#include "PlimCore/Person/PersonInput.h"
#include "PlimCore/Person/PromptAnswer.h"
#include "PlimCore/Records/CardAnswers.h"
#include "PlimWords/Phrase.h"

namespace PlimMCP {

/// A card that the host puts before the person, on this machine and on the paired devices. A button is named by its
/// index, counted from 0.
struct PhoneCard {
  int64_t id = 0;
  PlimWords::Phrase text;
  std::vector<PlimWords::Phrase> buttons;
  std::optional<std::string> command = {};  ///< a shell command, as the agent gave it
  std::optional<PlimWords::Phrase> note = {};
  std::optional<std::string> said = {};  ///< the agent's own words
  double life = 0;                       ///< seconds that it stays open
  PlimCore::PromptAnswers answers = {};
  std::optional<std::string> value = {};        ///< shown beside the text
  std::vector<int64_t> vault = {};              ///< buttons that need the vault open
  std::vector<int64_t> owner = {};              ///< buttons that always need the owner's check
  std::optional<PlimCore::CardAsk> asked = {};  ///< for the history, which keeps the text when it is missing
  std::optional<std::string> shown = {};        ///< a text for the person to read
  std::optional<PlimCore::CardField> takes = {};
  bool mayStayEmpty = false;                       ///< who asks has a text of their own for a field that nobody fills
  std::optional<std::string> tab = {};             ///< of the agent browser
  std::optional<uint32_t> window = {};             ///< of this machine
  std::optional<PlimCore::AutoAnswer> auto_ = {};  ///< what a standing approval may answer
  std::optional<int64_t> primary = {};
  std::optional<std::string> who = {};  ///< the agent that asks, by its name; missing for the host

  /// The button that the card is about.
  std::optional<int64_t> doing() const;
  /// Those that are no answer while the field is empty.
  std::vector<int64_t> typed() const;
  /// Missing when there are none.
  std::optional<std::map<std::string, int64_t>> wireAnswers() const;
  bool hasButton(int64_t button) const { return button >= 0 && static_cast<size_t>(button) < buttons.size(); }

  bool operator==(const PhoneCard&) const = default;
};

}  // namespace PlimMCP
