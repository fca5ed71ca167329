#include "PlimHost/Person/SettingsGuard.h"

#include <fmt/format.h>
#include <sys/stat.h>

#include "Base/Files/OwnWrites.h"

namespace plim_host {
namespace {

/// Those that say what agents may do, who is let in, and who answers for the person.
constexpr std::string_view names[] = {
    "shell.json",       "approvals.json",      "browser.json",         "launch.json",         "vault.json",
    "secrets.json",     "remote-door.json",    "devices.json",         "stop.json",           "pairing-offer.json",
    "mcp-token",        "mcp-agent-keys.json", "mcp-grants.json",      "mcp-pairs.json",      "mcp-handoff-keys.json",
    "services.json",    "trails.json",         "keychain-groups.json", "approval-queue.json", "review-devices.json",
    "vault-input.json", "unlock.json"};

/// Empty for a file that is not there or cannot be read.
std::string textOf(const Base::Path& file) {
  try {
    return Base::readFile(file).value_or("");
  } catch (const Base::FileError&) {
    return "";
  }
}

/// Another one after each change: which file it is, its size, and when it changed.
std::string stateOf(const Base::Path& file) {
  struct stat its {};
  if (stat(file.c_str(), &its) != 0) return "";
  return fmt::format("{} {} {} {}", its.st_ino, its.st_size, its.st_ctim.tv_sec, its.st_ctim.tv_nsec);
}

void put(const Base::Path& file, const std::string& text) {
  text.empty() ? Base::removeFile(file) : Base::writeFile(file, text);
}

}  // namespace

SettingsGuard::SettingsGuard(Services services) : services_(std::move(services)) {
  for (std::string_view name : names) {
    const Base::Path file = services_.folder / name;
    known_.emplace(name, Known{textOf(file), stateOf(file)});
  }
}

void SettingsGuard::look() {
  Base::Monitor::Hold hold(monitor_);
  for (auto& [name, known] : known_) {
    const Base::Path file = services_.folder / name;
    std::string state = stateOf(file);
    if (state == known.state) continue;
    known.state = std::move(state);
    std::string now = textOf(file);
    const bool isOwn = Base::takeOwnWrite(file, now);
    if (now == known.text) continue;
    if (isOwn || !services_.isAgentAtWork()) {
      known.text = std::move(now);
      continue;
    }
    put(file, known.text);
    known.state = stateOf(file);
    services_.log(name + ": changed while an agent worked the screen; put back until the person agrees");
    ask(name, std::move(now));
  }
}

void SettingsGuard::ask(const std::string& name, std::string changed) {
  asking_.start([this, name, changed = std::move(changed)] {
    if (!services_.agrees(name)) return services_.log(name + ": stays as it was");
    Base::Monitor::Hold hold(monitor_);
    put(services_.folder / name, changed);
    known_[name] = {changed, stateOf(services_.folder / name)};
    services_.log(name + ": counts as it was changed, as the person agreed");
  });
}

}  // namespace plim_host
