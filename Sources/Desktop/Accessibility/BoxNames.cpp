#include "Desktop/Accessibility/BoxNames.h"

#include <atspi/atspi-constants.h>

#include "Desktop/Accessibility/Lookup.h"
#include "Desktop/Accessibility/Names.h"
#include "Desktop/Accessibility/Values.h"

namespace Desktop {

std::vector<std::string> boxNames(Conversation& conversation, Element element) {
  constexpr int deepest = 20;
  std::vector<Element> around;
  for (int i = 0; i < deepest; i++) {
    around.push_back(element);
    const uint32_t role = Lookup::read(conversation, element, Detail::glance).role;
    if (role == ATSPI_ROLE_ALERT || role == ATSPI_ROLE_DIALOG) break;
    const std::optional<Element> parent = Lookup::parent(conversation, element).value;
    if (role == ATSPI_ROLE_DOCUMENT_WEB || role == ATSPI_ROLE_FRAME || !parent || *parent == element) return {};
    element = *parent;
  }
  std::vector<Element> parts;
  for (const Element& each : around) {
    conversation.ask(each, Bus::getChildren, nullptr, [&](Code, GVariant* values) {
      for (Element& part : Values::elements(values)) parts.push_back(std::move(part));
    });
  }
  conversation.finish();
  std::vector<std::string> names;
  for (const Element& each : parts) {
    conversation.ask(each, Bus::getAttributes, nullptr, [&](Code, GVariant* values) {
      for (const auto& [name, value] : Values::attributes(values)) {
        if (name == "class" || name == "id") names.push_back(value);
      }
    });
  }
  conversation.finish();
  return names;
}

}  // namespace Desktop
