#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <string>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "Desktop/Picture.h"
#include "Desktop/TextReader/TextReader.h"
#include "PlimMCP/Runner/Shot.h"

namespace plim_host {

/// What was read in the pictures of windows. Reading takes a second of work, and who waits for a text looks again and
/// again: a window is read anew only when more than a caret has changed in it. Any thread.
class TextBook {
 public:
  struct Page {
    PlimMCP::ShotGeometry geometry;
    std::vector<Desktop::TextLine> lines;
  };

  /// `look` takes a picture of the window as it is now, `read` finds out what it says. Of several callers one reads at
  /// a time, and the others take that when the window still looks the same to them. Both may throw.
  Page page(uint32_t window, const std::function<Desktop::Picture()>& look, const std::function<Page()>& read);

 private:
  struct Entry {
    uint32_t window = 0;
    Desktop::Picture picture;
    Page page;
  };

  Base::Monitor monitor_;
  bool isReading_ GUARDED_BY(monitor_) = false;
  std::deque<Entry> entries_;  // of whoever reads; the newest first
};

/// Whether two pictures of a window differ by no more than a caret that blinks.
bool looksTheSame(const Desktop::Picture& a, const Desktop::Picture& b);

}  // namespace plim_host
