#include "PlimHost/Person/SettingsGuard.h"

#include <fmt/format.h>
#include <sys/stat.h>

#include <algorithm>

#include "Base/Files/OwnWrites.h"
#include "Base/Text/Text.h"

namespace plim_host {
namespace {

/// Those that say what agents may do, who is let in, who answers for the person, and how the host is started.
constexpr std::string_view names[] = {"shell.json",
                                      "approvals.json",
                                      "browser.json",
                                      "launch.json",
                                      "vault.json",
                                      "secrets.json",
                                      "remote-door.json",
                                      "devices.json",
                                      "stop.json",
                                      "pairing-offer.json",
                                      "mcp-token",
                                      "mcp-agent-keys.json",
                                      "mcp-grants.json",
                                      "mcp-pairs.json",
                                      "mcp-handoff-keys.json",
                                      "services.json",
                                      "trails.json",
                                      "keychain-groups.json",
                                      "approval-queue.json",
                                      "review-devices.json",
                                      "vault-input.json",
                                      "unlock.json",
                                      "loosened.json",
                                      "mcp-peers.json",
                                      "tracer.json",
                                      "update.json",
                                      "service.json",
                                      "app.plim.mac.plist",
                                      "forgotten-devices.json"};
// These let nobody do more: host-run.json, ids.json, open-asks.json, pushes.json, relay.json, screen.json.

/// What they hold is for nobody to read on a card.
constexpr std::string_view secret[] = {"mcp-token", "pairing-offer.json", "approval-queue.json", "tracer.json",
                                       "app.plim.mac.plist"};

/// Another one after each change: where the name leads, which file it is, its size, and when it changed. Empty for one
/// that changed just now: the next change may leave the same moment behind.
std::string stateOf(const Base::Path& file, double age) {
  constexpr double moment = 0.1;
  struct stat named {
  }, its{};
  if (lstat(file.c_str(), &named) != 0) return "none";
  if (stat(file.c_str(), &its) != 0) return "leads nowhere";
  if (age < moment) return "";
  return fmt::format("{} {} {} {} {}", named.st_ino, its.st_ino, its.st_size, its.st_ctim.tv_sec, its.st_ctim.tv_nsec);
}

/// Seconds since the file changed; 0 when it is not there.
double ageOf(const Base::Path& file) {
  struct stat its {};
  if (stat(file.c_str(), &its) != 0) return 0;
  timespec now{};
  clock_gettime(CLOCK_REALTIME, &now);
  return std::max(0.0, double(now.tv_sec - its.st_ctim.tv_sec) + double(now.tv_nsec - its.st_ctim.tv_nsec) / 1e9);
}

/// Lines that were not there before.
std::string newLines(std::string_view before, std::string_view now) {
  constexpr size_t longest = 300;
  const std::vector<std::string_view> old = Base::lines(before);
  std::vector<std::string_view> fresh;
  for (std::string_view each : Base::lines(now)) {
    if (std::ranges::find(old, each) == old.end()) fresh.push_back(Base::trimmed(each));
  }
  return Base::shortened(Base::joined(fresh, " "), longest);
}

}  // namespace

/// What cannot be read counts as what is not there.
SettingsGuard::Text SettingsGuard::read(const Base::Path& file) {
  Text text;
  std::error_code none;
  text.link = std::filesystem::read_symlink(file, none);
  try {
    text.bytes = Base::readFile(file).value_or("");
  } catch (const Base::FileError&) {
  }
  return text;
}

void SettingsGuard::put(const Base::Path& file, const Text& text) {
  std::error_code none;
  if (std::filesystem::is_directory(std::filesystem::symlink_status(file, none))) Base::setAside(file);
  if (std::filesystem::read_symlink(file, none) != text.link) {
    Base::removeFile(file);
    if (!text.link.empty()) std::filesystem::create_symlink(text.link, file, none);
  }
  text.bytes.empty() ? Base::removeFile(file) : Base::writeFile(file, text.bytes);
  Base::takeOwnWrite(file, text.bytes);  // the same from somebody else is another's
}

SettingsGuard::SettingsGuard(Services services) : services_(std::move(services)) {
  for (std::string_view name : names) known_.emplace(name, Known{read(services_.folder / name), ""});
}

void SettingsGuard::look() {
  Base::Monitor::Hold hold(monitor_);
  for (auto& [name, known] : known_) look(name, known);
}

void SettingsGuard::look(const std::string& name, Known& known) {
  const Base::Path file = services_.folder / name;
  const double age = ageOf(file);
  std::string state = stateOf(file, age);
  if (!state.empty() && state == known.state) return;
  Text now = read(file);
  const bool isOwn = Base::takeOwnWrite(file, now.bytes) && now.link == known.text.link;
  if (now == known.text || isOwn || !services_.isAgentAtWork(age)) {
    known = {std::move(now), std::move(state)};
    return;
  }
  known.state.clear();
  put(file, known.text);
  services_.log(name + ": changed while an agent was at work; put back until the person agrees");
  ask(name, std::move(now), known.text);
}

/// One question at a time for a file: nobody agrees to something that changed while they read it.
void SettingsGuard::ask(const std::string& name, Text changed, const Text& before) {
  if (!asked_.insert(name).second) return services_.log(name + ": the person is asked already about another change");
  const bool isSecret = std::ranges::find(secret, name) != std::end(secret);
  Change change{name, isSecret ? "" : newLines(before.bytes, changed.bytes)};
  asking_.start([this, name, change = std::move(change), changed = std::move(changed), before] {
    bool agrees = false;
    try {
      agrees = services_.agrees(change);
    } catch (const std::exception& error) {
      services_.log(name + ": " + error.what());
    }
    Base::Monitor::Hold hold(monitor_);
    asked_.erase(name);
    Known& known = known_[name];
    if (!agrees) return services_.log(name + ": stays as it was");
    if (known.text != before) return services_.log(name + ": stays as the person has set it since");
    known = {{changed.bytes, before.link}, ""};
    put(services_.folder / name, known.text);
    services_.log(name + ": counts as it was changed, as the person agreed");
  });
}

}  // namespace plim_host
