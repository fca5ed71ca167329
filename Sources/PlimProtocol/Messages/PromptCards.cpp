#include "PlimProtocol/Messages/PromptCards.h"

#include <fmt/format.h>

#include <algorithm>

namespace PlimProtocol {

PromptShown PromptShown::aged(double seconds) const {
  PromptShown card = *this;
  if (card.life) card.life = std::max(0.0, *card.life - seconds);
  return card;
}

std::string PromptChoice::description() const {
  return fmt::format("PromptChoice(id: {}, button: {}, text: {})", id, button, text ? "hidden" : "none");
}

BASE_FIELDS(PromptShown) {
  field("id", it.id);
  field("app", it.app);
  field("text", it.text);
  field("buttons", it.buttons);
  field("note", it.note);
  field("field", it.field);
  field("code", it.code);
  field("command", it.command);
  field("life", it.life);
  field("said", it.said);
  field("answers", it.answers);
  field("value", it.value);
  field("opens", it.opens);
  field("oneTimeCode", it.oneTimeCode);
  field("owner", it.owner);
  field("entry", it.entry);
  field("tab", it.tab);
  field("window", it.window);
  field("primary", it.primary);
}

BASE_FIELDS(PromptChoice) {
  field("id", it.id);
  field("button", it.button);
  field("text", it.text);
}

BASE_FIELDS(PromptGone) { field("id", it.id); }

}  // namespace PlimProtocol
