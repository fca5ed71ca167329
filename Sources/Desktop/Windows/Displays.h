#pragma once

#include <map>

#include "Base/Threads/Monitor.h"
#include "Desktop/Windows/Windows.h"
#include "Desktop/X11/Trace.h"

namespace Desktop {

/// The monitors of the X screen, by their places alone.
std::vector<Display> displaysOf(X11::Connection& x);

/// Whether it lies over a whole display, as a lock of the screen does.
bool coversOne(const Rectangle& frame, const std::vector<Display>& displays);

/// The parts of the screen that the desktop's panels leave to windows; all of it where nobody tells.
std::vector<Rectangle> workAreas(X11::Connection& x);

/// The monitors of the X screen, and those that we add to it: parts of the screen without an output.
class Displays {
 public:
  ~Displays();

  std::vector<Display> list();
  std::vector<std::string> missingFor(int width, int height);
  uint32_t make(const std::string& name, int width, int height);
  void remove(uint32_t id);

 private:
  std::shared_ptr<X11::Connection> connection() HOLDING(monitor_);
  void removeLocked(X11::Connection& x, uint32_t id) HOLDING(monitor_);
  void remember(X11::Connection& x) HOLDING(monitor_);

  Base::Monitor monitor_;
  X11::Trace trace_ GUARDED_BY(monitor_){"_PLIM_DISPLAYS"};
  std::weak_ptr<X11::Connection> last_ GUARDED_BY(monitor_);        // where leftovers were looked for
  std::vector<uint32_t> own_ GUARDED_BY(monitor_);                  // the ids of our monitors
  std::optional<std::pair<int, int>> before_ GUARDED_BY(monitor_);  // the size of the screen before we made it larger
};

}  // namespace Desktop
