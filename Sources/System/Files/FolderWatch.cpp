#include "System/Files/FolderWatch.h"

#include <sys/inotify.h>
#include <unistd.h>

#include "System/Poll.h"

namespace System {
namespace {

constexpr uint32_t changes = IN_CREATE | IN_CLOSE_WRITE | IN_MOVED_TO | IN_MOVED_FROM | IN_DELETE | IN_ATTRIB;
constexpr uint32_t departure = IN_IGNORED | IN_MOVE_SELF;  // of the folder itself

}  // namespace

bool FolderWatch::begin() {
  if (!events_) {
    events_ = Base::Descriptor(inotify_init1(IN_CLOEXEC | IN_NONBLOCK));
    if (events_ && inotify_add_watch(events_.get(), folder_.c_str(), changes | IN_MOVE_SELF | IN_ONLYDIR) < 0) {
      events_.close();
    }
  }
  // It may have come, or been replaced, since the last look. Nothing changes for one that is watched.
  if (events_ && !inner_.empty()) inotify_add_watch(events_.get(), inner_.c_str(), changes | IN_ONLYDIR);
  return bool(events_);
}

void FolderWatch::wait(const Limit& limit) {
  pollfd watched{events_.get(), POLLIN, 0};  // one that is closed counts as silent
  while (waitFor({&watched, 1}, limit) == Woken::ready && !forget()) {
  }
}

/// Reads away what came, and tells whether it counts. The folder's own departure ends the watch.
bool FolderWatch::forget() {
  alignas(inotify_event) char buffer[4096];
  bool gone = false, counts = false;
  for (ssize_t count; (count = retried([&] { return read(events_.get(), buffer, sizeof buffer); })) > 0;) {
    for (ssize_t at = 0; at < count;) {
      const auto* event = reinterpret_cast<const inotify_event*>(buffer + at);
      gone |= (event->mask & departure) != 0;
      counts |= event->len == 0 || !std::string_view(event->name).ends_with(".lock");
      at += static_cast<ssize_t>(sizeof *event + event->len);
    }
  }
  if (gone) events_.close();
  return counts;
}

}  // namespace System
