#pragma once

#include <functional>
#include <optional>
#include <string>

#include "Desktop/Geometry.h"

namespace plim_host {

/// In these the person points at something on the screen and says what an agent should change about it. Calls come from
/// any thread and return at once.
class CommentWindows {
 public:
  struct Under {
    std::optional<Desktop::Rectangle> frame;
    std::string about;
  };
  using Look = std::function<void(const Under&)>;
  struct Pick {
    std::string keys;  ///< how one points without a mouse, for those who see nothing
    /// Has somebody look up what lies at a point, which is outlined and read out; any thread may answer.
    std::function<void(Desktop::Point, Look)> under;
    /// Called once, on the thread of the windows; missing when the person went away.
    std::function<void(std::optional<Desktop::Point>)> done;
  };
  struct Question {
    std::string title;
    std::string hint;
    std::string keep, cancel;         ///< the buttons
    std::string discard, drop, goOn;  ///< asks whether what was written may be lost, with its buttons
  };

  /// Tells what the comment is about.
  using About = std::function<void(const std::string&)>;

  virtual ~CommentWindows() = default;
  /// Waits for a click anywhere on the screens. A pick that still waits ends without a point.
  virtual void pick(Pick pick) = 0;
  /// `kept` gets the text, on the thread of the windows, unless the person went away. What they typed since their click
  /// is in it. Pictures show nothing of the window until it is told what the comment is about.
  virtual About ask(const Question& question, std::function<void(const std::string&)> kept) = 0;
};

}  // namespace plim_host
