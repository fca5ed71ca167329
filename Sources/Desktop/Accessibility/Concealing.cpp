#include "Desktop/Accessibility/Concealing.h"

#include <atspi/atspi-constants.h>
#include <gio/gio.h>

#include <algorithm>

#include "Base/Time/Clock.h"
#include "Desktop/Accessibility/Lookup.h"
#include "Desktop/Accessibility/Names.h"
#include "Desktop/Accessibility/Values.h"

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

std::vector<Element> childrenOf(Conversation& conversation, const Element& element) {
  std::vector<Element> all;
  conversation.ask(element, Bus::getChildren, nullptr, [&](Code, GVariant* values) { all = Values::elements(values); });
  conversation.finish();
  return all;
}

bool isDocument(uint32_t role) {
  return role == ATSPI_ROLE_DOCUMENT_TEXT || role == ATSPI_ROLE_DOCUMENT_SPREADSHEET ||
         role == ATSPI_ROLE_DOCUMENT_PRESENTATION;
}

}  // namespace

void conceal(Conversation& conversation, const Element& element) {
  Hidden& hidden = conversation.line().hidden();
  const Reading its = Lookup::read(conversation, element, Detail::glance);
  if (!isField(its.properties.role) && !its.states.has(ATSPI_STATE_EDITABLE)) return;  // a tab may have the keyboard
  std::optional<Element> whole;
  eachAround(conversation, element, [&](const Element& around) {
    const Reading its = Lookup::read(conversation, around, Detail::glance);
    if (isDocument(its.role) || its.states.has(ATSPI_STATE_EDITABLE)) whole = around;
    return true;
  });
  if (whole) hidden.conceal(*whole, {.hasParts = true});
  const bool isEntry = its.role == ATSPI_ROLE_ENTRY || its.role == ATSPI_ROLE_PASSWORD_TEXT;
  Hidden::Concealed how{.hasParts = !isEntry && !childrenOf(conversation, element).empty()};
  if (const std::optional<Element> parent = Lookup::parent(conversation, element).value) {
    const std::vector<Element> all = childrenOf(conversation, *parent);
    const auto at = std::ranges::find(all, element);
    if (at != all.end()) how.place = {*parent, static_cast<size_t>(at - all.begin())};
  }
  hidden.conceal(element, std::move(how));
}

void follow(Conversation& conversation, const Element& element) {
  Hidden& hidden = conversation.line().hidden();
  const Hidden::AllConcealed all = hidden.concealedIn(element.program());
  if (all.empty() || hidden.concealed(element)) return;
  const auto hasParts = [](const auto& each) { return each.second.hasParts && !each.second.goneAt; };
  const bool isDeep = std::ranges::any_of(all, hasParts);
  bool isPart = false;
  eachAround(conversation, element, [&](const Element& around) {
    const auto isHere = [&](const auto& each) { return each.second.place && each.second.place->parent == around; };
    if (std::ranges::any_of(all, isHere)) hidden.noteChildren(around, childrenOf(conversation, around));
    isPart = hidden.concealed(around);
    return isDeep && !isPart;
  });
  if (isPart) hidden.conceal(element, {.isPart = true});
}

void checkWatched(Conversation& conversation, const std::string& program) {
  for (const auto& [element, how] : conversation.line().hidden().watchedIn(program)) {
    if (conversation.line().hidden().concealed(element)) continue;
    const Properties its = Lookup::read(conversation, element, Detail::full).properties;
    if (its.value && how.isOpen(*its.value)) conceal(conversation, element);
  }
}

bool hadIn(Conversation& conversation, int32_t pid, double at) {
  Hidden& hidden = conversation.line().hidden();
  bool had = hidden.copied(pid, at);
  for (const std::string& program : hidden.concealing()) {
    for (const auto& [element, its] : hidden.concealedIn(program)) {
      if (Lookup::pidOf(conversation, element) != pid) break;
      had |= its.since <= at && (!its.goneAt || *its.goneAt > at);
      if (its.goneAt) continue;
      if (Lookup::read(conversation, element, Detail::glance).properties.code == Code::gone) hidden.noteGone(element);
    }
  }
  return had;
}

}  // namespace Desktop::Concealing
