#include "PlimMCP/Calls/CallKeeper.h"

#include <fmt/format.h>
#include <malloc.h>

#include <utility>

namespace PlimMCP {

CallKeeper::CallKeeper(CallFile file, Kept kept, Log log) : file_(std::move(file)), log_(std::move(log)) {
  writes_.post([this, kept] {
    tryTo("not trimmed", [&] {
      const int64_t gone = file_.trim(kept.now, kept.days, kept.most);
      if (gone > 0) tell(fmt::format("{} calls older than {:.0f} days let go", gone, kept.days));
    });
    malloc_trim(0);  // the file of a month is larger than all that the host needs later
  });
}

void CallKeeper::add(PlimCore::AgentCall call) {
  Base::Monitor::Hold hold(monitor_);
  waiting_.push_back(std::move(call));
  if (!std::exchange(isDue_, true)) writes_.post([this] { write(); });
}

void CallKeeper::write() {
  std::vector<PlimCore::AgentCall> calls;
  {
    Base::Monitor::Hold hold(monitor_);
    isDue_ = false;
    calls.swap(waiting_);
  }
  try {
    file_.add(calls);
  } catch (const std::exception& error) {
    constexpr size_t most = 1000;
    tell(fmt::format("not kept until the next call: {}", error.what()));
    Base::Monitor::Hold hold(monitor_);
    if (calls.size() < most) waiting_.insert(waiting_.begin(), calls.begin(), calls.end());
  }
}

void CallKeeper::tell(const std::string& text) const { log_(file_.path().filename().string() + ": " + text); }

void CallKeeper::tryTo(std::string_view what, const std::function<void()>& work) const {
  try {
    work();
  } catch (const std::exception& error) {
    tell(fmt::format("{}: {}", what, error.what()));
  }
}

}  // namespace PlimMCP
