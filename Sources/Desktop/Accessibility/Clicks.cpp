#include "Desktop/Accessibility/Clicks.h"

#include <atspi/atspi-constants.h>
#include <gio/gio.h>

#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"
#include "Desktop/Accessibility/Names.h"
#include "Desktop/Accessibility/Reading.h"
#include "Desktop/Accessibility/Values.h"

namespace Desktop {

namespace {

/// How long a button of GTK 4 looks pressed; it does not tell when that is over.
constexpr double pressInGtk4 = 0.25;

bool looksPressed(Conversation& conversation, const Element& button) {
  bool pressed = false;
  conversation.ask(button, Bus::getState, nullptr,
                   [&](Code, GVariant* values) { pressed = Values::states(values).has(ATSPI_STATE_PRESSED); });
  conversation.finish();
  return pressed;
}

}  // namespace

void awaitClick(Conversation& conversation, const Element& button) {
  const Base::Clock& clock = Base::monotonicClock();
  Toolkit toolkit = toolkitOf(conversation, button);
  if (toolkit == Toolkit::gtk4) {
    Base::pause(clock, pressInGtk4);
    looksPressed(conversation, button);  // is answered after the button acted
  }
  if (toolkit != Toolkit::qt) return;
  const double end = clock.now() + conversation.line().timeout();
  while (looksPressed(conversation, button) && clock.now() < end) Base::pause(clock, 0.01);
}

}  // namespace Desktop
