#include "PlimCore/Person/PromptCard.h"

#include <algorithm>

#include "Base/Text/Text.h"

namespace PlimCore {
namespace {

constexpr std::string_view ownApp = "plim";

/// The labels that mean an answer on cards that do not tell.
std::vector<std::string_view> labels(PromptAnswer answer) {
  switch (answer) {
    case PromptAnswer::no:
      return {"거절"};
    case PromptAnswer::yes:
      return {"허용", "승인"};
    case PromptAnswer::always:
      return {"항상 허용"};
  }
  return {};
}

bool isIndex(int64_t button, size_t count) { return button >= 0 && static_cast<size_t>(button) < count; }

bool holds(const std::vector<int64_t>& list, int64_t button) {
  return std::find(list.begin(), list.end(), button) != list.end();
}

}  // namespace

std::optional<int64_t> PromptCard::button(PromptAnswer answer) const {
  if (!answers.empty()) {
    auto found = answers.find(answer);
    if (found == answers.end() || !isIndex(found->second, buttons.size())) return std::nullopt;
    return found->second;
  }
  std::vector<std::string_view> wanted = labels(answer);
  for (size_t i = 0; i < buttons.size(); i++) {
    for (std::string_view label : wanted) {
      if (Base::same(buttons[i], label)) return static_cast<int64_t>(i);
    }
  }
  return std::nullopt;
}

std::optional<int64_t> PromptCard::doing() const {
  if (app != ownApp) return std::nullopt;
  if (primary && isIndex(*primary, buttons.size())) return primary;
  return button(PromptAnswer::yes);
}

std::vector<int64_t> PromptCard::stacked(const std::vector<int64_t>& buttons) const {
  if (app != ownApp || buttons.empty()) return buttons;
  std::optional<int64_t> main = doing();
  std::vector<int64_t> order;
  if (main && *main != buttons.front() && holds(buttons, *main)) order.push_back(*main);
  for (size_t i = 1; i < buttons.size(); i++) {
    if (buttons[i] != main) order.push_back(buttons[i]);
  }
  order.push_back(buttons.front());
  return order;
}

bool PromptCard::asksOwner(int64_t button) const { return holds(opens, button) || holds(owner, button); }

std::string PromptCard::question() const {
  std::string_view question = text;
  if (command && question.ends_with("\n" + *command)) question.remove_suffix(command->size() + 1);
  if (said && question.ends_with(": " + *said)) {
    size_t lineBreak = question.substr(0, question.size() - said->size() - 2).rfind('\n');
    if (lineBreak != std::string_view::npos) question = question.substr(0, lineBreak);
  }
  return std::string(question);
}

std::vector<CommandRun> PromptCard::commandRuns() const {
  return command ? PlimCore::commandRuns(*command) : std::vector<CommandRun>();
}

std::string PromptCard::appTitle(const std::string& app, PlimWords::Lang lang) {
  if (app == "UserNotificationCenter") return say(PlimWords::phrase("Mac 시스템 알림"), lang);
  if (app == "SecurityAgent") return say(PlimWords::phrase("Mac 보안 확인"), lang);
  return app;
}

void PromptCards::shown(PromptCard card) {
  gone(card.id);
  cards.push_back(std::move(card));
}

void PromptCards::gone(int64_t id) {
  std::erase_if(cards, [&](const PromptCard& each) { return each.id == id; });
}

std::optional<PromptCards::Choice> PromptCards::choose(int64_t id, int64_t button) {
  auto found = std::find_if(cards.begin(), cards.end(), [&](const PromptCard& each) { return each.id == id; });
  if (found == cards.end() || !isIndex(button, found->buttons.size())) return std::nullopt;
  gone(id);
  return Choice{id, button};
}

}  // namespace PlimCore
