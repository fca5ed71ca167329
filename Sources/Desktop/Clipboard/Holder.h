#pragma once

#include <atomic>
#include <list>
#include <map>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "Desktop/Clipboard/Clipboard.h"
#include "Desktop/Clipboard/Reading.h"
#include "Desktop/X11/Connection.h"

namespace Desktop {

/// Holds texts for other programs and counts what is copied, on a thread and a connection of its own.
class ClipboardHolder {
 public:
  ClipboardHolder(std::shared_ptr<X11::Connection> connection, Apps* apps);
  ~ClipboardHolder();

  /// False once the server is gone.
  bool alive() const { return x_->alive(); }
  /// How often something was copied since this began.
  int64_t copies() const { return copies_; }
  /// Returns when it is there for others.
  void hold(std::string text, Clipboard::With with);
  /// The same for what another program copied.
  void hold(std::vector<CopyForm> forms, const Clipboard::Copy& of, Clipboard::With with);
  std::optional<std::string> note();
  std::optional<int64_t> takes(int32_t pid);
  std::optional<Clipboard::Copy> lastCopy(Clipboard::Selection of);

 private:
  struct Held {
    std::vector<CopyForm> forms;
    Clipboard::With with;
    std::optional<Clipboard::Copy> of = {};  ///< another program's
    ~Held();
  };
  /// A long text on its way to another program, piece by piece.
  struct Transfer {
    std::shared_ptr<const Held> held;
    const CopyForm& form;
    xcb_window_t window;
    xcb_atom_t place;
    size_t sent = 0;
  };
  void hold(std::shared_ptr<const Held> held);

  void run();
  void takeOver();
  void handle(const xcb_generic_event_t& event);
  void noteTaken(xcb_atom_t selection, xcb_window_t owner);
  bool isForPasswords(int32_t pid) const;
  xcb_window_t ownerNow(xcb_atom_t selection) const;
  void catchUp();
  void answer(const xcb_selection_request_event_t& request);
  bool put(const xcb_selection_request_event_t& request, xcb_atom_t kind, xcb_atom_t place);
  bool putEach(const xcb_selection_request_event_t& request, xcb_atom_t place);
  void putForm(xcb_window_t window, const CopyForm& form, xcb_atom_t place);
  void sendNext(const xcb_property_notify_event_t& taken);

  const std::shared_ptr<X11::Connection> x_;
  Apps* const apps_;
  const xcb_window_t window_;
  const xcb_atom_t clipboard_;
  std::atomic<int64_t> copies_ = 0;

  Base::Monitor monitor_;
  std::shared_ptr<const Held> next_ GUARDED_BY(monitor_);  // to be held
  std::shared_ptr<const Held> last_ GUARDED_BY(monitor_);  // that was held
  struct Taken {
    xcb_window_t by = XCB_NONE;
    Clipboard::Copy copy;
  };
  std::map<xcb_atom_t, Taken> taken_ GUARDED_BY(monitor_);                    // by selection
  std::map<int32_t, int64_t> takes_ GUARDED_BY(monitor_);                     // by processes
  uint32_t asked_ GUARDED_BY(monitor_) = 0, heard_ GUARDED_BY(monitor_) = 0;  // of `catchUp`

  std::shared_ptr<const Held> held_;  // of the thread alone, as all below
  xcb_timestamp_t since_ = 0;
  std::list<Transfer> transfers_;

  Base::Task task_;
};

}  // namespace Desktop
