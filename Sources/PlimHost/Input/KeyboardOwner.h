#pragma once

#include <sys/types.h>

#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "Base/Threads/Bound.h"
#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "Desktop/Input/Input.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Session/Interfaces.h"

namespace Desktop {
class Apps;
}  // namespace Desktop

namespace plim_host {

/// To whom keys and clicks would go now. There is one keyboard for all: the window in front has it, and a menu that is
/// open takes it from every window. Any thread.
class KeyboardOwner {
 public:
  /// For which application the input of the running step is.
  struct Aim {
    struct Course {
      int typed = 0;             ///< characters that have gone in
      uint32_t window = 0;       ///< of the application, into which they go
      double looked = 0;         ///< when that was last settled
      Desktop::Keyboard keys{};  ///< as it was then
    };
    std::string app;
    std::shared_ptr<Course> course = std::make_shared<Course>();
    /// Called before keys go into another window of the application than those before. May throw.
    std::function<void()> otherWindow = nullptr;
  };
  static const Base::Bound<Aim> aim;

  /// All live longer.
  KeyboardOwner(Desktop::Windows& windows, Desktop::Apps& apps, Desktop::Input& input,
                const PlimCore::Activity& activity)
      : windows_(windows), apps_(apps), input_(input), activity_(activity) {}

  /// To be asked before each piece of what is sent. Throws a PlimCore::AgentError when it would go elsewhere than it is
  /// meant to, and when agents are stopped. Menus that other agents left open, or that the person has forgotten, close.
  void check();
  /// The same for keys. They are to go out only as long as the keyboard is there; missing where no agent sends them.
  std::optional<Desktop::Keyboard> checkKeys();
  /// Whether the keyboard is still where the last of these checks of the running step found it.
  bool hasStayed();

  /// The open menus of the agent that makes the running call, from front to back. Tell this before a step that may open
  /// one.
  std::vector<Desktop::Window> ownMenus();
  /// With Escape. Whether none is open then.
  bool closeMenus();
  /// Waits for a moment whether the process opens a menu that is none of these, and closes it. Whether there was one;
  /// one that comes up later closes too.
  bool closesNewMenu(pid_t pid, const std::vector<Desktop::Window>& before);

  /// Before a text goes into the field with the keyboard: a syllable that the person has left unfinished there stays.
  void keepComposed();

  /// The person's first key closes what an agent left open. Note it in the book of who did what before.
  void personDid(PlimCore::HandUse what);
  /// The same before keys that this program sends for the person, so that none goes in there.
  void makeWay();

 private:
  struct Step {
    std::string agent;
    double at;
  };
  struct Open {
    std::set<uint32_t> windows;
    std::optional<std::string> agent;  ///< that opened it; missing for the person's
  };

  void keepToWindow(const Aim& meant, const Desktop::Keyboard& now);
  std::vector<Desktop::Window> look();
  void noteStep(const std::string& agent);
  bool staysWatching();
  bool isAgentsOpen() const;
  double lastPress() const;
  std::string nameOf(const Desktop::Window& menu) const;

  Desktop::Windows& windows_;
  Desktop::Apps& apps_;
  Desktop::Input& input_;
  const PlimCore::Activity& activity_;
  const double began_ = activity_.now();
  mutable Base::Monitor monitor_;
  std::optional<Step> step_ GUARDED_BY(monitor_);  ///< the last in which an agent may have opened something
  std::optional<Open> open_ GUARDED_BY(monitor_);
  bool mayCompose_ GUARDED_BY(monitor_) = false;  ///< they pressed a key since that was last taken care of
  bool isWatching_ GUARDED_BY(monitor_) = false;
  Base::Tasks looking_{"plim.menus"};  // ends first
};

}  // namespace plim_host
