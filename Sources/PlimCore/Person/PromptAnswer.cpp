#include "PlimCore/Person/PromptAnswer.h"

namespace PlimCore {

std::map<std::string, int64_t> wire(const PromptAnswers& answers) {
  std::map<std::string, int64_t> wire;
  for (const auto& [answer, button] : answers) wire.emplace(Base::textOf(answer), button);
  return wire;
}

PromptAnswers readAnswers(const std::optional<std::map<std::string, int64_t>>& wire) {
  PromptAnswers answers;
  if (!wire) return answers;
  for (const auto& [text, button] : *wire) {
    if (auto answer = Base::fromText<PromptAnswer>(text)) answers.emplace(*answer, button);
  }
  return answers;
}

}  // namespace PlimCore
