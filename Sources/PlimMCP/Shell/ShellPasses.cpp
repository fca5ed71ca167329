#include "PlimMCP/Shell/ShellPasses.h"

#include <algorithm>

#include "Base/Text/Coding.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Keys/Tokens.h"

namespace PlimMCP {

std::string ShellPasses::issue(const Caller& caller) {
  std::string token = randomToken();
  Base::Monitor::Hold hold(monitor_);
  std::erase_if(passes_, [&](const auto& entry) { return over(entry.second); });
  passes_.emplace(token, Pass{caller}).first->second.caller.inCommand = true;
  return token;
}

void ShellPasses::running(const std::string& token, const std::string& job) {
  Base::Monitor::Hold hold(monitor_);
  auto pass = passes_.find(token);
  if (pass == passes_.end()) return;
  pass->second.job = job;
  pass->second.until = clock_.now() + policy_.agentShellTimeout + policy_.agentShellKillGrace;
}

void ShellPasses::end(const std::string& token) {
  Base::Monitor::Hold hold(monitor_);
  passes_.erase(token);
}

void ShellPasses::endJob(const std::string& job) {
  Base::Monitor::Hold hold(monitor_);
  std::erase_if(passes_, [&](const auto& entry) { return entry.second.job == job; });
}

std::optional<Caller> ShellPasses::caller(std::string_view token) {
  std::optional<Caller> caller;
  {
    Base::Monitor::Hold hold(monitor_);
    auto pass =
        std::ranges::find_if(passes_, [&](const auto& each) { return Base::sameInConstantTime(each.first, token); });
    if (pass == passes_.end() || over(pass->second)) return std::nullopt;
    caller = pass->second.caller;
  }
  return caller->holds && !caller->holds() ? std::nullopt : caller;
}

}  // namespace PlimMCP
