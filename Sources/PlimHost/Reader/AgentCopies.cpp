#include "PlimHost/Reader/AgentCopies.h"

#include <algorithm>
#include <string>

#include "Base/Text/Text.h"
#include "Base/Time/Clock.h"
#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Actions/Action.h"
#include "PlimCore/Actions/KeyMeaning.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/FocusedField.h"
#include "PlimHost/Reader/PageScripts.h"
#include "PlimHost/Reader/Surroundings.h"

namespace plim_host {
namespace {

using PlimCore::Action;
using Selection = Desktop::Clipboard::Selection;

/// Programs may copy late.
constexpr double effectTime = 5;

/// A button's word for it, where nothing else tells what it does.
bool saysPaste(std::string_view label) {
  constexpr std::string_view words[] = {"paste", "einfügen", "coller",   "pegar",    "colar", "incolla", "plakken",
                                        "wklej", "klistra",  "вставить", "貼り付け", "粘贴",  "붙여넣",  "붙이기"};
  const std::string folded = Base::folded(std::string(label));
  return std::ranges::any_of(words, [&](std::string_view each) { return folded.find(each) != folded.npos; });
}

/// Whether the step may choose something in an open menu.
bool choosesInMenu(AXReader& reader, const Action& action, const PlimCore::KeyMeaning& key,
                   const Desktop::Element& on) {
  const bool mayChoose = action.as<Action::Key>()
                             ? !key.moves && !key.cancels
                             : action.as<Action::Click>() || action.as<Action::Drag>() || action.as<Action::Type>();
  return mayChoose && (!reader.services().windows.openMenus().empty() ||
                       (isBrowser(reader, on) && !openLists(reader, on, "AXMenu").empty()));
}

/// What the step may put where it is aimed at. `isCopied`: an agent has copied something at all.
std::vector<Selection> putIn(AXReader& reader, const Action& action, const PlimCore::KeyMeaning& meaning,
                             const Desktop::Element& on, bool isCopied) {
  if (action.as<Action::Drag>()) return {Selection::selected};
  const auto* click = action.as<Action::Click>();
  if (click && click->button == PlimCore::MouseButton::middle) return {Selection::selected};
  if (meaning.pastesSelected) return {Selection::copied, Selection::selected};
  if (meaning.pastes) return {Selection::copied};
  const bool presses = isCopied && (click || meaning.presses);
  const bool isPaste = presses && saysPaste(reader.accessibility().read(on).label());
  return isPaste ? std::vector{Selection::copied} : std::vector<Selection>();
}

}  // namespace

void AgentCopies::check(const Action& action, const PlimCore::KeyMeaning& meaning,
                        const std::vector<Desktop::Element>& fields) {
  noteLast();
  const Desktop::Element& into = fields.back();
  if (takesByMenu(action, meaning, into)) {
    throw PlimCore::AgentError(
        "what you copied or selected holds a value that is hidden from you, or is a picture that could show one, and "
        "the menu could paste it or search for it: leave it with escape, and copy or select another text first. "
        "Nothing was done");
  }
  if (action.as<Action::Drag>() && fields.size() > 1 && !dragsSelected(fields[fields.size() - 2], into)) return;
  const bool isCopied = [&] {
    Base::Monitor::Hold hold(monitor_);
    return copies_[Selection::copied].at > 0;
  }();
  const std::vector<Selection> all = putIn(reader_, action, meaning, into, isCopied);
  if (std::ranges::none_of(all, [&](Selection each) { return isCarried(each, into); })) return;
  throw PlimCore::AgentError(
      "what you copied or selected holds a value that is hidden from you, or is a picture that could show one. It goes "
      "into no other program or page so: type the value there with its {{secret:ID}} or {{vault:name}}, which the "
      "person is asked about. Nothing was done");
}

/// Whether the step could paste by an item of a menu that does not tell what it does, or have the browser send what is
/// selected in a page to a site that searches.
bool AgentCopies::takesByMenu(const Action& action, const PlimCore::KeyMeaning& meaning, const Desktop::Element& into) {
  if (action.as<Action::Menu>() && !meaning.hasKey) return isCarried(Selection::copied, into);
  const std::optional<Desktop::Clipboard::Copy> selected = clipboard_.lastCopy(Selection::selected);
  if ((!selected && !clipboard_.lastCopy(Selection::copied)) || !choosesInMenu(reader_, action, meaning, into))
    return false;
  Desktop::Accessibility& accessibility = reader_.accessibility();
  const bool isKnown = action.as<Action::Click>() && meaning.hasKey;
  if (!isKnown && isCarried(Selection::copied, into)) return true;
  return selected && accessibility.pid(into) == selected->pid && isBrowser(reader_, into) &&
         isCarried(Selection::selected, into);
}

/// Whether a drag could take out of its program or page what is selected there.
bool AgentCopies::dragsSelected(const Desktop::Element& from, const Desktop::Element& into) {
  const std::optional<Desktop::Clipboard::Copy> copy = clipboard_.lastCopy(Selection::selected);
  Desktop::Accessibility& accessibility = reader_.accessibility();
  if (!copy || accessibility.pid(from) != copy->pid) return false;
  return accessibility.pid(into) != copy->pid || pageOf(reader_, from) != pageOf(reader_, into);
}

/// Whether the step before copied something, and from where.
void AgentCopies::noteLast() {
  const double now = Base::monotonicClock().now();
  for (const Selection which : {Selection::copied, Selection::selected}) {
    const std::optional<Desktop::Clipboard::Copy> copy = clipboard_.lastCopy(which);
    {
      Base::Monitor::Hold hold(monitor_);
      const bool isNew = copy && copy->at != copies_[which].at && began_ > 0 && copy->at >= began_;
      if (!isNew || copy->at > began_ + effectTime) continue;
    }
    const auto program = reader_.accessibility().application(copy->pid);
    const auto field = program ? reader_.accessibility().focused(*program).value : std::nullopt;
    const bool isConcealed = field && reader_.accessibility().readContents(*field).concealed;
    Base::Monitor::Hold hold(monitor_);
    copies_[which] = {copy->at, isConcealed};
  }
  Base::Monitor::Hold hold(monitor_);
  began_ = now;
}

bool AgentCopies::isCarried(Selection which, const Desktop::Element& into) {
  const std::optional<Desktop::Clipboard::Copy> copy = clipboard_.lastCopy(which);
  if (!copy) return false;  // nothing, or what an agent may put in
  Copy known;
  {
    Base::Monitor::Hold hold(monitor_);
    known = copies_[which];
  }
  const bool isAgents = known.at == copy->at;
  if (which == Selection::copied && !isAgents) return false;
  const bool isSame = reader_.accessibility().pid(into) == copy->pid;
  if (isSame && !isBrowser(reader_, into) && !pageOf(reader_, into)) return false;  // an address goes out, too
  if (isAgents && known.isConcealed) return true;
  const std::optional<std::string> text = clipboard_.text(which);
  // A picture may show anything. What a program for passwords copied is no text either.
  if (!text) return isAgents && which == Selection::copied && !copy->isPassword && isBrowser(reader_, into);
  return reader_.services().filter.veil(*text) != *text;
}

}  // namespace plim_host
