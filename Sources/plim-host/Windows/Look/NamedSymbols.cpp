#include "plim-host/Windows/Look/NamedSymbols.h"

#include <map>

namespace plim_host {

std::string drawingOf(const std::string& name) {
  static const std::map<std::string, const char*> drawings = {
      {"apple.terminal", "terminal"},
      {"app", "square"},
      {"bubble.left", "message-square"},
      {"checkmark", "check"},
      {"checkmark.bubble", "message-square-check"},
      {"checkmark.seal", "badge-check"},
      {"circle.fill", "dot"},
      {"clock.arrow.circlepath", "history"},
      {"cursorarrow.click", "mouse-pointer-click"},
      {"desktopcomputer", "monitor"},
      {"display", "monitor"},
      {"doc", "file"},
      {"exclamationmark.triangle", "triangle-alert"},
      {"gearshape", "settings"},
      {"hand.raised", "hand"},
      {"iphone", "smartphone"},
      {"laptopcomputer", "laptop"},
      {"nosign", "ban"},
      {"safari", "compass"},
      {"slider.horizontal.3", "sliders-horizontal"},
      {"text.bubble", "message-square-text"},
      {"xmark", "x"},
  };
  const auto found = drawings.find(name);
  return found == drawings.end() ? name : found->second;
}

}  // namespace plim_host
