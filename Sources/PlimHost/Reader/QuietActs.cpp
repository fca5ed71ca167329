#include "PlimHost/Reader/QuietActs.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Records/StepResult.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/ElementActs.h"
#include "PlimHost/Reader/Menus.h"
#include "PlimHost/Reader/Typing.h"

namespace plim_host {

using Desktop::Element;
using PlimCore::Action;
using PlimCore::NotInFront;
using PlimCore::PersonActive;
using PlimCore::QuietKey;

namespace {

PersonActive needsHands(const Action& action) {
  return PersonActive(std::string(Base::textOf(action.name())) + " needs the pointer or the keys");
}

/// The element that the action would press or fill; missing for what needs the pointer or the keys.
const std::string* quietTarget(const Action& action) {
  if (auto* set = action.as<Action::SetValue>()) return &set->element;
  auto* click = action.as<Action::Click>();
  if (!click || !click->at.element() || click->button != PlimCore::MouseButton::left || click->count != 1) {
    return nullptr;
  }
  return &click->at.element()->id;
}

/// One element of an application behind, which takes text and quiet keys.
class Behind {
 public:
  Behind(AXReader& reader, std::string app, Element element)
      : reader_(reader), accessibility_(reader.accessibility()), app_(std::move(app)), element_(std::move(element)) {}

  void type(std::string_view text) {
    if (takesLines(reader_, element_)) {
      const std::string lines = PlimCore::withLineFeeds(text);
      const size_t end = lines.find('\n');
      if (end != lines.npos && end + 1 == lines.size()) {
        PlimCore::StepResult::note(&PlimCore::StepResult::brokenLine);
      }
      return typeLines(lines);
    }
    for (const PlimCore::TypedRun& run : PlimCore::typedRuns(text)) {
      if (run.isKey) {
        press(QuietKey::confirm);
      } else {
        insertText(run.text);
      }
      typed_ += static_cast<int>(Base::characters(run.text));
    }
  }

  void press(QuietKey key) {
    if (done(key)) return;
    throw NotInFront(app_, "its focused element has no accessibility way to do " + nameOf(key), typed_);
  }

 private:
  static std::string nameOf(QuietKey key) {
    constexpr const char* names[] = {"confirm", "cancel", "selectAll", "deleteBack"};
    return names[static_cast<size_t>(key)];
  }

  void typeLines(std::string_view text) {
    for (const std::string& piece : PlimCore::pieces(text, longPiece)) {
      insertText(piece);
      typed_ += static_cast<int>(Base::characters(piece));
    }
  }

  void insertText(std::string_view text) {
    if (insert(text)) return;
    throw NotInFront(app_, "its focused element takes no text through accessibility", typed_);
  }
  bool insert(std::string_view text) {
    return plim_host::insert(reader_, text, element_, reader_.policy().typeInsertWait);
  }

  bool done(QuietKey key) {
    switch (key) {
      case QuietKey::confirm:
        if (!takesLines(reader_, element_)) return act("AXConfirm");
        PlimCore::StepResult::note(&PlimCore::StepResult::brokenLine);
        return insert("\n");
      case QuietKey::cancel:
        return act("AXCancel");
      case QuietKey::selectAll: {
        auto length = answered(accessibility_.length(element_));
        return length && selected({0, *length});
      }
      case QuietKey::deleteBack:
        return deleteBack();
    }
    return false;
  }

  bool act(std::string_view action) {
    return std::ranges::count(accessibility_.actions(element_), action) > 0 &&
           reader_.perform(action, element_, app_ + "'s focused element");
  }

  /// Deletes the selection, or the character before the caret.
  bool deleteBack() {
    auto selection = answered(accessibility_.selection(element_));
    if (!selection || selection->from < 0) return false;
    if (selection->length == 0) {
      if (selection->from == 0) return true;
      int64_t length = lastCharacter(selection->from);
      if (!selected({selection->from - length, length})) return false;
    }
    return plim_host::insert(reader_, "", element_, 0);
  }

  bool selected(Desktop::TextRange range) { return answered<bool>({accessibility_.select(element_, range), true}); }

  /// A busy application is no reason to say that the field cannot do it.
  template <class T>
  static T answered(const Desktop::Reply<T>& reply) {
    if (reply.code != Desktop::Code::noAnswer) return reply.code == Desktop::Code::ok ? reply.value : T();
    throw AXFailure::refused("about its focused element", reply.code);
  }

  /// How many code points the character before that place has: one sign may be made of several.
  int64_t lastCharacter(int64_t place) {
    std::u32string points = Base::codePoints(accessibility_.readContents(element_).value.value_or(""));
    if (std::ssize(points) < place) return 1;
    std::string before = Base::utf8(points.substr(0, place));
    return std::max<int64_t>(std::ssize(Base::codePoints(Base::last(before, 1))), 1);
  }

  AXReader& reader_;
  Desktop::Accessibility& accessibility_;
  const std::string app_;
  const Element element_;
  int typed_ = 0;
};

/// Whether a press shows what is to be chosen from.
bool showsChoices(Desktop::Accessibility& accessibility, const Element& element, std::string_view role) {
  return role == "AXPopUpButton" || role == "AXComboBox" || role == "AXMenu" ||
         (role == "AXMenuItem" && !accessibility.menuItems(element).value.empty());
}

/// Whether the element lies in another window than the one that has the keyboard.
bool isBehind(AXReader& reader, const Element& element) {
  Desktop::Windows& windows = reader.services().windows;
  const std::optional<Desktop::Window> active = windows.active();
  if (!active || active->pid != reader.accessibility().pid(element)) return true;
  const std::optional<uint32_t> number = reader.windowOf(element);
  const auto its = number && *number != active->number ? windows.window(*number) : std::nullopt;
  return its && its->layer == 0;
}

}  // namespace

std::optional<pid_t> buttonBehind(AXReader& reader, const std::string& id) {
  const std::optional<Element> element = reader.element(id);
  if (!element) return std::nullopt;
  const std::string role = reader.accessibility().readContents(*element).role;
  const bool isButton = role == "AXButton";
  if ((!isButton && !showsChoices(reader.accessibility(), *element, role)) || !isBehind(reader, *element)) {
    return std::nullopt;
  }
  if (!isButton) throw PlimCore::OpensBehind(id);
  return reader.accessibility().pid(*element);
}

void quietly(AXReader& reader, const Action& action) {
  const std::string* id = quietTarget(action);
  if (!id) throw needsHands(action);
  Element element = reader.live(*id).element;
  auto front = reader.services().apps.front();
  if (front && front->pid && front->pid == reader.accessibility().pid(element)) {
    throw PersonActive(*id + " is in the app in front");
  }
  if (auto* set = action.as<Action::SetValue>()) {
    setValue(reader, *id, set->value);
  } else if (!canPress(reader, element) || !reader.perform("AXPress", element, *id)) {
    throw PersonActive(*id + " cannot be pressed without the pointer");
  }
}

void behind(AXReader& reader, const Action& action, const std::string& id) {
  reader.requireTrust();
  Desktop::App app = reader.app(id);
  auto front = reader.services().apps.front();
  if (front && front->pid == app.pid) throw PersonActive(id + " is the app in front");
  if (auto* menu = action.as<Action::Menu>()) {
    pressMenuBehind(reader, menu->path, id);
    return;
  }
  auto* type = action.as<Action::Type>();
  auto* key = action.as<Action::Key>();
  if (!type && !key) throw needsHands(action);
  auto quiet = key ? PlimCore::quietKey(key->combo) : std::nullopt;
  if (key && !quiet) throw NotInFront(id, "this key needs the keyboard", 0);

  auto application = reader.application(app);
  auto focused = application ? reader.accessibility().focused(*application).value : std::nullopt;
  if (!focused) throw NotInFront(id, "nothing in it has the keyboard focus", 0);
  reader.checkNotWaiting(app, *focused, "what has the keyboard in " + id);
  Behind element(reader, id, *focused);
  type ? element.type(type->text) : element.press(*quiet);
}

}  // namespace plim_host
