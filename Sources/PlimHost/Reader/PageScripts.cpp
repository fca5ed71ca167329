#include "PlimHost/Reader/PageScripts.h"

#include <algorithm>

#include "Base/Text/Pattern.h"
#include "Base/Text/Text.h"
#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Apps/Apps.h"
#include "PlimCore/Actions/Action.h"
#include "PlimCore/Actions/KeyMeaning.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/FocusedField.h"
#include "PlimHost/Reader/OpenPages.h"
#include "PlimHost/Reader/Surroundings.h"

namespace plim_host {
namespace {

using PlimCore::Action;

/// An address that is a script, also behind the name of its bookmark, as the address bar writes it.
bool holdsScript(std::string_view text) {
  return isScript(text) || Base::lower(std::string(text)).find(" javascript:") != std::string::npos;
}

/// Whether the step presses what it is aimed at.
bool presses(const Action& action) { return action.as<Action::Click>() || PlimCore::meaningOf(action).presses; }

/// The same for what need not be a press: a space or a line end that is typed presses a button, and so does a drag that
/// ends where it began.
bool mayPress(const Action& action) {
  const Action::Type* type = action.as<Action::Type>();
  return presses(action) || action.as<Action::Drag>() ||
         (type && type->text.find_first_of(" \r\n") != std::string::npos);
}

/// Whether the step chooses a bookmark that is a script.
bool choosesScript(AXReader& reader, const Action& action, const Desktop::Element& on) {
  if (!presses(action)) return false;
  const Desktop::Properties its = reader.accessibility().read(on);
  if (its.role == "AXTextField") return false;
  return isScript(its.description) || (its.role == "AXRow" && holdsScript(its.title));
}

/// Whether the step may press a button of such a box from elsewhere: Firefox takes letters with Alt for them, wherever
/// the keyboard is.
bool pressesInBox(AXReader& reader, const Action& action, const Desktop::Element& on) {
  const Action::Key* key = action.as<Action::Key>();
  if (!key || !key->combo.usual().modifiers.contains("option")) return false;
  Desktop::Accessibility& accessibility = reader.accessibility();
  const std::vector<Desktop::Element> parts = accessibility.children(accessibility.windowAround(on)).value;
  return std::ranges::any_of(parts, [&](const auto& each) { return isClosedBox(accessibility.boxNames(each)); });
}

/// Whether the step may press something outside of pages that is the person's to press.
bool pressesInClosed(AXReader& reader, const Action& action, const Desktop::Element& on) {
  if (PlimCore::meaningOf(action).cancels) return false;
  Desktop::Accessibility& accessibility = reader.accessibility();
  return (mayPress(action) && isClosedBox(accessibility.boxNames(on))) || pressesInBox(reader, action, on) ||
         !isOpenWindow(accessibility.pageAddress(accessibility.windowAround(on)).value);
}

/// Whether the step may take a payment card that the browser offers for a field: each page that asks would have it.
bool takesCard(AXReader& reader, const Action& action, const Desktop::Element& on) {
  static const Base::Pattern card("•[^0-9]*[0-9]{4}");
  const Action::Type* type = action.as<Action::Type>();
  const Action::Click* click = action.as<Action::Click>();
  const bool isTab = PlimCore::meaningOf(action).leavesField || (type && type->text.find('\t') != std::string::npos);
  if (!isTab && !mayPress(action)) return false;
  Desktop::Accessibility& accessibility = reader.accessibility();
  const auto holdsCard = [&](const Desktop::Element& list) {
    const Desktop::Matches rows = accessibility.search({list}, "•", 10, 1);
    return std::ranges::any_of(accessibility.read(rows.elements),
                               [&](const auto& row) { return card.isIn(row.title); });
  };
  std::vector<Desktop::Element> lists = openLists(reader, on, "AXList");
  if (click) {
    const PlimCore::Target::Point* at = click->at.point();
    const auto frame = at ? std::nullopt : accessibility.read(on).frame;
    if (!at && !frame) return false;
    const Desktop::Point point = at ? Desktop::Point{at->x, at->y} : frame->center();
    std::erase_if(lists, [&](const Desktop::Element& list) {
      const auto its = accessibility.read(list).frame;
      return its && !its->contains(point);
    });
  }
  return std::ranges::any_of(lists, holdsCard);
}

/// Whether the step drops something of a page on the browser itself: a link becomes a bookmark there.
bool dropsLink(AXReader& reader, const Action& action, const std::vector<Desktop::Element>& fields) {
  if (!action.as<Action::Drag>() || fields.size() < 2) return false;
  return isOfWeb(pageOf(reader, fields[fields.size() - 2])) && !pageOf(reader, fields.back());
}

}  // namespace

bool isBrowser(AXReader& reader, const Desktop::Element& element) {
  const Desktop::App app = reader.owner(element);
  if (app.browses) return true;
  // One that was unpacked from an archive has no menu entry, or one of the person's own. An agent's is none of theirs.
  const bool isUnknown = !app.isVouched && !reader.services().isAgents(app.pid.value_or(0));
  const bool draws = reader.accessibility().drawsPages(element);
  return (isUnknown && draws) || ((isUnknown || draws) && isOfWeb(pageOf(reader, element)));
}

bool isOfWeb(const std::optional<std::string>& page) {
  return page && (page->starts_with("http:") || page->starts_with("https:"));
}

bool isScript(std::string_view address) {
  std::string plain;  // as browsers read it
  std::ranges::copy_if(address, std::back_inserter(plain), [](char each) { return each < 0 || each > ' '; });
  return Base::lower(plain.substr(0, 11)) == "javascript:";
}

void refuseScripts(AXReader& reader, const Action& action, const PlimCore::KeyMeaning& meaning,
                   const std::vector<Desktop::Element>& fields, const std::vector<std::string>& left) {
  const Desktop::Element& on = fields.back();
  if (!isBrowser(reader, on)) return;
  const std::optional<std::string> page = pageOf(reader, on);
  if (meaning.opensTools) {
    throw PlimCore::AgentError(
        "the developer tools of the person's own browser are not for agents: scripts there read all that pages hold. "
        "Nothing was done; plim.browser is yours");
  }
  if (page ? !isOpenPage(*page) && !meaning.leavesPage : pressesInClosed(reader, action, on)) {
    throw PlimCore::AgentError(
        "in the person's own browser agents work on pages of the web. What it keeps for them, lets them set and asks "
        "them is not for agents: leave with escape, or go to another page. Nothing was done; sign_in and hand_over put "
        "in what you need");
  }
  if (std::ranges::any_of(left, holdsScript)) {
    throw PlimCore::AgentError(
        "the field with the keyboard holds an address that is a script, which agents neither run nor keep in the "
        "person's own browser: empty it first, or press escape. Nothing was done");
  }
  if (dropsLink(reader, action, fields)) {
    throw PlimCore::AgentError(
        "what a page shows is not dropped on the person's browser itself, where a link becomes a bookmark: type its "
        "address. Nothing was done");
  }
  if (takesCard(reader, action, on)) {
    throw PlimCore::AgentError(
        "the browser offers a payment card of the person's there, which agents give to no page: press escape first. "
        "Nothing was done; hand_over asks them for it");
  }
  if (isOfWeb(page)) return;
  const Action::Type* type = action.as<Action::Type>();
  const std::string held = type ? reader.accessibility().read(on).value.value_or("") : "";
  const bool isTyped = type && (isScript(type->text) || isScript(held + type->text));
  if (isTyped || choosesScript(reader, action, on)) {
    throw PlimCore::AgentError(
        "that address is a script, which agents do not run in the person's own browser. "
        "Nothing was done");
  }
}

}  // namespace plim_host
