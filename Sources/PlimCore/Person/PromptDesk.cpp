#include "PlimCore/Person/PromptDesk.h"

#include <algorithm>

namespace PlimCore {
namespace {

bool holds(const std::vector<PersonPrompt>& list, const PersonPrompt& prompt) {
  return std::find(list.begin(), list.end(), prompt) != list.end();
}

}  // namespace

const PlimWords::Phrase& PromptDesk::notTaken() {
  static const PlimWords::Phrase phrase = PlimWords::phrase("눌렀지만 Mac이 받지 않았어요. Mac에서 직접 답해 주세요.");
  return phrase;
}

std::vector<PromptDesk::Effect> PromptDesk::read(const std::vector<PersonPrompt>& prompts) {
  std::vector<Effect> effects;
  std::erase_if(cards, [&](const PromptCard& card) {
    if (holds(prompts, open.at(card.id))) return false;
    open.erase(card.id);
    effects.push_back(Gone{card.id});
    return true;
  });
  std::erase_if(pressed, [&](const PersonPrompt& each) { return !holds(prompts, each); });

  for (const PersonPrompt& prompt : prompts) {
    bool shown = std::any_of(open.begin(), open.end(), [&](const auto& each) { return each.second == prompt; });
    if (shown) continue;
    PromptCard card{.id = next++, .app = prompt.app, .text = prompt.text};
    if (holds(pressed, prompt)) {
      card.note = say(notTaken(), PlimWords::Lang::ko);
    } else {
      card.buttons = prompt.buttons;
      card.field = prompt.field;
    }
    open.emplace(card.id, prompt);
    cards.push_back(card);
    effects.push_back(Show{std::move(card)});
  }
  return effects;
}

std::optional<PromptDesk::Press> PromptDesk::choose(int64_t id, int64_t button) {
  auto card = std::find_if(cards.begin(), cards.end(), [&](const PromptCard& each) { return each.id == id; });
  if (card == cards.end() || button < 0 || static_cast<size_t>(button) >= card->buttons.size()) return std::nullopt;
  Press press{open.at(id), card->buttons[static_cast<size_t>(button)]};
  cards.erase(card);
  open.erase(id);
  pressed.push_back(press.prompt);
  return press;
}

void PromptDesk::clear() {
  open.clear();
  cards.clear();
  pressed.clear();
}

}  // namespace PlimCore
