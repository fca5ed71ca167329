#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "Base/Threads/Monitor.h"

namespace plim_host {

struct Host;

/// The texts of notes that a window or a device has before it. A note that was changed there takes the place of no text
/// that was never seen there. Any thread may call.
class NotesRead {
 public:
  /// By which a text is found that was written beside a note: it counts as read for that one alone, as another note may
  /// have the name.
  static std::string beside(const std::string& note, const std::string& name);

  /// What was written beside the note until then belongs to a text from before, and stays.
  void add(const std::string& name, const std::string& text);
  bool has(const std::string& name, const std::string& text) const;
  /// Whether it has any text of that note since the host began.
  bool knows(const std::string& name) const;

 private:
  mutable Base::Monitor monitor_;
  std::map<std::string, std::string> digests_ GUARDED_BY(monitor_);  // of the last text, by the notes' names
};

/// Those of the device behind a link; they outlive the link.
std::shared_ptr<NotesRead> notesRead(Host& host, uint64_t link);

}  // namespace plim_host
