#include "PlimHost/Reader/FocusedField.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/Text/Text.h"
#include "Base/UnlessEmpty.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/SignIn/FocusedInput.h"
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
  const bool hides = PlimCore::fieldFocusOf(it.ownRole(), it.subrole) == PlimCore::FieldFocus::password;
  FocusedField field{.app = owner->name,
                     .role = it.ownRole(),
                     .subrole = it.subrole,
                     .mark = fmt::format("{}:{}{}", *owner->pid, element->hash(), hides ? ":hides" : ""),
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

namespace {

/// The document of an office program that a paragraph lies in. It has no role of ours.
std::optional<Desktop::Element> documentAround(Desktop::Accessibility& accessibility, const Desktop::Element& text) {
  std::optional<Desktop::Element> around = accessibility.parent(text).value;
  const bool isDocument = around && accessibility.readContents(*around).role == "AXUnknown";
  return isDocument ? around : std::nullopt;
}

}  // namespace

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
  const auto document = its == true ? documentAround(accessibility, *element) : std::nullopt;
  if (!document) return its;
  return std::ranges::all_of(accessibility.children(*document).value,
                             [&](const auto& each) { return isEmpty(each) == true; });
}

std::optional<PlimCore::TextCursor> textCursor(AXReader& reader, const std::string& app) {
  if (!reader.services().apps.withId(app)) return std::nullopt;
  Desktop::Accessibility& accessibility = reader.accessibility();
  const std::optional<Desktop::Element> element = focusedElement(reader, app);
  if (!element) return std::nullopt;
  const Desktop::Properties it = accessibility.readContents(*element);
  if (it.role == "AXCell") {
    const std::optional<Desktop::Element> sheet = enclosing(reader, *element, {"AXTable"});
    if (!sheet) return std::nullopt;
    return PlimCore::TextCursor{.sheet = accessibility.readContents(*sheet).title};
  }
  if (it.role != "AXTextArea" || it.subrole == "AXTerminal" || !it.value) return std::nullopt;
  const std::u32string text = Base::codePoints(*it.value);
  const std::optional<Desktop::TextRange> cursor = accessibility.selection(*element).value;
  const auto size = static_cast<int64_t>(text.size());
  if (!cursor || cursor->from < 0 || cursor->length < 0 || cursor->from + cursor->length > size) return std::nullopt;

  const std::u32string_view whole = text;
  const auto from = static_cast<size_t>(cursor->from), length = static_cast<size_t>(cursor->length);
  PlimCore::TextCursor parts{Base::utf8(whole.substr(0, from)), Base::utf8(whole.substr(from, length)),
                             Base::utf8(whole.substr(from + length))};
  const auto document = documentAround(accessibility, *element);
  const std::vector<Desktop::Element> all =
      document ? accessibility.children(*document).value : std::vector<Desktop::Element>();
  if (!all.empty() && all.front() != *element) parts.before.insert(0, "\n");
  if (!all.empty() && all.back() != *element) parts.behind += "\n";
  return parts;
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
