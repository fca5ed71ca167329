#include "PlimHost/Reader/AgentCopies.h"

#include <unistd.h>

#include <string>
#include <utility>

#include "Base/Threads/Within.h"
#include "Base/Time/Clock.h"
#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Actions/Action.h"
#include "PlimCore/Actions/KeyMeaning.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Secrets/WorkedBook.h"
#include "PlimCore/Session/Activity.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/FocusedField.h"
#include "PlimHost/Reader/PageScripts.h"
#include "PlimHost/Reader/Surroundings.h"

namespace plim_host {
namespace {

using PlimCore::Action;
using Selection = Desktop::Clipboard::Selection;

/// Whether the step may choose something in an open menu.
bool choosesInMenu(AXReader& reader, const Action& action, const PlimCore::KeyMeaning& key,
                   const Desktop::Element& on) {
  const bool mayChoose = action.as<Action::Key>()
                             ? !key.moves && !key.cancels
                             : action.as<Action::Click>() || action.as<Action::Drag>() || action.as<Action::Type>();
  return mayChoose && (!reader.services().windows.openMenus().empty() ||
                       (isBrowser(reader, on) && !openLists(reader, on, "AXMenu").empty()));
}

/// What the step is known to put where it is aimed at.
std::vector<Selection> putIn(const Action& action, const PlimCore::KeyMeaning& meaning) {
  const auto* click = action.as<Action::Click>();
  if (action.as<Action::Drag>() || (click && click->button == PlimCore::MouseButton::middle)) {
    return {Selection::selected};
  }
  if (meaning.pastesSelected) return {Selection::copied, Selection::selected};
  return meaning.pastes ? std::vector{Selection::copied} : std::vector<Selection>();
}

PlimCore::AgentError notPasted() {
  return PlimCore::AgentError(
      "what you copied or selected holds a value that is hidden from you, or is a picture that could show one. It goes "
      "into no other program or page so: type the value there with its {{secret:ID}} or {{vault:name}}, which the "
      "person is asked about. Nothing was pasted");
}

}  // namespace

void AgentCopies::check(const Action& action, const PlimCore::KeyMeaning& meaning,
                        const std::vector<Desktop::Element>& fields) {
  noteLast();
  const Desktop::Element& into = fields.back();
  const std::optional<Desktop::Clipboard::Copy> copied = clipboard_.lastCopy(Selection::copied);
  const pid_t target = reader_.accessibility().pid(into).value_or(0);
  {
    Base::Monitor::Hold hold(monitor_);
    target_ = copied && copied->at == kept_ ? target : 0;
    refused_->pid = 0;
  }
  if (takesByMenu(action, meaning, into)) {
    throw PlimCore::AgentError(
        "what you copied or selected holds a value that is hidden from you, or is a picture that could show one, and "
        "the open menu could paste it or search for it: leave with escape, and copy or select another text first. "
        "Nothing was done");
  }
  if (action.as<Action::Drag>() && fields.size() > 1 && !dragsSelected(fields[fields.size() - 2], into)) return;
  for (const Selection each : putIn(action, meaning)) {
    if (isCarried(each, into)) throw notPasted();
  }
}

void AgentCopies::checkPasted() {
  constexpr double patience = 0.15, step = 0.01;  // seconds in which a program asks for what it pastes
  const pid_t target = [&] {
    Base::Monitor::Hold hold(monitor_);
    return std::exchange(target_, 0);
  }();
  if (target && Base::within(patience, step, [&] { return refused_->pid == target; })) throw notPasted();
}

/// Whether the step could put a picture into a page by an open menu that does not tell what it does, or have the
/// browser send what is selected to a site that searches.
bool AgentCopies::takesByMenu(const Action& action, const PlimCore::KeyMeaning& meaning, const Desktop::Element& into) {
  const std::optional<Desktop::Clipboard::Copy> selected = clipboard_.lastCopy(Selection::selected);
  if ((!selected && !clipboard_.lastCopy(Selection::copied)) || !isBrowser(reader_, into)) return false;
  if (!choosesInMenu(reader_, action, meaning, into)) return false;
  const bool isKnown = action.as<Action::Click>() && meaning.hasKey;
  if (!isKnown && isCarried(Selection::copied, into)) return true;
  return selected && reader_.accessibility().pid(into) == selected->pid && isCarried(Selection::selected, into);
}

/// The clipboard itself decides from now on who gets what an agent copied, if it is hidden from them: nobody knows all
/// ways to paste.
bool AgentCopies::keep(const Desktop::Clipboard::Copy& copy, bool isConcealed) {
  if (copy.isPassword) return false;
  const std::optional<std::string> text = clipboard_.text();
  if (!text || (!isConcealed && reader_.services().filter.veil(*text) == *text)) return false;
  const auto program = reader_.accessibility().application(copy.pid);
  const bool isOpen = program && !isBrowser(reader_, *program);  // one page is not the other
  {
    Base::Monitor::Hold hold(monitor_);
    kept_ = copy.at;
  }
  const auto now = [] { return Base::monotonicClock().now(); };
  clipboard_.keepCopy([=, from = copy.pid, refused = refused_, isPersonsTurn = isPersonsTurn_](pid_t pid) {
    constexpr double moment = PlimCore::activitySpans.unheard, step = 0.01;
    if (pid == getpid() || (isOpen && pid == from)) return true;
    // One that got nothing asks for other forms at once, and the person's next press is for another paste.
    const bool isAgain = refused->pid == pid && now() < refused->at + moment;
    if (isAgain ? isPersonsTurn(pid) : Base::within(moment, step, [&] { return isPersonsTurn(pid); })) return true;
    refused->pid = pid;
    refused->at = now();
    return false;
  });
  return true;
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
    Copy known;
    {
      Base::Monitor::Hold hold(monitor_);
      known = copies_[which];
      const bool isNew = copy && copy->at != known.at && began_ > 0 && copy->at >= began_;
      const bool isBack = copy && copy->at == known.at && known.isHidden && !copy->isKept;  // out of a history
      if (!isBack && (!isNew || copy->at > began_ + PlimCore::effectTime)) continue;
      if (!isBack) known = {};
    }
    const auto program = reader_.accessibility().application(copy->pid);
    const auto field = program ? reader_.accessibility().focused(*program).value : std::nullopt;
    const bool isConcealed = known.isConcealed || (field && reader_.accessibility().readContents(*field).concealed);
    const bool isHidden = which == Selection::copied && keep(*copy, isConcealed);
    Base::Monitor::Hold hold(monitor_);
    copies_[which] = {copy->at, isConcealed, isHidden};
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
