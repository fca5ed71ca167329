#pragma once

#include <sys/types.h>

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "Desktop/Accessibility/Element.h"
#include "Desktop/Clipboard/Clipboard.h"

namespace PlimCore {
struct Action;
struct KeyMeaning;
}  // namespace PlimCore

namespace plim_host {

class AXReader;

/// Keeps agents from bringing a value that is hidden from them into another program, or a page, by copying or dragging
/// the text in which it stands: to put it in there, they have to ask. What they copied stays in its program, as the
/// clipboard gives it to no other unless the person was the last to do something there. What the person copied can be
/// pasted anywhere. Any thread.
class AgentCopies {
 public:
  /// All of it outlives the clipboard's last copy. `isPersonsTurn`: whether the person was the last to do something in
  /// that process.
  AgentCopies(AXReader& reader, Desktop::Clipboard& clipboard, std::function<bool(pid_t)> isPersonsTurn)
      : reader_(reader), clipboard_(clipboard), isPersonsTurn_(std::move(isPersonsTurn)) {}

  /// To be called before each step of an agent. `fields`: what has the keyboard, and last what the step is aimed at.
  /// `meaning`: of the key that it presses, or the item that it chooses. Throws a PlimCore::AgentError when the step
  /// would paste or drop such a text.
  void check(const PlimCore::Action& action, const PlimCore::KeyMeaning& meaning,
             const std::vector<Desktop::Element>& fields);
  /// After the step. Throws when its program wanted such a text, in whatever way, and did not get it.
  void checkPasted();

 private:
  using Selection = Desktop::Clipboard::Selection;
  struct Copy {
    double at = 0;             ///< as the clipboard tells it
    bool isConcealed = false;  ///< out of a field that agents do not read, so that it may be a part of a value
    bool isHidden = false;     ///< so it stays in its program
  };
  void noteLast();
  bool keep(const Desktop::Clipboard::Copy& copy, bool isConcealed);
  bool takesByMenu(const PlimCore::Action& action, const PlimCore::KeyMeaning& meaning, const Desktop::Element& into);
  bool dragsSelected(const Desktop::Element& from, const Desktop::Element& into);
  bool isCarried(Selection which, const Desktop::Element& into);

  AXReader& reader_;
  Desktop::Clipboard& clipboard_;
  const std::function<bool(pid_t)> isPersonsTurn_;
  struct Refused {
    std::atomic<pid_t> pid = 0;  ///< the last to which the clipboard gave nothing
    std::atomic<double> at = 0;
  };
  const std::shared_ptr<Refused> refused_ = std::make_shared<Refused>();  ///< the copy may be there for longer
  Base::Monitor monitor_;
  double kept_ GUARDED_BY(monitor_) = 0;   ///< when the copy was made that the clipboard keeps from other programs
  pid_t target_ GUARDED_BY(monitor_) = 0;  ///< of the step, while there is one
  double began_ GUARDED_BY(monitor_) = 0;  ///< the step before, on the monotonic clock
  std::map<Selection, Copy> copies_ GUARDED_BY(monitor_);
};

}  // namespace plim_host
