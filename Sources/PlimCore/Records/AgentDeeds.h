#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"
#include "Base/Threads/Bound.h"
#include "Base/Time/Clock.h"
#include "PlimCore/Actions/Action.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Actions/Admission.h"
#include "PlimCore/Shared/NewestFirst.h"
#include "PlimWords/Phrase.h"

/// What agents did, for the person.
namespace PlimCore {

class SecretFilter;

/// What an agent asked for, fit to be shown: it never holds a secret.
struct AgentAsk {
  std::string name;                    ///< an action's name, or the tool's for a look
  std::optional<std::string> subject;  ///< what it was about, in a line
  AgentDoor door = AgentDoor::local;
  std::optional<std::string> client;

  /// What the running step presses, as the person knows it, and in which application. Bound once for each step, since
  /// cards find their step by what was asked.
  struct Pressed {
    std::string element, app;
  };
  static const Base::Bound<Pressed> pressed;

  /// Missing for the person's own actions. The filter covers secrets that were written into a command or an address.
  static std::optional<AgentAsk> of(const Action& action, const Actor& by, const SecretFilter& filter);
  static std::optional<std::string> subjectOf(const Action& action);

  /// The name in plain words.
  std::string said(PlimWords::Lang lang) const;

  bool operator==(const AgentAsk&) const = default;
};
BASE_JSON(AgentAsk);
inline const Base::Bound<AgentAsk::Pressed> AgentAsk::pressed;

struct AgentDeed {
  enum class Outcome {
    done,
    read,      ///< it only looked
    failed,    ///< allowed, but it could not be carried out
    declined,  ///< by the person, on the card
    refused,   ///< by the rules
    waited,    ///< held back: the person or another agent had the screen
    asking     ///< a card waits for the person
  };

  double at = 0;  ///< since 1970
  AgentAsk ask;
  std::optional<std::string> summary;  ///< the agent's own account of it
  Outcome outcome = Outcome::done;

  static Outcome outcomeOf(const Admission& admission, bool failed);
  /// It came to nothing.
  bool blocked() const;

  bool operator==(const AgentDeed&) const = default;
};
constexpr auto textsOf(AgentDeed::Outcome) {
  using enum AgentDeed::Outcome;
  return Base::texts<AgentDeed::Outcome>({{done, "done"},
                                          {read, "read"},
                                          {failed, "failed"},
                                          {declined, "declined"},
                                          {refused, "refused"},
                                          {waited, "waited"},
                                          {asking, "asking"}});
}
BASE_JSON(AgentDeed);

/// The book of deeds. Any thread may record and read.
class AgentDeeds {
 public:
  using Save = NewestFirst<AgentDeed>::Save;

  /// The clock and the filter outlive the book.
  AgentDeeds(size_t kept, const Base::WallClock& clock, const SecretFilter& filter, std::vector<AgentDeed> saved = {},
             Save save = {});

  std::vector<AgentDeed> all() const { return log_.all(); }
  /// There has to be one.
  AgentDeed newest() const { return log_.newest(); }
  /// An agent's action as it was decided; the person's own leave no deed. `failed`: it could not be carried out.
  void record(const Action& action, const Actor& by, std::optional<std::string> summary, const Admission& admission,
              bool failed);
  /// Whether an agent may have been at work at that time, since 1970. What is older than a full book is not known.
  bool mayHaveWorked(double at) const;
  /// A look with a tool that changes nothing.
  void read(std::string tool, AgentDoor door, std::optional<std::string> client);

 private:
  const Base::WallClock& clock_;
  const SecretFilter& filter_;
  const size_t kept_;
  NewestFirst<AgentDeed> log_;
};

}  // namespace PlimCore
