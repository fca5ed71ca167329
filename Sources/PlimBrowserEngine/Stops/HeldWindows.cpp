#include "PlimBrowserEngine/Stops/HeldWindows.h"

namespace PlimBrowserEngine {

using Base::JSON;

void HeldWindows::hold(bool wanted) {
  {
    Base::Monitor::Hold hold(monitor_);
    if (holds_ == wanted) return;
    holds_ = wanted;
  }
  JSON::Object how = {{"autoAttach", wanted}, {"waitForDebuggerOnStart", wanted}, {"flatten", true}};
  if (wanted) how["filter"] = JSON::Array{JSON{{"type", "page"}}};
  try {
    tabs_.call("", "Target.setAutoAttach", std::move(how));
  } catch (const PlimCore::AgentError&) {
    restarted();  // the next step tries it again
  }
}

void HeldWindows::restarted() {
  Base::Monitor::Hold hold(monitor_);
  holds_ = false;
  windows_.clear();
}

void HeldWindows::event(const Connection::Event& event) {
  if (event.method == "Target.attachedToTarget" && event.session.empty() && event.params.isTrue("waitingForDebugger")) {
    const JSON* info = event.params["targetInfo"];
    const std::string session = event.params.textAt("sessionId").value_or("");
    const bool isOpened = info && info->textAt("openerId");  // the others are our own
    if (isOpened) {
      Base::Monitor::Hold hold(monitor_);
      windows_[info->textAt("targetId").value_or("")] = {.session = session, .request = {}, .address = {}};
    }
    work_.start([this, session, isOpened] { begin(session, isOpened); });
  } else if (event.method == "Fetch.requestPaused") {
    Base::Monitor::Hold hold(monitor_);
    for (auto& [target, window] : windows_) {
      if (window.session != event.session) continue;
      const JSON* request = event.params["request"];
      window.request = event.params.textAt("requestId").value_or("");
      window.address = request ? request->textAt("url").value_or("") : "";
      hold.changed();
    }
  }
}

/// It waits for its page's address, or not at all.
void HeldWindows::begin(const std::string& session, bool isHeld) {
  try {
    const JSON documents = {{"urlPattern", "*"}, {"resourceType", "Document"}};
    if (isHeld) tabs_.call(session, "Fetch.enable", {{"patterns", JSON::Array{documents}}});
    tabs_.call(session, "Runtime.runIfWaitingForDebugger", {});
    if (!isHeld) tabs_.call("", "Target.detachFromTarget", {{"sessionId", session}});
  } catch (const PlimCore::AgentError&) {
    // It is gone.
  }
}

std::string HeldWindows::address(const std::string& target) {
  constexpr double patience = 1;  // seconds
  const Base::Clock& clock = Base::monotonicClock();
  Base::Monitor::Hold hold(monitor_);
  const auto its = [&]() HOLDING(monitor_) {
    const auto found = windows_.find(target);
    return found == windows_.end() ? "" : found->second.address;
  };
  hold.wait(clock, clock.now() + patience, [&]() HOLDING(monitor_) { return !its().empty(); });
  return its();
}

std::string HeldWindows::release(const std::string& target) {
  Window its;
  {
    Base::Monitor::Hold hold(monitor_);
    auto found = windows_.extract(target);
    if (!found) return {};
    its = std::move(found.mapped());
  }
  try {
    if (its.request.empty()) {
      tabs_.call(its.session, "Runtime.runIfWaitingForDebugger", {});  // it may have come just now
    } else {
      tabs_.call(its.session, "Fetch.continueRequest", {{"requestId", its.request}});
    }
    tabs_.call("", "Target.detachFromTarget", {{"sessionId", its.session}});
  } catch (const PlimCore::AgentError&) {
    // It is gone.
  }
  return its.address;
}

void HeldWindows::close(const std::string& target) {
  {
    Base::Monitor::Hold hold(monitor_);
    windows_.erase(target);
  }
  tabs_.call("", "Target.closeTarget", {{"targetId", target}});
}

}  // namespace PlimBrowserEngine
