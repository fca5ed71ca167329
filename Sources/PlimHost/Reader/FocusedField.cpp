#include "PlimHost/Reader/FocusedField.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/UnlessEmpty.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/VaultItem.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/Surroundings.h"

namespace plim_host {

namespace {

/// A field in a page never counts as the browser's own.
std::optional<PlimCore::SignInPlace> placeOf(const std::optional<std::string>& page,
                                             const std::optional<std::string>& bundle, const std::string& window,
                                             bool isAgents) {
  // A browser can be told to take any server for a site.
  if (isAgents) return std::nullopt;
  if (page) {
    const bool isSite = page->starts_with("https://") || page->starts_with("http://");
    auto origin = isSite ? PlimCore::WebOrigin::of(*page) : std::nullopt;
    return origin ? std::optional(PlimCore::SignInPlace::page(*origin)) : std::nullopt;
  }
  if (!bundle || !PlimCore::VaultPlace::isBundleID(*bundle)) return std::nullopt;
  return PlimCore::SignInPlace::app(*bundle, window);
}

/// The title of the window in which a process shows the keyboard, or its first one.
std::string windowOf(AXReader& reader, pid_t pid) {
  Desktop::Windows& windows = reader.services().windows;
  std::optional<Desktop::Window> its = windows.active();
  if (its && its->pid == pid) return its->title.value_or("");
  for (Desktop::Window& each : windows.windows(true)) {
    if (each.pid == pid && each.layer == 0) return each.title.value_or("");
  }
  return "";
}

}  // namespace

std::optional<std::string> pageOf(AXReader& reader, const Desktop::Element& element) {
  std::optional<Desktop::Element> page = enclosing(reader, element, {"AXWebArea"});
  if (!page) return std::nullopt;
  std::string address = reader.accessibility().pageAddress(*page).value;
  return address.empty() ? "about:blank" : address;
}

std::optional<PlimCore::SignInPlace> FocusedField::place() const { return placeOf(page, bundle, window, isAgents); }

std::optional<Desktop::Element> focusedElement(AXReader& reader, const std::optional<std::string>& app) {
  Desktop::Apps& apps = reader.services().apps;
  const std::optional<Desktop::App> its = app ? apps.withId(*app) : apps.front();
  const auto application = its ? reader.application(*its) : std::nullopt;
  return application ? reader.accessibility().focused(*application).value : std::nullopt;
}

std::optional<FocusedField> focusedField(AXReader& reader, const std::optional<std::string>& app) {
  Desktop::Apps& apps = reader.services().apps;
  auto owner = app ? apps.withId(*app) : std::nullopt;
  if (!owner) owner = apps.front();
  auto application = owner ? reader.application(*owner) : std::nullopt;
  auto element = application ? reader.accessibility().focused(*application).value : std::nullopt;
  if (!element) return std::nullopt;
  Desktop::Properties it = reader.accessibility().readContents(*element);
  FocusedField field{.app = owner->name,
                     .role = it.ownRole(),
                     .subrole = it.subrole,
                     .mark = fmt::format("{}:{}", *owner->pid, element->hash()),
                     .page = pageOf(reader, *element),
                     .bundle = Base::unlessEmpty(owner->id),
                     .window = windowOf(reader, *owner->pid),
                     .held = reader.accessibility().length(*element).value,
                     .isAgents = reader.services().isAgents(*owner->pid)};
  if (field.app.empty()) field.app = field.bundle.value_or("앱");
  for (const std::string* each : {&it.title, &it.placeholder, &it.description}) {
    if (!field.label) field.label = Base::unlessEmpty(*each);
  }
  return field;
}

std::optional<bool> isEmptyText(AXReader& reader, const std::string& app) {
  if (!reader.services().apps.withId(app)) return std::nullopt;
  Desktop::Accessibility& accessibility = reader.accessibility();
  const std::optional<Desktop::Element> element = focusedElement(reader, app);
  auto isEmpty = [&](const Desktop::Element& text) -> std::optional<bool> {
    const std::optional<int64_t> length = accessibility.length(text).value;
    if (!length) return std::nullopt;
    const auto selected = *length > 0 ? accessibility.selection(text).value : std::nullopt;
    return *length <= (selected ? selected->length : 0);
  };
  const std::optional<bool> its = element ? isEmpty(*element) : std::nullopt;
  const std::optional<Desktop::Element> around = its == true ? accessibility.parent(*element).value : std::nullopt;
  // The paragraphs of an office program lie in a document, which has no role of ours.
  if (!around || accessibility.readContents(*around).role != "AXUnknown") return its;
  return std::ranges::all_of(accessibility.children(*around).value,
                             [&](const auto& each) { return isEmpty(each) == true; });
}

std::optional<PlimCore::SignInPlace> place(AXReader& reader, const std::string& id) {
  try {
    Desktop::Element element =
        id == PlimCore::ElementID::focused ? reader.focusedElement() : reader.live(id, AXReader::Place::any).element;
    const Desktop::App owner = reader.owner(element);
    const pid_t pid = owner.pid.value_or(0);
    return placeOf(pageOf(reader, element), Base::unlessEmpty(owner.id), windowOf(reader, pid),
                   reader.services().isAgents(pid));
  } catch (const PlimCore::AgentError&) {
    return std::nullopt;
  }
}

}  // namespace plim_host
