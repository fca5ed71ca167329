#include "PlimCore/Session/Interfaces.h"

#include <algorithm>

#include "PlimCore/Secrets/SecretUse.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimCore/Shared/SignInPlace.h"
#include "PlimCore/Shell/ShellJob.h"

namespace PlimCore {

void InputSink::perform(const Action& action, const std::string&) { perform(action); }

ShellOutput InputSink::shell(const std::string&, const Environment&) { throw NoShell(); }

std::shared_ptr<ShellJob> InputSink::startShell(const std::string& command, const Environment& environment) {
  return std::make_shared<EndedJob>(shell(command, environment));
}

void InputSink::performQuietly(const Action&, const std::optional<std::string>&) {
  throw PersonActive("this computer cannot act through accessibility alone");
}

void InputSink::copy(const std::string& text, const std::string&) { perform({Action::SetClipboard{text}}); }

bool InputSink::pastesHidden(const Action&, const KeyMeaning&) { return false; }

bool InputSink::showsNothing(const Action&, const std::optional<std::string>&) { return false; }

void InputSink::conceal(const Action&, const std::optional<std::string>&) {}
std::shared_ptr<const void> InputSink::watchTexts(const Action&, const std::optional<std::string>&, const KeyMeaning&) {
  return nullptr;
}

std::optional<std::string> InputSink::startedBy(const Action&) { return std::nullopt; }
std::optional<int64_t> InputSink::terminalOf(const Action&, const std::optional<std::string>&) { return std::nullopt; }

AppWindows InputSink::windowsOf(const std::string&) { return {}; }

std::optional<uint32_t> InputSink::windowOf(const Action&) { return std::nullopt; }

void InputSink::personDid(HandUse, double) {}

void InputSink::agentComes(const std::string&) {}

double AppWindows::touched(uint32_t window) const {
  const auto found = all.find(window);
  return found == all.end() ? never : found->second;
}

double AppWindows::lastTouched() const {
  double last = never;
  for (const auto& [window, at] : all) last = std::max(last, at);
  return last;
}

std::optional<SignInPlace> InputSink::place(const Action&, const std::optional<std::string>&) { return std::nullopt; }

std::optional<double> WallRepair::since1970(double time, double hostNow, double wallNow) {
  if (time >= plausible) return time;
  if (time >= 0 && time <= hostNow) return time + (wallNow - hostNow);
  return std::nullopt;
}

}  // namespace PlimCore
