#include "PlimHost/Stream/ClipboardWatch.h"

#include <optional>

#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"
#include "Desktop/Clipboard/Clipboard.h"
#include "PlimCore/Settings/Policy.h"

namespace plim_host {

ClipboardWatch::ClipboardWatch(Desktop::Clipboard& clipboard, const PlimCore::Policy& policy,
                               std::function<void(const std::string&)> copied)
    : task_("plim.clipboard",
            [&clipboard, &policy, copied = std::move(copied), last = clipboard.changeCount()]() mutable {
              while (Base::pause(Base::monotonicClock(), policy.clipboardInterval)) {
                const int64_t now = clipboard.changeCount();
                if (now == last) continue;
                last = now;
                std::optional<std::string> text = clipboard.text();
                if (text && std::ssize(*text) <= policy.clipboardMaxBytes) copied(*text);
              }
            }) {}

}  // namespace plim_host
