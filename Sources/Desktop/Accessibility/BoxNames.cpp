#include "Desktop/Accessibility/BoxNames.h"

#include <atspi/atspi-constants.h>

#include "Desktop/Accessibility/Lookup.h"
#include "Desktop/Accessibility/Names.h"
#include "Desktop/Accessibility/Values.h"

namespace Desktop {
namespace {

/// The box around an element, or itself; missing for what lies in a page, or in the window.
std::optional<Element> boxAround(Conversation& conversation, Element element) {
  constexpr int deepest = 20;
  for (int i = 0; i < deepest; i++) {
    const uint32_t role = Lookup::read(conversation, element, Detail::glance).role;
    if (role == ATSPI_ROLE_ALERT || role == ATSPI_ROLE_DIALOG) return element;
    const std::optional<Element> parent = Lookup::parent(conversation, element).value;
    if (role == ATSPI_ROLE_DOCUMENT_WEB || role == ATSPI_ROLE_FRAME || !parent || *parent == element) break;
    element = *parent;
  }
  return std::nullopt;
}

}  // namespace

std::vector<std::string> boxNames(Conversation& conversation, const Element& element) {
  constexpr size_t most = 400;  // parts
  std::vector<std::string> names;
  const std::optional<Element> box = boxAround(conversation, element);
  std::vector<Element> level;
  if (box) level.push_back(*box);
  for (size_t seen = 0; !level.empty() && seen < most; seen += level.size()) {
    std::vector<std::vector<Element>> inside(level.size());
    std::vector<bool> isPage(level.size());  // it may call its parts anything
    for (size_t i = 0; i < level.size(); i++) {
      conversation.ask(level[i], Bus::getRole, nullptr, [&, i](Code, GVariant* values) {
        isPage[i] = Values::number(values) == uint32_t{ATSPI_ROLE_DOCUMENT_WEB};
      });
      conversation.ask(level[i], Bus::getChildren, nullptr,
                       [&, i](Code, GVariant* values) { inside[i] = Values::elements(values); });
      conversation.ask(level[i], Bus::getAttributes, nullptr, [&](Code, GVariant* values) {
        for (const auto& [name, value] : Values::attributes(values)) {
          if (name == "class" || name == "id") names.push_back(value);
        }
      });
    }
    conversation.finish();
    level.clear();
    for (size_t i = 0; i < inside.size(); i++) {
      if (!isPage[i]) level.insert(level.end(), inside[i].begin(), inside[i].end());
    }
  }
  return names;
}

}  // namespace Desktop
