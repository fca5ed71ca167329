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

}  // namespace plim_host::HiddenWindows
