#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>

#include "Desktop/Geometry.h"
#include "Desktop/Picture.h"

namespace Desktop {

struct Planes;
struct Window;
class Windows;

/// Why something could not be captured, as a whole sentence.
struct CaptureError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

/// What a picture is taken of: a display or a window, by its number in `Windows`.
struct Subject {
  enum class Kind { display, window };

  Kind kind = Kind::display;
  uint32_t number = 0;
  bool operator==(const Subject&) const = default;
};

/// The pointer as the running program shows it.
struct Cursor {
  uint32_t serial = 0;  ///< another one for another shape
  Point hotSpot;        ///< in the picture
  Point place;          ///< of the hot spot on the screen
  Picture picture;
};

/// Takes pictures of the desktop, still and moving, without the pointer. A window is captured whole, also where others
/// cover it; one that is minimised or on another desktop as it was last seen. Any thread.
class Capture {
 public:
  struct Still {
    Subject subject;
    std::optional<Rectangle> area = std::nullopt;  ///< only this part, in global points
    /// Leaves out what the screen alone shows of a window, as some title bars, through which others may be seen.
    bool ownOnly = false;
  };

  struct Movie {
    Subject subject;
    int width = 0;   ///< of the pictures, whatever the size of the subject; even
    int height = 0;  ///< even
    int fps = 60;    ///< at most so many pictures a second; none while nothing changes
    std::function<void(std::shared_ptr<const Planes>)> onFrame;
    /// The display or window is gone, or the connection to it; no picture follows.
    std::function<void(const std::string& why)> onEnd;
  };

  /// Lasts until it is ended. Its call-backs come on a thread of its own, "plim.capture", and must be short.
  class Stream {
   public:
    /// Once this returns no call-back runs or comes. Not to be called from one.
    virtual ~Stream() = default;
    /// The pictures have this size from now on; the next comes at once.
    virtual void resize(int width, int height) = 0;
  };

  virtual ~Capture() = default;
  /// Whether pictures can be taken here.
  virtual bool allowed() = 0;
  /// Throws CaptureError.
  virtual Picture still(const Still& request) = 0;
  /// The first picture comes at once. Throws CaptureError.
  virtual std::unique_ptr<Stream> stream(Movie request) = 0;
  /// Missing without a display.
  virtual std::optional<Cursor> cursor() = 0;
};

/// `hidden` picks the windows that no picture of a display may hold: what lies beneath them shows in their place, and
/// nothing of it while the screen is `locked`.
std::unique_ptr<Capture> makeCapture(
    Windows& windows, std::function<bool(const Window&)> hidden, std::function<bool()> locked = [] { return false; });

}  // namespace Desktop
