#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "PlimCore/Actions/Action.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Admission/Approvals.h"
#include "PlimCore/Person/PersonInput.h"
#include "PlimCore/Vault/VaultItem.h"
#include "PlimWords/Phrase.h"

namespace PlimMCP {

/// What came of a question to the person.
struct Picked {
  struct Tapped {
    int64_t button;
    bool operator==(const Tapped&) const = default;
  };
  /// The card is still open: ask again with the same key.
  struct StillAsking {
    bool operator==(const StillAsking&) const = default;
  };
  /// The card ended and nobody answered.
  struct Unanswered {
    bool operator==(const Unanswered&) const = default;
  };

  std::variant<StillAsking, Tapped, Unanswered> value;

  static Picked tapped(int64_t button) { return {Tapped{button}}; }
  static Picked stillAsking() { return {StillAsking{}}; }
  static Picked unanswered() { return {Unanswered{}}; }

  /// The pressed button, counted from 0.
  std::optional<int64_t> button() const {
    const Tapped* tapped = std::get_if<Tapped>(&value);
    return tapped ? std::optional(tapped->button) : std::nullopt;
  }
  bool operator==(const Picked&) const = default;
};

/// How tools put questions to the person. A question outlives the call that asked it: the same one asked again, told by
/// its key, finds the same card or the answer that was given in between.
class PersonDesk {
 public:
  /// A place at which a login is used from then on.
  struct NewPlace {
    int64_t button;
    std::string login;
    PlimCore::VaultPlace place;
    bool operator==(const NewPlace&) const = default;
  };
  /// A choice among buttons.
  struct Pick {
    std::string key;
    PlimWords::Phrase text;
    std::vector<PlimWords::Phrase> buttons;
    std::optional<PlimWords::Phrase> note = {};
    std::optional<std::string> said = {};  ///< the agent's own words
    std::optional<std::string> value = {};
    std::vector<int64_t> vault = {};  ///< buttons that need the vault open
    std::vector<int64_t> owner = {};  ///< buttons that always need the owner's check
    std::optional<PlimCore::AutoAnswer> auto_ = {};
    std::optional<int64_t> shows = {};  ///< the button after which the value is hidden nowhere
    std::optional<NewPlace> adds = {};
  };
  /// A choice among buttons for which the person may also type something.
  struct Question {
    std::string key;
    PlimWords::Phrase text;
    std::vector<PlimWords::Phrase> buttons;
    std::optional<PlimWords::Phrase> note = {};
    std::optional<std::string> said = {};   ///< the agent's own words
    std::optional<std::string> shown = {};  ///< a text for the person to read
    std::optional<PlimCore::CardField> field = {};
    std::optional<int64_t> primary = {};  ///< the main button
  };
  struct Answer {
    Picked picked;
    std::optional<std::string> text = {};  ///< what the person typed
    std::optional<std::string> by = {};    ///< the key of the paired device on which they answered
    bool operator==(const Answer&) const = default;
  };

  virtual ~PersonDesk() = default;
  virtual Picked pick(const Pick& pick) = 0;
  virtual Answer ask(const Question& question) = 0;
  /// The person has allowed each of these actions once; that needs no card then.
  virtual void grant(const std::vector<PlimCore::Action>& actions, const PlimCore::Actor& to) = 0;
};

}  // namespace PlimMCP
