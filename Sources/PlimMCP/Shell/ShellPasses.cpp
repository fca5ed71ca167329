#include "PlimMCP/Shell/ShellPasses.h"

#include "Base/Text/Coding.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimMCP/Keys/Tokens.h"

namespace PlimMCP {

std::string ShellPasses::issue(const Caller& caller) {
  std::string token = randomToken();
  std::lock_guard hold(lock_);
  std::erase_if(passes_, [&](const auto& entry) { return over(entry.second); });
  passes_.emplace(token, Pass{caller});
  return token;
}

void ShellPasses::running(const std::string& token, const std::string& job) {
  std::lock_guard hold(lock_);
  auto pass = passes_.find(token);
  if (pass == passes_.end()) return;
  pass->second.job = job;
  pass->second.until = clock_.now() + policy_.agentShellTimeout + policy_.agentShellKillGrace;
}

void ShellPasses::end(const std::string& token) {
  std::lock_guard hold(lock_);
  passes_.erase(token);
}

void ShellPasses::endJob(const std::string& job) {
  std::lock_guard hold(lock_);
  std::erase_if(passes_, [&](const auto& entry) { return entry.second.job == job; });
}

std::optional<Caller> ShellPasses::caller(std::string_view token) {
  std::lock_guard hold(lock_);
  for (auto pass = passes_.begin(); pass != passes_.end(); ++pass) {
    if (!Base::sameInConstantTime(pass->first, token)) continue;
    if (!over(pass->second)) return pass->second.caller;
    passes_.erase(pass);
    break;
  }
  return std::nullopt;
}

}  // namespace PlimMCP
