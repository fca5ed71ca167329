#include "PlimHost/Windows/HiddenWindows.h"

#include "PlimHost/Windows/OwnProgram.h"
#include "PlimWords/Phrase.h"

namespace plim_host::HiddenWindows {

bool isPairing(const Desktop::Window& window) {
  const PlimWords::Phrase title = PlimWords::phrase(pairTitle);
  const bool isTitled = window.title && (window.title == say(title, PlimWords::Lang::ko) ||
                                         window.title == say(title, PlimWords::Lang::en));
  return isTitled && isOurs(window.pid);
}

bool isFillSheet(const Desktop::Window& window) {
  return window.title && window.title->starts_with("plim ") && isFilling(window.pid);
}

bool showsTab(const Desktop::Window& window) {
  for (const PlimWords::Lang lang : {PlimWords::Lang::ko, PlimWords::Lang::en}) {
    if (!window.title) return false;
    if (window.title == say(PlimWords::phrase(watchTitle), lang)) return true;
    if (window.title->starts_with(say(PlimWords::phrase(turnTitle, ""), lang))) return true;
  }
  return false;
}

}  // namespace plim_host::HiddenWindows
