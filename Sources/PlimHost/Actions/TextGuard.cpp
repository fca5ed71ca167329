#include "PlimHost/Actions/TextGuard.h"

#include <algorithm>

#include "Base/Files/Files.h"
#include "Base/Text/Text.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Actions/ActionKinds.h"
#include "PlimCore/Actions/KeyMeaning.h"
#include "PlimCore/Admission/Surface.h"
#include "PlimCore/Files/FileShare.h"
#include "PlimCore/Person/PersonPrompt.h"
#include "PlimCore/Secrets/ActionSecrets.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Shared/SignInPlace.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/CopiedText.h"
#include "PlimHost/Reader/FocusedField.h"
#include "PlimHost/Reader/GuardedFiles.h"
#include "PlimHost/Reader/LeftTexts.h"
#include "PlimHost/Reader/PageScripts.h"
#include "PlimHost/Reader/Surroundings.h"
#include "PlimHost/Windows/KeyboardWatch.h"

namespace plim_host {

using PlimCore::Action;
using PlimCore::Target;

TextGuard::TextGuard(const SinkServices& services)
    : services_(services),
      texts_(services.reader),
      copies_(services.reader, services.clipboard,
              [&keyboard = services.keyboard](pid_t pid) { return keyboard.isPersonsTurn(pid); }) {}

void TextGuard::checkDrag(const Target& from) {
  const std::optional<Desktop::Element> there = elementAt(services_.reader, *from.point());
  Desktop::Accessibility& accessibility = services_.reader.accessibility();
  const auto pid = there ? accessibility.pid(*there) : std::nullopt;
  if (there && (accessibility.readContents(*there).concealed || (pid && selectsPartOfValue(services_.reader, *pid)))) {
    throw ActionFailed("what that field holds is not for agents, so nothing is dragged from it");
  }
}

void TextGuard::copy(const std::string& text, const std::string& written) {
  CopiedText::put(services_.reader, services_.clipboard, text, written,
                  [its = services_, tasks = pastes_](int32_t pid) {
                    tasks->start([its, pid] { CopiedText::hidePaste(its.reader, its.filter, pid); });
                  });
}

bool TextGuard::isHidden(Selection which) { return CopiedText::isHidden(services_.reader, services_.clipboard, which); }

/// Of a text that an agent copied the clipboard tells who takes it, so only what is there to paste counts. Other texts
/// may go with any button, but for a click into a field. Throws where the clipboard would give nothing.
bool TextGuard::pastesHidden(const Action& action, const PlimCore::KeyMeaning& meaning) {
  const Action::Click* click = action.as<Action::Click>();
  const bool pastesSelected = (click && click->button == PlimCore::MouseButton::middle) || meaning.pastesSelected;
  if (pastesSelected && isHidden(Selection::selected)) return true;
  if (!isHidden(Selection::copied)) return false;  // it costs less to know
  const std::optional<Desktop::App> front =
      meaning.pastes && services_.clipboard.note() ? services_.apps.front() : std::nullopt;
  if (front && services_.reader.services().isAgents(front->pid.value_or(0))) {
    throw ActionFailed(
        "nothing was pasted: what is in the clipboard is hidden from you, and does not go into a program that a "
        "command started: quit that, and open it with open_app");
  }
  return pastesSelected || meaning.pastes || !(services_.clipboard.note() || (click && isField(click->at)));
}

bool TextGuard::isField(const Target& target) {
  const auto there =
      target.element() ? services_.reader.element(target.element()->id) : elementAt(services_.reader, *target.point());
  return there && PlimCore::PersonPrompt::isField(services_.reader.accessibility().readContents(*there).role);
}

/// The field into which the action writes, or could paste: that with the keyboard, which another may get by the action.
std::vector<Desktop::Element> TextGuard::fieldsOf(const Action& action, const std::optional<std::string>& app) {
  std::vector<Desktop::Element> fields;
  const auto add = [&](std::optional<Desktop::Element> field) {
    if (field) fields.push_back(*std::move(field));
  };
  const Action::SetValue* set = action.as<Action::SetValue>();
  if (!set) add(focusedElement(services_.reader, app));
  if (set) add(services_.reader.element(set->element));
  for (const Target* target : action.targets()) {
    add(target->element() ? services_.reader.element(target->element()->id)
                          : elementAt(services_.reader, *target->point()));
  }
  return fields;
}

bool TextGuard::showsNothing(const Action& action, const std::optional<std::string>& app) {
  const std::vector<Desktop::Properties> its = services_.reader.accessibility().readContents(fieldsOf(action, app));
  return !its.empty() && its.front().role == "AXSecureTextField" && !its.front().concealed;
}

void TextGuard::conceal(const Action& action, const std::optional<std::string>& app) {
  for (const Desktop::Element& each : fieldsOf(action, app)) services_.reader.accessibility().conceal(each);
}

bool TextGuard::mayCarry(const Action& action, const PlimCore::KeyMeaning& meaning, const Desktop::Element& on) {
  const Action::Click* click = action.as<Action::Click>();
  if (click && click->button == PlimCore::MouseButton::left && isField(click->at)) return false;
  if (PlimCore::mayCarry(action, meaning)) return true;
  const Action::Type* type = action.as<Action::Type>();
  const bool enters = meaning.enters || (type && type->text.find('\n') != std::string::npos);
  if (!enters && !type && !meaning.presses) return false;
  // Return may save a form, and what is typed outside of fields presses buttons.
  const std::string role = services_.reader.accessibility().read(on).ownRole();
  return PlimCore::PersonPrompt::isField(role) ? enters && role != "AXTextArea" : true;
}

/// A PIN is known where it was put in alone. What an application has written since can hold it, and shows it in
/// another.
void TextGuard::followFile(const Action& action, const std::optional<std::string>& app) {
  const auto* open = action.as<Action::OpenURL>();
  const auto* set = action.as<Action::SetValue>();
  const std::string text(Base::trimmed(PlimCore::writtenText(action)));
  std::optional<std::string> file, opener = app;
  if (open) {
    file = PlimCore::FileShare::fileOf(open->url);
    opener = open->bundleID ? open->bundleID : services_.apps.opener(open->url);
  } else {  // as in the question for a file to open, or where a browser takes addresses
    const bool isPath = text.starts_with('/') || text.starts_with("~/");
    file =
        isPath ? PlimCore::FileShare::normalize(text, Base::homeFolder().string()) : PlimCore::FileShare::fileOf(text);
    if (file && set) opener = services_.reader.appOf(set->element);
    const std::optional<Desktop::App> front = file && !opener ? services_.apps.front() : std::nullopt;
    if (front) opener = front->id;
  }
  const std::optional<Base::Date> changed = file ? Base::changeDate(*file) : std::nullopt;
  if (opener && changed && *changed >= began_) services_.filter.pasted(PlimCore::SignInPlace::app(*opener));
}

std::shared_ptr<const void> TextGuard::watchTexts(const Action& action, const std::optional<std::string>& app,
                                                  const PlimCore::KeyMeaning& meaning) {
  followFile(action, app);
  if (const auto* window = action.as<Action::Window>(); window && action.closesWindow()) {
    const std::vector<Desktop::Window> all = services_.windows.windows(false);
    const auto its = std::ranges::find(all, window->id, &Desktop::Window::number);
    const auto program = its == all.end() ? std::nullopt : services_.reader.accessibility().application(its->pid);
    if (program) texts_.checkWhole(program->program());  // the program may offer to save
  }
  services_.reader.endCopy();
  if (!PlimCore::hasPlace(action) && !PlimCore::pressesSomething(action)) return nullptr;
  if (PlimCore::surfaceOf(action, app) == PlimCore::AgentSurface::browser) return nullptr;
  std::vector<Desktop::Element> fields;
  std::vector<std::string> left;
  services_.reader.untilTold([&] {
    fields = fieldsOf(action, app);
    if (fields.empty()) return;
    left = textsLeft(services_.reader, action, fields);
    refuseScripts(services_.reader, action, meaning, fields, left);
  });
  if (fields.empty()) {
    const std::optional<Desktop::App> its = app ? services_.apps.withId(*app) : services_.apps.front();
    const auto program = its ? services_.reader.application(*its) : std::nullopt;
    if (program) texts_.checkWhole(program->program(), [&] { return PlimCore::mayCarry(action, meaning); });
    return nullptr;
  }
  refuseFiles(services_.reader, fields.back(), left);
  copies_.check(action, meaning, fields);
  if (meaning.copies) CopiedText::copies(services_.reader, fields.front());
  std::string written = PlimCore::writtenText(action);
  if (written.empty()) written = services_.clipboard.note().value_or("");  // it may be pasted
  return texts_.watch(fields, fields.back(), std::move(written),
                      [&] { return mayCarry(action, meaning, fields.back()); });
}

}  // namespace plim_host
