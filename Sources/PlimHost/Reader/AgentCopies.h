#pragma once

#include <map>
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
/// the text in which it stands: to put it in there, they have to ask. What the person copied can be pasted anywhere.
/// Any thread.
class AgentCopies {
 public:
  AgentCopies(AXReader& reader, Desktop::Clipboard& clipboard) : reader_(reader), clipboard_(clipboard) {}

  /// To be called before each step of an agent. `fields`: what has the keyboard, and last what the step is aimed at.
  /// `meaning`: of the key that it presses, or the item that it chooses. Throws a PlimCore::AgentError when the step
  /// would paste or drop such a text.
  void check(const PlimCore::Action& action, const PlimCore::KeyMeaning& meaning,
             const std::vector<Desktop::Element>& fields);

 private:
  using Selection = Desktop::Clipboard::Selection;
  struct Copy {
    double at = 0;             ///< as the clipboard tells it
    bool isConcealed = false;  ///< out of a field that agents do not read, so that it may be a part of a value
  };
  void noteLast();
  bool takesByMenu(const PlimCore::Action& action, const PlimCore::KeyMeaning& meaning, const Desktop::Element& into);
  bool dragsSelected(const Desktop::Element& from, const Desktop::Element& into);
  bool isCarried(Selection which, const Desktop::Element& into);

  AXReader& reader_;
  Desktop::Clipboard& clipboard_;
  Base::Monitor monitor_;
  double began_ GUARDED_BY(monitor_) = 0;  ///< the step before, on the monotonic clock
  std::map<Selection, Copy> copies_ GUARDED_BY(monitor_);
};

}  // namespace plim_host
