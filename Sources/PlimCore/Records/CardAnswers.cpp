#include "PlimCore/Records/CardAnswers.h"

#include <algorithm>

namespace PlimCore {

// Each case is a record of its own; they are only read and written inside of a CardAsk.
#define CASE(Type) \
  BASE_JSON(Type); \
  BASE_FIELDS(Type)

CASE(CardAsk::Agent) { field("_0", it.ask); }
CASE(CardAsk::Question) { field("_0", it.text); }
CASE(CardAsk::SignIn) { field("asker", it.asker); }
CASE(CardAsk::AgentKey) { field("agent", it.agent); }
CASE(CardAsk::Handoff) {
  field("by", it.by);
  field("from", it.from);
  field("to", it.to);
}
CASE(CardAsk::Prompt) {
  field("app", it.app);
  field("text", it.text);
}
BASE_CASES(CardAsk, "agent", "question", "signIn", "agentKey", "handoff", "prompt")

BASE_FIELDS(CardAnswer) {
  field("at", it.at);
  field("asked", it.asked);
  field("ending", it.ending);
  field("button", it.button);
  field("device", it.device);
  field("auto", it.auto_);
}

namespace {

std::vector<CardAnswer> sorted(std::vector<CardAnswer> answers) {
  std::ranges::stable_sort(answers, std::greater(), &CardAnswer::at);
  return answers;
}

}  // namespace

CardAnswer::Ending CardAnswer::endingOf(std::optional<int64_t> button, const std::map<PromptAnswer, int64_t>& answers) {
  if (!button) return Ending::timedOut;
  auto means = [&](PromptAnswer answer) {
    auto found = answers.find(answer);
    return found != answers.end() && found->second == *button;
  };
  if (means(PromptAnswer::yes)) return Ending::yes;
  if (means(PromptAnswer::always)) return Ending::always;
  return means(PromptAnswer::no) ? Ending::no : Ending::picked;
}

CardAnswers::CardAnswers(size_t kept, const Base::WallClock& clock, std::vector<CardAnswer> saved, Save save)
    : clock_(clock), log_(kept, sorted(std::move(saved)), std::move(save)) {}

void CardAnswers::record(CardAsk asked, CardAnswer::Ending ending, std::optional<PlimWords::Phrase> button,
                         std::optional<std::string> by, bool byRule) {
  log_.add({clock_.since1970(), std::move(asked), ending, std::move(button), std::move(by),
            byRule ? std::optional(true) : std::nullopt});
}

}  // namespace PlimCore
