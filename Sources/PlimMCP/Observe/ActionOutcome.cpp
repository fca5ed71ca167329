#include "PlimMCP/Observe/ActionOutcome.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/Text/Text.h"
#include "Base/Threads/Monitor.h"
#include "Base/Threads/Within.h"
#include "Base/Time/Clock.h"
#include "PlimCore/Actions/KeyMeaning.h"
#include "PlimCore/Admission/Surface.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Browser/FieldText.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Outline/CellPlace.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimCore/Outline/ElementLine.h"
#include "PlimCore/Outline/TypedLines.h"
#include "PlimCore/Secrets/ActionSecrets.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimCore/Shared/StillOpen.h"
#include "PlimMCP/Observe/ActionOutline.h"
#include "PlimMCP/Observe/AnswerParts.h"
#include "PlimMCP/Observe/Screenshot.h"
#include "PlimMCP/Runner/Failures.h"
#include "PlimMCP/Runner/Observer.h"
#include "PlimMCP/Runner/Targets.h"

namespace PlimMCP {

using PlimCore::Action;
using PlimCore::ActionName;
using PlimCore::AXNode;

namespace {

bool isSecure(const PlimCore::AXNode& node) { return node.role.find("Secure") != std::string::npos; }

/// A Return or Tab in a text may take the focus elsewhere, and a backspace takes a part of it back.
bool staysInField(const std::string& typed) {
  return Base::lines(typed).size() <= 1 && typed.find_first_of("\t\b") == std::string::npos;
}

/// Whether the field shows what was typed, behind whatever it held before. In a field of one line no more words may
/// follow: they are a completion, or the rest of what was selected only in part. Units, signs and the ending of a
/// file's name are fine, but for one that was typed as well.
bool holds(const AXNode& field, const std::string& typed) {
  using PlimCore::FieldText::plain;
  const std::string value = plain(*field.value), text = plain(typed);
  const size_t at = value.rfind(text);
  if (at == std::string::npos) return PlimCore::FieldText::says(value, text);
  const std::u32string behind = Base::codePoints(std::string_view(value).substr(at + text.size()));
  auto isWord = [](char32_t each) { return Base::isLetter(each) || Base::isDigit(each); };
  if (field.role == "AXTextArea" || std::ranges::none_of(behind, isWord) || behind.starts_with(U' ')) return true;
  const std::u32string before = Base::codePoints(text);
  const bool isNumber =
      !before.empty() && Base::isDigit(before.back()) && behind.size() > 1 && Base::isDigit(behind[1]);
  const bool isEnding = behind.starts_with(U'.') && !isNumber && !before.ends_with(behind);
  return isEnding || PlimCore::FieldText::says(value, text);
}

/// Whether the field holds the typed amount in a form of the program's own, as with its currency. A sign may have stood
/// there before, or come by what the amount is for.
bool isWrittenAnew(const AXNode& field, const std::string& typed) {
  using PlimCore::FieldText::says;
  constexpr std::ptrdiff_t longestUnit = 4;
  const auto letters = [](const std::string& text) {
    return std::ranges::count_if(Base::codePoints(text), Base::isLetter);
  };
  const bool isAmount = field.value && !isSecure(field) && letters(typed) == 0 && letters(*field.value) <= longestUnit;
  if (!isAmount || *field.value == typed) return false;
  const std::string unsign = Base::replaced(Base::replaced(*field.value, "-", ""), "\u2212", "");
  return says(*field.value, typed) || says(unsign, typed);
}

std::string shownValue(const AXNode& field, const PlimCore::AXFocus& at, const CoreRunner& runner) {
  return PlimCore::AXOutline::cut(*field.value, 80, PlimCore::TextSource::element(field.role, at.place()),
                                  runner.filter);
}

std::string lostText(const AXNode& field, const PlimCore::AXFocus& at, const CoreRunner& runner) {
  return fmt::format(
      "the keys were sent, but the focused {} holds \"{}\", not the text; check it before typing again (status shows a "
      "prompt holding the keyboard), or set_value with element \"focused\" sets it directly",
      field.role, shownValue(field, at, runner));
}

/// Why the typed text is not in the field that has the focus; missing when it is, or when that cannot be told.
std::optional<std::string> notLanded(const std::string& typed, const PlimCore::AXFocus& at, const CoreRunner& runner) {
  const std::optional<AXNode>& field = at.element;
  if (!field || !field->value || isSecure(*field) || typed.empty() || !staysInField(typed)) return std::nullopt;
  if (holds(*field, typed)) return std::nullopt;
  return lostText(*field, at, runner);
}

/// Whether an editor that indents by itself may have added to the text's own indentation.
bool mayBeIndented(const std::string& typed, const std::optional<AXNode>& field) {
  const bool indents = typed.find("\n ") != typed.npos || typed.find("\n\t") != typed.npos;
  return indents && !(field && field->value && PlimCore::holdsLines(*field->value, typed));
}

std::optional<std::string> unchecked(const std::string& typed, const std::optional<AXNode>& field) {
  if (field && isSecure(*field)) return std::nullopt;
  const bool showsValue = field && field->value, isIndented = mayBeIndented(typed, field);
  if (showsValue && !isIndented && (staysInField(typed) || holds(*field, typed))) return std::nullopt;
  return fmt::format(
      "the keys were sent but not checked ({}); look at after.focused, or find the field, before going on{}",
      showsValue ? "a Return or Tab may have moved on" : "the focused element shows no value",
      isIndented
          ? ". An editor that indents by itself may have added to the text's own indentation: where it did, select the "
            "text, and bring it in with set_clipboard and ctrl+v"
          : "");
}

/// What the field of a page made of a typed text.
enum class InPage { holds, unknown, other, nothing };
InPage inPage(const PlimCore::AXFocus::Typed& typed, const std::string& text) {
  const std::optional<AXNode>& field = typed.field;
  if (!field || !field->value || field->value->empty()) return InPage::unknown;
  if (isSecure(*field) || holds(*field, text)) return InPage::holds;
  if (!staysInField(text)) return InPage::unknown;
  return typed.changed ? InPage::other : InPage::nothing;
}

/// Whether a text with one tab in it stands in the two fields between which the tab has led.
bool isInBoth(const PlimCore::AXFocus& focus, const std::string& text) {
  const size_t tab = text.find('\t');
  if (tab == text.npos || !staysInField(text.substr(0, tab)) || !staysInField(text.substr(tab + 1))) return false;
  const auto has = [](const std::optional<AXNode>& field, const std::string& part) {
    return field && field->value && !part.empty() && (isSecure(*field) || holds(*field, part));
  };
  return has(focus.typed->field, text.substr(0, tab)) && has(focus.element, text.substr(tab + 1));
}

/// What is wrong with a kept value that was typed, which nobody compares.
std::optional<std::string> emptyAfter(const std::string& typed, const std::optional<PlimCore::FocusedInput>& input,
                                      bool inPage) {
  if (!input || input->held != 0 || typed.empty() || !staysInField(typed)) return std::nullopt;
  if (input->kind == PlimCore::FieldFocus::password && !inPage) return std::nullopt;
  return "the kept value was sent, but the focused field still holds nothing, so it did not go in; click the field and "
         "try again, or hand_over so the person puts it in";
}

JSON json(const PlimCore::AXFocus& focus, const CoreRunner& runner) {
  JSON::Object json = {{"app", focus.app}};
  if (focus.windows > 0) json["windows"] = focus.windows;  // none were told
  if (focus.bundleID) json["bundle_id"] = *focus.bundleID;
  if (focus.window) {
    json["window"] = runner.filter.hide(*focus.window, PlimCore::TextSource::element("AXWindow", focus.place()));
  }
  if (focus.element) {
    json["focused"] = PlimCore::AXOutline::describe(*focus.element, focus.place(), runner.policy, runner.filter);
  }
  if (!focus.notes.empty()) json["notes"] = notesJSON(focus.notes, focus.bundleID, runner);
  return json;
}

/// Where a pointer action went, when it was aimed at a point.
const PlimCore::Target::Point* pointOf(const Action& action) {
  const std::vector<const PlimCore::Target*> targets = action.targets();
  return targets.empty() ? nullptr : targets.back()->point();
}

/// Looks at what an action left behind, and writes the answer.
class Outcome {
 public:
  Outcome(CoreRunner& runner, const Call& call, const DoneAction& done)
      : runner_(runner),
        call_(call),
        done_(done),
        elements_(done.action.elementIDs()),
        app_(call.arguments.textAt("app")),
        opened_(opened(runner, done.action)) {
    inBrowser_ = PlimCore::surfaceOf(done.action, app_) == PlimCore::AgentSurface::browser;
  }

  ToolResult answer() {
    const std::string_view way = done_.result.typed ? "keyboard" : wayOf(done_.action);
    answer_ = {{"ok", true}, {"via", inBrowser_ ? "cdp" : way}};
    try {
      if (std::optional<std::string> lost = runner_.observer ? look() : std::nullopt) {
        return {.structured = {{"code", "not_landed"}, {"message", *lost}, {"after", answer_["after"]}},
                .isError = true};
      }
    } catch (const PlimCore::BrowserTabUnnamed&) {
      // The element was read so long ago that nobody knows its tab any more.
      answer_["check"] =
          "this was done, but not looked at, as several tabs are open; observe with the tab's id as app shows what "
          "became of it";
    }
    addReplaced();
    if (done_.result.hidden) {
      answer_["unreadable"] =
          "from now on you read nothing of this field, also not what you write there yourself, as a value in it is "
          "hidden from you; its line says so. In a longer text put such values in last";
    }
    if (done_.result.opened) {
      answer_["unreadable"] =
          "this changed a value that is hidden from you, so from now on you read nothing of the text that it stands "
          "in, "
          "also when you undo it; its line says so. Other places of such a text can be changed";
    }
    return {.structured = std::move(answer_), .pngs = std::move(pngs_)};
  }

 private:
  /// Gives the reason when typed text is not where it was to go.
  std::optional<std::string> look() {
    if (done_.result.behind) {
      answer_["via"] = "ax_behind";
      if (done_.result.brokenLine) {
        answer_["check"] =
            "the app is behind, so Return went in as a line break; where it is to send or calculate, focus_app and "
            "press it";
      }
      if (done_.result.noDialog) {
        answer_["dialog"] = false;
        answer_["check"] =
            "no window has come up for it so far, and what you type goes where it went before; observe. Some apps "
            "leave such an item out while they are behind: focus_app, then retry";
      }
    } else if (std::optional<std::string> lost = checkFocus(lookAtOnce())) {
      return lost;
    }
    addEnd();
    checkChange();
    addLook();
    addOutline();
    followFront();
    if ((doubted_ && showsChange()) || (unchecked_ && showsTyped())) answer_.erase("check");
    return std::nullopt;
  }

  std::optional<std::string> firstElement() const {
    return elements_.empty() ? std::nullopt : std::optional(elements_.front());
  }

  /// The tab of the agent browser in which the action was.
  std::string tab() const {
    if (PlimCore::PlimBrowser::tab(opened_)) return *opened_;
    if (PlimCore::PlimBrowser::tab(app_)) return *app_;
    if (PlimCore::PlimBrowser::tab(done_.app)) return *done_.app;
    return elementsApp(runner_, done_.action).value_or(std::string(PlimCore::PlimBrowser::bundleID));
  }

  /// Most actions show at once that they took. The look takes the place of the first of two between which the focus has
  /// to rest.
  std::optional<Observer::Seen> lookAtOnce() {
    if (!isComparable()) return std::nullopt;
    const double at = runner_.clock.now();
    const bool isMenu = done_.action.as<Action::Menu>() != nullptr;
    const bool isTyped = done_.action.as<Action::Key>() || done_.action.as<Action::Type>();
    // Whether a click changed the window is looked at once the focus rests.
    const bool whole = isMenu || (isTyped && PlimCore::ActionCheck::applies(done_.action));
    std::optional<PlimCore::Glance> now =
        whole ? runner_.observer->glance(firstElement()) : runner_.observer->quickGlance(firstElement());
    if (!now) return std::nullopt;
    changed_ = hasChanged(*now);
    constexpr int aMoment = 3, aDialog = 20;  // looks that it may take to show
    if (!changed_ && (isMenu || (isTyped && !movesCaretAlone()))) {
      if (auto later = lookOn(isMenu ? aDialog : aMoment)) return later;
    }
    return Observer::Seen{std::move(now->focus), at};
  }

  /// A quick glance tells nothing of what the window holds.
  bool hasChanged(const PlimCore::Glance& now) const {
    PlimCore::Glance before = *done_.before;
    if (!now.window) before.window.reset();
    return !PlimCore::ActionCheck::same(before, now);
  }

  /// Some programs need a moment for a key, and longer for a dialog. Missing when the focus stays as it was before.
  std::optional<Observer::Seen> lookOn(int looks) {
    constexpr double between = 0.05;  // seconds
    for (int i = 0; i < looks && Base::pause(Base::monotonicClock(), between); i++) {
      const double at = runner_.clock.now();
      std::optional<PlimCore::Glance> now = runner_.observer->quickGlance(firstElement());
      if (!now) return std::nullopt;
      changed_ = hasChanged(*now);
      if (changed_) return Observer::Seen{std::move(now->focus), at};
    }
    return std::nullopt;
  }

  /// Whether the action is a key that changes nothing in a text but the place of the caret.
  bool movesCaretAlone() const {
    const std::optional<AXNode>& field = done_.before->focus.element;
    return field && field->role.starts_with("AXText") && PlimCore::meaningOf(done_.action).moves;
  }

  /// Notes where the focus is once it rests. Gives the reason when typed text is not there.
  std::optional<std::string> checkFocus(const std::optional<Observer::Seen>& last) {
    std::optional<PlimCore::AXFocus> focus =
        runner_.observer->settledFocus(inBrowser_ ? std::optional(tab()) : opened_, last);
    if (!focus) return std::nullopt;
    if (auto element = firstElement(); element && wasBehind(*focus)) {
      if (auto its = runner_.observer->surroundings(*element)) focus = std::move(its);
    }
    if (auto* window = done_.action.as<Action::Window>()) {
      if (auto its = runner_.observer->window(window->id)) focus = std::move(its);
    }
    const bool isAway = opened_ && !inBrowser_ && focus->bundleID != opened_;
    if (isPersons(*focus)) {
      focus = PlimCore::AXFocus{.app = focus->app, .bundleID = focus->bundleID};
      focus->notes = {"the person has gone to this window; the action was in " + *workplace()};
      personLeft_ = true;
    } else if (isAway && runner_.core.isPersonActive()) {
      focus = PlimCore::AXFocus{.app = focus->app, .bundleID = focus->bundleID};
      focus->notes = {"the person is at work in this window"};
    }
    addFocus(*focus);
    if (isAway) {
      answer_["check"] = *opened_ + " has not come to the front yet; find with wait waits for what it is to show";
    }
    const Action::Type* type = done_.action.as<Action::Type>();
    if (!type) return otherCell(*focus);
    // The value of a heading is its level; what it says is its name.
    if (focus->element && focus->element->role == "AXHeading") focus->element->value = focus->element->label;
    if (focus->typed) return checkPage(*focus, type->text);
    if (PlimCore::carriesSecret(done_.action)) {
      return app_ ? emptyAfter(type->text, runner_.observer->focusedInput(*app_), inBrowser_) : std::nullopt;
    }
    if (focus->element && isWrittenAnew(*focus->element, type->text)) {
      answer_["holds"] = shownValue(*focus->element, *focus, runner_);
      return std::nullopt;
    }
    // Return behind a line that went in may have calculated or sent it.
    const bool isEntered = done_.result.landed && type->text.find('\n') + 1 == type->text.size();
    if (!isEntered && showsNewText(*focus)) {
      checkLines(*focus->element, *focus, *done_.before->focus.element->value, type->text);
      return std::nullopt;
    }
    if (std::optional<std::string> lost = notLanded(type->text, *focus, runner_)) {
      if (!hasChanged(*focus->element)) return lost;
      addMade(*focus->element, *focus);
      return std::nullopt;
    }
    if (done_.result.landed && !(focus->text == 0 && mayBeIndented(type->text, focus->element))) return std::nullopt;
    if (std::optional<std::string> note = unchecked(type->text, focus->element)) {
      answer_["check"] = *note;
      unchecked_ = true;
    }
    return std::nullopt;
  }

  /// Why a click did not choose its cell. Spreadsheets tell old places for a while when a bar has come up over them.
  std::optional<std::string> otherCell(const PlimCore::AXFocus& focus) const {
    const auto id =
        done_.action.as<Action::Click>() ? PlimCore::ElementID::parse(firstElement().value_or("")) : std::nullopt;
    const std::optional<SnapshotBook::Element> cell = id ? runner_.seen.element(*id) : std::nullopt;
    const auto isOther = [&](const std::optional<AXNode>& now) {
      return now && now->role == "AXCell" && PlimCore::isCellPlace(now->label) && now->label != cell->node->label;
    };
    if (!cell || cell->node->role != "AXCell" || !PlimCore::isCellPlace(cell->node->label)) return std::nullopt;
    std::optional<AXNode> chosen = focus.element;
    const auto isChosen = [&] {
      if (!isOther(chosen)) return true;
      const std::optional<PlimCore::Glance> now = runner_.observer->quickGlance(std::nullopt);
      chosen = now ? now->focus.element : std::nullopt;
      return !isOther(chosen);
    };
    constexpr double longest = 0.5, between = 0.05;  // seconds
    if (Base::within(longest, between, isChosen)) return std::nullopt;
    return fmt::format("the click chose cell {}, not {}: the sheet has moved; observe, then click again", chosen->label,
                       cell->node->label);
  }

  /// The same for a text that went into a page, which may have taken it and passed the focus on.
  std::optional<std::string> checkPage(const PlimCore::AXFocus& focus, const std::string& text) {
    const std::optional<AXNode>& field = focus.typed->field;
    const bool hasLines = focus.typed->before && focus.typed->changed && field && field->value && !isSecure(*field);
    const bool isAllThere = text.find('\t') == text.npos && !PlimCore::carriesSecret(done_.action);
    if (hasLines && isAllThere && !Base::trimmed(*field->value).empty()) {
      checkLines(*field, focus, *focus.typed->before, text);
      return std::nullopt;
    }
    switch (inPage(*focus.typed, text)) {
      case InPage::holds:
        return std::nullopt;
      case InPage::unknown:
        if (isInBoth(focus, text)) return std::nullopt;
        answer_["check"] =
            "the text was typed but not checked: its field shows no value now, as where the page took it. Look at what "
            "became of it before you type it again";
        unchecked_ = true;
        return std::nullopt;
      case InPage::other:
        addMade(*field, focus);
        return std::nullopt;
      case InPage::nothing:
        // It may have gone into the cell of a table that opened at its first letter.
        if (focus.element && PlimCore::ElementLine::wordsInside(*focus.element).all == text) return std::nullopt;
        return lostText(*field, focus, runner_);
    }
    return std::nullopt;
  }

  /// Whether what has the keyboard is the text of several lines that had it before, and tells what is new in it. One
  /// that is empty was sent.
  bool showsNewText(const PlimCore::AXFocus& now) const {
    const PlimCore::AXFocus* before = done_.before ? &done_.before->focus : nullptr;
    if (!before || now.text == 0 || now.text != before->text || !now.element->value || !before->element->value) {
      return false;
    }
    return now.element->value != before->element->value && !Base::trimmed(*now.element->value).empty();
  }

  void checkLines(const AXNode& field, const PlimCore::AXFocus& at, const std::string& before,
                  const std::string& typed) {
    const std::optional<PlimCore::OtherLine> other = PlimCore::otherLine(before, *field.value, typed);
    if (!other) return;
    answer_["holds"] = PlimCore::AXOutline::cut(other->made, 80, PlimCore::TextSource::element(field.role, at.place()),
                                                runner_.filter);
    answer_["check"] = fmt::format(
        "the keys were sent, but line {} of the text came out as \"holds\" has it: the program indents, closes "
        "brackets "
        "or corrects by itself. Look at the text, and put that right before you save or go on",
        other->number);
  }

  /// Tells what the program made of a typed text.
  void addMade(const AXNode& field, const PlimCore::AXFocus& at) {
    answer_["holds"] = shownValue(field, at, runner_);
    answer_["check"] =
        "the keys were sent, and the field holds something else than the typed text now: the program made this of it. "
        "Do not type it again before you know that it is wrong";
  }

  /// Whether the focused field holds something else than before the action.
  bool hasChanged(const AXNode& field) const {
    const std::optional<AXNode> before = done_.before ? done_.before->focus.element : std::nullopt;
    return before && before->role == field.role && before->value && before->value != field.value;
  }

  /// Whether the person went to another application while the action ran. What they do there is theirs.
  bool isPersons(const PlimCore::AXFocus& now) const {
    const bool wasInFront = workplace() && done_.before && done_.before->focus.bundleID == workplace();
    return wasInFront && !opens(done_.action) && now.bundleID != workplace() && runner_.core.isPersonActive();
  }

  void addFocus(const PlimCore::AXFocus& focus) { answer_["after"] = json(focus, runner_); }

  /// A key or a click may end the application. That takes it a moment after its last window has gone.
  void addEnd() {
    if (const auto* quit = done_.action.as<Action::QuitApp>(); quit && !inBrowser_) {
      answer_["ended"] =
          quit->bundleID + (done_.result.stays ? " has no window any more; its program still runs" : " has ended");
      return;
    }
    const std::optional<std::string>& app = workplace();
    const JSON answer = answer_;
    const JSON* after = answer["after"];
    const bool wasThere = !inBrowser_ && app && done_.before && done_.before->focus.bundleID == app;
    if (!wasThere || (after && after->textAt("bundle_id") == app)) return;
    auto shows = [&] { return std::ranges::count(runner_.observer->apps(), *app, &RunningApp::bundleID) > 0; };
    if (shows()) return;
    // A start screen goes before the window comes that it makes way for.
    constexpr double patience = 2, step = 0.1;
    bool hasNext = false;
    const bool isOver =
        Base::within(patience, step, [&] { return runner_.observer->hasEnded(*app) || (hasNext = shows()); });
    if (hasNext) {
      if (const auto now = runner_.observer->settledFocus(app, std::nullopt)) addFocus(*now);
      return;
    }
    answer_["ended"] = isOver ? *app + " has ended" : *app + " has no window any more; its program still runs";
    if (!isOver) runner_.starts.opened(*app, runner_.clock.now());
  }

  /// Looks once more where another window came to the front after the first look, as when a dialog took its time to go.
  void followFront() {
    const JSON answer = answer_;
    const JSON* after = answer["after"];
    const SnapshotBook::Snapshot seen = runner_.seen.find(answer.textAt("snapshot").value_or(""));
    const AXNode* window = seen ? &seen->root : nullptr;
    if (window && window->role == "AXApplication" && !window->children.empty()) window = &window->children.front();
    const bool isElsewhere = inBrowser_ || !after || (done_.before && done_.before->behind);
    if (isElsewhere || !window || window->role != "AXWindow" || after->textAt("bundle_id") != seen->bundleID) return;
    const std::optional<std::string> told = after->textAt("window");
    if (!told || Base::trimmed(*told) == Base::trimmed(window->label)) return;
    const auto now = runner_.observer->settledFocus(std::nullopt, std::nullopt);
    const bool isPersons = now && now->bundleID != seen->bundleID && runner_.core.isPersonActive();
    if (now && !isPersons) addFocus(*now);
  }

  /// Whether the action was in a window that has not the keyboard.
  bool wasBehind(const PlimCore::AXFocus& now) const {
    if (inBrowser_ || opens(done_.action)) return false;
    return done_.before ? done_.before->behind : workplace() && workplace() != now.bundleID;
  }

  /// The application that the action was in, as far as it is known.
  const std::optional<std::string>& workplace() const { return done_.app; }

  /// What was seen before is of the window in front, which tells nothing about one behind.
  bool isComparable() const {
    if (!done_.before || done_.before->behind) return false;
    std::optional<std::string> app = workplace();
    return !app || app == done_.before->focus.bundleID;
  }

  /// Doubts an action that has changed nothing, also now.
  void checkChange() {
    if (changed_ || !PlimCore::ActionCheck::applies(done_.action) || !isComparable()) return;
    std::optional<PlimCore::Glance> now = runner_.observer->glance(firstElement());
    if (!now) return;
    if (auto hint = PlimCore::ActionCheck::unchanged(done_.action, *done_.before, *now)) {
      answer_["check"] = *hint;
      doubted_ = true;
    }
  }

  /// Whether the outline tells of something new after all: menus that a program opens lie in no window.
  bool showsChange() const {
    const JSON answer = answer_;
    return !answer.textAt("changes").value_or("").empty() ||
           answer.textAt("outline").value_or("").starts_with("e1 AXMenu");
  }

  /// Whether all that was typed stands in new lines, as in the cells of a sheet.
  bool showsTyped() const {
    std::string added;
    const std::string changes = JSON(answer_).textAt("changes").value_or("");
    for (std::string_view line : Base::lines(changes)) {
      if (line.starts_with('+')) added.append(line).append("\n");
    }
    const std::string typed = Base::replaced(done_.action.as<Action::Type>()->text, "\t", "\n");
    return !added.empty() && std::ranges::all_of(Base::lines(typed), [&](std::string_view piece) {
      return added.find(piece) != std::string::npos;
    });
  }

  /// The surroundings of the point, where the call asks to look.
  void addLook() {
    const JSON* look = call_.arguments.find("look");
    const PlimCore::Target::Point* point = pointOf(done_.action);
    if (!look || look->boolean() != true || !point) return;
    const double side = runner_.policy.agentLookSize;
    try {
      ToolResult picture =
          shoot(runner_, {.region = AXNode::Rect{point->x - side / 2, point->y - side / 2, side, side}});
      answer_["look"] = std::move(picture.structured);
      pngs_ = std::move(picture.pngs);
    } catch (const std::exception& error) {
      answer_["look_error"] = error.what();
    }
  }

  /// What to read afterwards. An action in an application that was in front may have brought up another one, which the
  /// agent wants to see; after one in an application behind, the one in front is none of its business.
  std::optional<std::string> appToRead() const {
    if (inBrowser_) return tab();
    if (opens(done_.action)) return opened_;
    std::optional<std::string> app = workplace();
    const bool wasInFront = app && done_.before && done_.before->focus.bundleID == app;
    return wasInFront && !personLeft_ && !done_.result.behind ? std::nullopt : app;
  }

  void addOutline() {
    ActionOutline{.observe = ToolArguments::observe(call_.arguments),
                  .element = firstElement(),
                  .opens = opens(done_.action),
                  .toFrontmost = done_.action.goesToFrontmost(),
                  .app = appToRead(),
                  .in = inBrowser_ ? std::optional(tab()) : workplace()}
        .add(answer_, runner_);
  }

  /// The value that is gone, so that the agent can bring it back.
  void addReplaced() {
    if (!done_.replaced || done_.replaced->empty()) return;
    const std::string old = runner_.filter.hide(*done_.replaced, shownBy(done_.app));
    const std::string_view shown = Base::first(old, static_cast<size_t>(runner_.policy.agentReplacedChars));
    answer_["replaced"] = shown;
    if (shown.size() < old.size()) answer_["replaced_cut"] = true;
  }

  CoreRunner& runner_;
  const Call& call_;
  const DoneAction& done_;
  const Action::Names elements_;
  std::optional<std::string> app_;
  const std::optional<std::string> opened_;  // the application that the action brings to the front
  bool inBrowser_ = false;
  bool changed_ = false;    // the action did something that shows
  bool doubted_ = false;    // the answer says that it may have done nothing
  bool unchecked_ = false;  // or that nobody knows what became of a text
  bool personLeft_ = false;
  JSON::Object answer_;
  std::vector<std::string> pngs_;
};

}  // namespace

ToolResult outcome(CoreRunner& runner, const Call& call, const DoneAction& done) {
  return Outcome(runner, call, done).answer();
}

ToolResult outcome(CoreRunner& runner, const Call& call, const PlimCore::StillOpen& stays) {
  JSON::Object answer = failure(stays).members();
  ActionOutline{
      .observe = ToolArguments::observe(call.arguments), .opens = true, .app = stays.app, .window = stays.window}
      .add(answer, runner);
  return {.structured = std::move(answer), .isError = true};
}

std::optional<std::string> otherThanPlanned(const ToolResult& result) {
  return result.structured["holds"] || result.structured["dialog"] ? result.structured.textAt("check") : std::nullopt;
}

ValueNow valueNow(CoreRunner& runner, const std::string& element) {
  if (!runner.observer) return {};
  bool focused = element == PlimCore::ElementID::focused;
  std::optional<PlimCore::Glance> glance =
      runner.observer->quickGlance(focused ? std::nullopt : std::optional(element));
  if (!glance) return {};
  const std::optional<PlimCore::AXNode>& node = focused ? glance->focus.element : glance->target;
  // Of an old password not even the length is told.
  return {.value = node && !isSecure(*node) ? node->value : std::nullopt,
          .app = focused ? glance->focus.bundleID : std::nullopt,
          .answered = node ? node->answered || node->value : glance->answered};
}

ValueNow valueInPage(const CoreRunner& runner, const std::string& element, const std::optional<std::string>& app) {
  std::optional<AXNode> node = runner.observer ? runner.observer->inPage(element, app) : std::nullopt;
  const bool isText = node && (node->role == "AXTextField" || node->role == "AXTextArea" || node->role == "AXComboBox");
  return {.value = isText ? std::move(node->value) : std::nullopt, .app = {}};
}

void guardValue(const CoreRunner& runner, const ValueNow& now, const std::optional<std::string>& app) {
  if (!now.answered) {
    throw ToolFailure(
        "uncertain",
        "the app was busy and did not tell what the element holds, which set_value would replace. Nothing "
        "was changed; try again, or pass replace: true");
  }
  if (!now.value) return;
  int64_t length = static_cast<int64_t>(Base::characters(*now.value));
  if (length <= runner.policy.agentReplaceGuardChars && Base::lines(*now.value).size() <= 1) return;
  std::string shown = PlimCore::AXOutline::cut(*now.value, 60, shownBy(app), runner.filter);
  throw ToolFailure("would_replace",
                    fmt::format("the element holds {} characters (\"{}\"), and set_value replaces all of it. Pass "
                                "replace: true if you mean to, or click into it and type to add. Nothing was changed",
                                length, shown));
}

std::string_view wayOf(const Action& action) {
  switch (action.name()) {
    case ActionName::click:
    case ActionName::scroll:
    case ActionName::hover:
    case ActionName::drag:
      return action.elementIDs().empty() ? "pointer" : "element";
    case ActionName::type:
    case ActionName::key:
    case ActionName::desktop:
      return "keyboard";
    case ActionName::openApp:
    case ActionName::openUrl:
    case ActionName::focusApp:
    case ActionName::quitApp:
      return "app";
    case ActionName::menu:
    case ActionName::window:
    case ActionName::setValue:
    case ActionName::answerPrompt:
      return "ax";
    case ActionName::setClipboard:
    case ActionName::shell:
      return "system";
    case ActionName::pullFile:
    case ActionName::pushFile:
    case ActionName::attachFile:
      return "file";
    default:
      return "vault";
  }
}

}  // namespace PlimMCP
