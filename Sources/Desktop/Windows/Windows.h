#pragma once

#include <sys/types.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "Desktop/Code.h"
#include "Desktop/Geometry.h"

namespace Desktop {

struct Window {
  uint32_t number = 0;
  pid_t pid = 0;      ///< as the display server knows it, not as the program claims; 0 for a program of another machine
  std::string owner;  ///< the program's name for itself; empty when it gives none
  std::optional<std::string> title;
  std::string role;       ///< what its program says that it is for, in no language; mostly empty
  Rectangle frame;        ///< with the title bar and borders
  int layer = 0;          ///< 0 for application windows, above 0 for panels, menus, tips and notices
  bool menu = false;      ///< or a list of choices, as far as its program tells
  double alpha = 1;       ///< 0 is fully transparent
  bool onScreen = false;  ///< false when minimised, hidden or on another desktop
  bool minimised = false;
  bool fullScreen = false;
  bool modal = false;      ///< others of its program wait until it is closed
  uint32_t belongsTo = 0;  ///< the window that it is a dialog of; 0 when it is of none, or of all of its program

  /// Whether the other one waits until this is closed.
  bool blocks(const Window& other) const;
  bool operator==(const Window&) const = default;
};

/// Those of which something shows in the area, not covered by the ones before them.
std::vector<Window> showingIn(const Rectangle& area, const std::vector<Window>& frontToBack);

/// The parts of a window that none of the windows before it covers.
std::vector<Rectangle> partsShowing(const Window& window, const std::vector<Window>& frontToBack);

struct Display {
  uint32_t id = 0;  ///< stays the same for a monitor of the same name
  std::string name;
  Rectangle frame;
  Rectangle visible;  ///< without the panels at its edges
  bool main = false;
  bool own = false;  ///< made by `makeDisplay`
  bool operator==(const Display&) const = default;
};

/// A display could not be made; the message says why.
struct DisplayRefused : std::runtime_error {
  using std::runtime_error::runtime_error;
};

/// The windows and displays of the desktop, read afresh by each call. Any thread. Without a display server there are
/// none.
class Windows {
 public:
  /// Its end takes the call-back back, and waits when it is just running.
  class Watch {
   public:
    virtual ~Watch() = default;
  };

  virtual ~Windows() = default;

  /// From front to back, without the desktop's own background: all application windows, also minimised ones and those
  /// on other desktops, or only what shows now.
  virtual std::vector<Window> windows(bool onScreenOnly) = 0;
  virtual std::optional<Window> window(uint32_t number) = 0;
  /// The window that has the keyboard; missing when none has.
  virtual std::optional<Window> active() = 0;
  /// Calls with the number of the window that has the keyboard, now and whenever another one has got it; 0 for none. On
  /// a thread of its own.
  [[nodiscard]] virtual std::unique_ptr<Watch> onActive(std::function<void(uint32_t)> call) = 0;

  /// Whether the manager gives each window its place, and takes no wishes.
  virtual bool areTiled() { return false; }
  /// How many desktops there are to switch between.
  virtual int spaces() { return 1; }
  /// Which of them shows, from 0.
  virtual int space() { return 0; }
  /// Whether the keyboard belongs to what the window manager itself draws over all windows, as its own dialogs.
  virtual bool shellHasKeyboard() { return false; }
  /// Whether it belongs to a program that has no window of the usual kind, as one that locks the screen, or in which
  /// the person types what they start.
  virtual bool isKeyboardApart() { return false; }
  /// The open menus and lists of choices that get all keys and clicks now, whatever window is active.
  virtual std::vector<Window> openMenus() { return {}; }

  // Acts on a window answer `ok` when its state was as asked for within a second, `noAnswer` when it was not,
  // `noAttribute` when this window does not let itself be treated so, and `gone` when there is no such window.

  /// Brings it to the front and gives it the keyboard, switching desktops where it is on another.
  virtual Code raise(uint32_t number) = 0;
  virtual Code minimise(uint32_t number, bool on) = 0;
  virtual Code move(uint32_t number, Point to) = 0;
  /// To this size with the title bar and borders, or the nearest that the program lets it have.
  virtual Code resize(uint32_t number, Size to) = 0;
  /// Asks it to close, as its close button does.
  virtual Code close(uint32_t number) = 0;
  /// Fills the display, or goes back when it does already.
  virtual Code zoom(uint32_t number) = 0;
  virtual Code fullScreen(uint32_t number, bool on) = 0;
  /// Above the others and on every desktop, or as usual on this one. It does not get the keyboard.
  virtual Code keepInView(uint32_t number, bool on) = 0;

  /// For as long as the answer lives, presses go through these windows to what lies below them.
  [[nodiscard]] virtual std::shared_ptr<const void> letThrough(const std::vector<uint32_t>& windows) = 0;

  /// The main display first, then from left to right.
  virtual std::vector<Display> displays() = 0;
  /// What this desktop lacks for a further display of this size; empty when nothing.
  virtual std::vector<std::string> cannotMakeDisplay(int width, int height) = 0;
  /// A display that no monitor shows, beside the others; gives its id. One of the same name that was made before goes
  /// first. It lasts until `removeDisplay` or the end of this object. Throws DisplayRefused.
  virtual uint32_t makeDisplay(const std::string& name, int width, int height) = 0;
  /// Moves its windows to the main display first.
  virtual void removeDisplay(uint32_t id) = 0;
};

std::unique_ptr<Windows> makeWindows();

}  // namespace Desktop
