#pragma once

#include <map>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "PlimCore/Person/PromptAnswer.h"
#include "PlimCore/Records/AgentDeeds.h"

/// How the cards ended that the person was shown.
namespace PlimCore {

/// What a card asked.
struct CardAsk {
  /// To approve an agent's action.
  struct Agent {
    AgentAsk ask;
    bool operator==(const Agent&) const = default;
  };
  struct Question {
    PlimWords::Phrase text;
    bool operator==(const Question&) const = default;
  };
  struct SignIn {
    std::string asker;
    bool operator==(const SignIn&) const = default;
  };
  struct AgentKey {
    std::string agent;
    bool operator==(const AgentKey&) const = default;
  };
  /// Who moves a value, from where, to where.
  struct Handoff {
    std::string by;
    std::string from;
    std::string to;
    bool operator==(const Handoff&) const = default;
  };
  /// A prompt of the system.
  struct Prompt {
    std::string app;
    std::string text;
    bool operator==(const Prompt&) const = default;
  };

  std::variant<Agent, Question, SignIn, AgentKey, Handoff, Prompt> value;

  /// The agent's ask; missing when the card asked anything else.
  const AgentAsk* agent() const {
    const Agent* agent = std::get_if<Agent>(&value);
    return agent ? &agent->ask : nullptr;
  }
  bool operator==(const CardAsk&) const = default;
};
BASE_JSON(CardAsk);

struct CardAnswer {
  enum class Ending {
    yes,
    always,
    no,
    timedOut,
    picked  ///< a button that is none of these
  };

  double at = 0;  ///< when the card ended, since 1970
  CardAsk asked;
  Ending ending = Ending::yes;
  std::optional<PlimWords::Phrase> button;  ///< the words on the pressed one
  std::optional<std::string> device;        ///< where it was answered
  std::optional<bool> auto_;                ///< true when a standing rule answered

  /// `button` is the index of the pressed one, if any; `answers` tells what buttons mean.
  static Ending endingOf(std::optional<int64_t> button, const std::map<PromptAnswer, int64_t>& answers);

  bool operator==(const CardAnswer&) const = default;
};
constexpr auto textsOf(CardAnswer::Ending) {
  using enum CardAnswer::Ending;
  return Base::texts<CardAnswer::Ending>(
      {{yes, "yes"}, {always, "always"}, {no, "no"}, {timedOut, "timedOut"}, {picked, "picked"}});
}
BASE_JSON(CardAnswer);

/// The book of ended cards. Any thread may record and read.
class CardAnswers {
 public:
  using Save = NewestFirst<CardAnswer>::Save;

  CardAnswers(size_t kept, const Base::WallClock& clock, std::vector<CardAnswer> saved = {}, Save save = {});

  std::vector<CardAnswer> all() const { return log_.all(); }
  void record(CardAsk asked, CardAnswer::Ending ending, std::optional<PlimWords::Phrase> button = {},
              std::optional<std::string> by = {}, bool byRule = false);

 private:
  const Base::WallClock& clock_;
  NewestFirst<CardAnswer> log_;
};

}  // namespace PlimCore
