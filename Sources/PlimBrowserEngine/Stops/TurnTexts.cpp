#include "PlimBrowserEngine/Stops/TurnTexts.h"

#include <algorithm>
#include <utility>

#include "PlimBrowserEngine/Scripts/Scripts.h"

namespace PlimBrowserEngine {
void TurnTexts::insert(const std::string& tab, const std::string& text) {
  // What a Return or Tab takes away is read before.
  for (size_t at = 0; at < text.size();) {
    const size_t end = std::min(text.find_first_of("\n\t", at), text.size());
    if (end > at) insertInOne(tab, text.substr(at, end - at));
    if (end < text.size()) services_.hands.press(tab, text[end] == '\n' ? "return" : "tab");
    at = end + 1;
  }
}

void TurnTexts::insertInOne(const std::string& tab, const std::string& text) {
  const auto after = [&] {
    if (const std::optional<Hands::Typed> typed = services_.hands.typed(tab)) {
      look(tab, typed->field, typed->before.empty());
    }
  };
  services_.hands.typed(tab);  // that of an agent
  try {
    services_.hands.insert(tab, text);
  } catch (const PlimCore::AgentError&) {
    after();  // a part of it may have gone in
    throw;
  }
  after();
}

void TurnTexts::remove(const std::string& tab) {
  const std::optional<PageObject> field = services_.reader.focused(tab);
  services_.hands.press(tab, "delete");
  if (field) look(tab, *field, false);
}

void TurnTexts::look(const std::string& tab, const PageObject& field, bool wasEmpty) {
  try {
    const PageNode node = services_.reader.nodeOf(field);
    bool was = passwords_.contains(node), isHidden = false;
    services_.tabs.with(tab, [&](Tab& it) {
      was |= it.secrets.contains(node);
      isHidden = it.given.contains(node);
    });
    if (!isHidden) services_.hide(tab, field);
    const Base::JSON held = services_.reader.run(field, Scripts::heldPassword, {was});
    if (!held.string()) return;
    Password& its = passwords_[node];
    // The page took what stood there and emptied the field: that was a whole one.
    if (wasEmpty && !its.text.empty()) services_.secret(its.text, its.address);
    its = {*held.string(), field.address};
  } catch (const PlimCore::AgentError&) {
    // Its page has gone on.
  }
}

void TurnTexts::tell() {
  for (const auto& [node, each] : std::exchange(passwords_, {})) {
    if (!each.text.empty()) services_.secret(each.text, each.address);
  }
}

}  // namespace PlimBrowserEngine
