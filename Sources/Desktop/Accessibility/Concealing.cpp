#include "Desktop/Accessibility/Concealing.h"

#include <atspi/atspi-constants.h>

#include <algorithm>

#include "Base/Time/Clock.h"
#include "Desktop/Accessibility/Lookup.h"

namespace Desktop::Concealing {
namespace {

/// Calls `work` with what is around the element, from the inside out, until it gives false.
template <class Work>
void eachAround(Conversation& conversation, Element element, Work work) {
  constexpr int deepest = 60;
  for (int i = 0; i < deepest; i++) {
    const std::optional<Element> parent = Lookup::parent(conversation, element).value;
    if (!parent || !*parent || *parent == element || !work(*parent)) return;
    element = *parent;
  }
}

bool isDocument(uint32_t role) {
  return role == ATSPI_ROLE_DOCUMENT_TEXT || role == ATSPI_ROLE_DOCUMENT_SPREADSHEET ||
         role == ATSPI_ROLE_DOCUMENT_PRESENTATION;
}

}  // namespace

void conceal(Conversation& conversation, const Element& element) {
  Line& line = conversation.line();
  const Reading its = Lookup::read(conversation, element, Detail::glance);
  if (!isField(its.properties.role) && !its.states.has(ATSPI_STATE_EDITABLE)) return;  // a tab may have the keyboard
  std::optional<Element> whole;
  eachAround(conversation, element, [&](const Element& around) {
    const Reading its = Lookup::read(conversation, around, Detail::glance);
    if (isDocument(its.role) || its.states.has(ATSPI_STATE_EDITABLE)) whole = around;
    return true;
  });
  if (whole) line.conceal(*whole, {.hasParts = true});
  const bool isEntry = its.role == ATSPI_ROLE_ENTRY || its.role == ATSPI_ROLE_PASSWORD_TEXT;
  line.conceal(element, {.hasParts = !isEntry && !Lookup::children(conversation, element).value.empty()});
}

bool isInside(Conversation& conversation, const Element& element) {
  Line& line = conversation.line();
  const Line::AllConcealed all = line.concealedIn(element.program());
  const auto hasParts = [](const auto& each) { return each.second.hasParts && !each.second.goneAt; };
  if (std::ranges::none_of(all, hasParts)) return false;
  bool found = false;
  eachAround(conversation, element, [&](const Element& around) {
    found = line.concealed(around);
    return !found;
  });
  if (found) line.conceal(element, {});
  return found;
}

bool hasIn(Conversation& conversation, int32_t pid, double since) {
  Line& line = conversation.line();
  bool has = false;
  for (const std::string& program : line.concealing()) {
    for (auto& [element, its] : line.concealedIn(program)) {
      if (Lookup::pidOf(conversation, element) != pid) break;
      has |= !its.goneAt || *its.goneAt > since;
      const bool isGone =
          !its.goneAt && Lookup::read(conversation, element, Detail::glance).properties.code == Code::gone;
      if (isGone) line.conceal(element, {its.hasParts, Base::monotonicClock().now()});
    }
  }
  return has;
}

}  // namespace Desktop::Concealing
