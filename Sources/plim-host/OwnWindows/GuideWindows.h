#pragma once

#include <functional>
#include <string>
#include <vector>

namespace plim_host {

/// What the set-up window shows, in the person's language.
struct SetupPage {
  struct Step {
    std::string title;
    std::string detail;
    bool done = false;
    bool current = false;
    bool waits = false;   ///< for the current one
    std::string button;   ///< empty for none
    std::string also;     ///< a second one
    bool enabled = true;  ///< the buttons
    bool operator==(const Step&) const = default;
  };

  std::string window;
  std::string title;
  std::string count;
  std::string said;
  bool ready = false;
  std::vector<Step> steps;
  std::string note;  ///< what came of the last step; empty at first
  bool operator==(const SetupPage&) const = default;
};

/// A large round target on the whole screen, for somebody who tries their phone as a trackpad.
struct TrialPage {
  std::string title;
  std::string said;
  std::string target;
};

/// Windows that lead a person through their first minutes. Calls come from any thread, return at once and are followed
/// in their order; functions that they get are called on the thread of the windows and do not wait.
class GuideWindows {
 public:
  virtual ~GuideWindows() = default;

  /// `also`: its second button.
  using Pressed = std::function<void(size_t step, bool also)>;
  /// Opens the set-up window, or shows the open one what it holds now.
  virtual void setup(const SetupPage& page, Pressed pressed, std::function<void()> closed) = 0;
  /// The same for the open one alone; nothing when the person closed it meanwhile.
  virtual void setupChanged(const SetupPage& page) = 0;
  /// Brings it to the front.
  virtual void setupToFront() = 0;
  /// Stays until it is pressed or the person goes away; one that is open comes to the front.
  virtual void trial(const TrialPage& page, std::function<void()> pressed) = 0;
};

}  // namespace plim_host
