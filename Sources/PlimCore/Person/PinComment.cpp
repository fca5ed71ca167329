#include "PlimCore/Person/PinComment.h"

#include "Base/Text/Text.h"

namespace PlimCore {
namespace {

/// An empty list or map is none.
template <class T>
std::optional<T> filled(const std::optional<T>& list) {
  return list && !list->empty() ? list : std::nullopt;
}

}  // namespace

BASE_FIELDS(PinPoint) {
  field("x", it.x);
  field("y", it.y);
}

BASE_FIELDS(PinRect) {
  field("x", it.x);
  field("y", it.y);
  field("width", it.width);
  field("height", it.height);
}

BASE_FIELDS(PinnedElement) {
  field("role", it.role);
  field("label", it.label);
  field("value", it.value);
  field("identifier", it.identifier);
  field("frame", it.frame);
  field("path", it.path);
  field("traits", it.traits);
  field("views", it.views);
  field("file", it.file);
  field("line", it.line);
}

BASE_FIELDS(PinScreen) {
  field("name", it.name);
  field("views", it.views);
}

std::string PinScreen::said() const {
  return views && !views->empty() ? name + " · " + Base::joined(*views, ", ") : name;
}

BASE_FIELDS(PinComment) {
  field("id", it.id);
  field("text", it.text);
  field("at", it.at);
  field("app", it.app);
  field("appName", it.appName);
  field("window", it.window);
  field("place", it.place);
  field("device", it.device);
  field("screen", it.screen);
  field("screens", it.screens);
  field("system", it.system);
  field("appState", it.appState);
  field("point", it.point);
  field("element", it.element);
  field("picture", it.picture);
  field("whole", it.whole);
  field("state", it.state);
  field("answer", it.answer);
  field("answeredAt", it.answeredAt);
  field("drop", it.drop);
}

BASE_FIELDS(PinDrop) {
  field("text", it.text);
  field("app", it.app);
  field("appName", it.appName);
  field("device", it.device);
  field("screen", it.screen);
  field("screens", it.screens);
  field("system", it.system);
  field("appState", it.appState);
  field("whole", it.whole);
  field("point", it.point);
  field("element", it.element);
  field("picture", it.picture);
}

std::optional<PinDraft> PinDrop::draft() const {
  std::string_view words = Base::trimmed(text);
  if (words.empty()) return std::nullopt;
  return PinDraft{.text = std::string(words),
                  .app = app,
                  .appName = appName,
                  .place = PinPlace::app,
                  .device = device,
                  .screen = screen,
                  .screens = filled(screens),
                  .system = filled(system),
                  .appState = filled(appState),
                  .point = point,
                  .element = element};
}

}  // namespace PlimCore
