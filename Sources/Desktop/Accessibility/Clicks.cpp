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
  const Habits& habits = habitsOf(conversation, button);
  if (habits.pressLasts > 0) {
    Base::pause(clock, habits.pressLasts);
    looksPressed(conversation, button);  // is answered after the button acted
  }
  if (!habits.tellsPresses) return;
  const double end = clock.now() + conversation.line().timeout();
  while (looksPressed(conversation, button) && clock.now() < end) Base::pause(clock, 0.01);
}

}  // namespace Desktop
