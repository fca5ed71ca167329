#include "PlimHost/Person/SettingsGuard.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>

#include "Base/Files/NotFlushed.h"
#include "Base/Files/OwnWrites.h"
#include "Base/Files/Settled.h"
#include "Base/Text/Text.h"
#include "PlimHost/Person/SettingsChange.h"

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

constexpr double patience = 0.2;  // seconds for whoever is writing a file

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

/// The file to which links lead; the name itself where they lead nowhere.
Base::Path behindLinks(const Base::Path& file) {
  std::error_code none;
  const Base::Path real = std::filesystem::canonical(file, none);
  return none ? file : real;
}

/// The bytes as the host announces its writes.
std::string announced(const std::optional<std::string>& bytes) { return bytes.value_or(""); }

}  // namespace

SettingsGuard::Found SettingsGuard::read(const Base::Path& file, double until) {
  Found found;
  std::error_code none;
  found.text.link = std::filesystem::read_symlink(file, none);
  try {
    Base::Settled settled = Base::readSettled(file, until);
    found.text.bytes = std::move(settled.bytes);
    found.isWritten = settled.isWritten;
  } catch (const Base::FileError&) {
    found.text.unreadable = Base::markOf(file);
  }
  return found;
}

/// The same for a file that somebody may be changing: some editors move it away first, or give it to its owner last.
SettingsGuard::Found SettingsGuard::settled(const Base::Path& file, double until) {
  constexpr double step = 0.005;
  const Base::Clock& clock = Base::monotonicClock();
  while (true) {
    Found found = read(file, until);
    if (found.text.bytes || clock.now() >= until || !Base::pause(clock, step)) return found;
  }
}

/// Puts the text in the place of whatever is there.
void SettingsGuard::put(const Base::Path& file, const Text& text) const {
  std::error_code none;
  if (std::filesystem::read_symlink(file, none) != text.link) {
    Base::removeFile(file);
    if (!text.link.empty()) std::filesystem::create_symlink(text.link, file, none);
  }
  try {
    if (text.bytes) {
      Base::writeFile(file, *text.bytes);
    } else if (std::filesystem::exists(file, none)) {
      Base::removeFile(text.link.empty() ? file : behindLinks(file));
    }
  } catch (const Base::NotFlushed& error) {
    services_.log(error.what());
  }
  Base::takeOwnWrite(file, announced(text.bytes));  // the same from somebody else is another's
}

SettingsGuard::SettingsGuard(Services services) : services_(std::move(services)) {
  const double until = Base::monotonicClock().now() + patience;
  for (std::string_view name : names) known_.emplace(name, Known{read(services_.folder / name, until).text, ""});
}

void SettingsGuard::look() {
  const double until = Base::monotonicClock().now() + patience;
  Base::Monitor::Hold hold(monitor_);
  for (auto& [name, known] : known_) look(name, known, until);
}

void SettingsGuard::look(const std::string& name, Known& known, double until) {
  const Base::Path file = services_.folder / name;
  std::string state = stateOf(file, ageOf(file));
  if (!state.empty() && state == known.state) return;
  Found now = read(file, 0);
  const auto isOwn = [&] {
    return Base::takeOwnWrite(file, announced(now.text.bytes)) && now.text.link == known.text.link;
  };
  // One that could not be read when it was found counts once it can.
  const auto isMended = [&] { return known.text.unreadable && Base::markOf(file) == known.text.unreadable; };
  const auto counts = [&] { return now.text == known.text || (!now.text.unreadable && isOwn()) || isMended(); };
  bool isGood = counts();
  if (!isGood && (now.isWritten || !now.text.bytes)) {
    now = settled(file, until);
    isGood = counts();
  }
  if (!isGood && !services_.isAgentAtWork(ageOf(file))) {
    if (now.isWritten) return known.state.clear();  // the next look tells
    isGood = true;
  }
  if (isGood) {
    known = {std::move(now.text), std::move(state)};
    return;
  }
  known.state.clear();
  const Base::Path kept = keep(file, now, known.text);
  if (known.text.unreadable) known.text = {};  // nobody here knows its bytes
  put(file, known.text);
  services_.log(name + ": changed while an agent was at work; put back until the person agrees" +
                (kept.empty() ? "" : ". The changed one is " + kept.string()));
  if (now.text != known.text) ask(name, now, known.text, kept);
}

/// Gives the changed file another name beside its own, where whoever still writes it goes on. Empty when there is none.
Base::Path SettingsGuard::keep(const Base::Path& file, const Found& changed, const Text& before) {
  constexpr size_t most = 3;
  if (!changed.text.bytes && !changed.text.unreadable) return {};
  const std::string start = file.filename().string() + ".changed-";
  int64_t last = 0;
  std::map<int64_t, Base::Path> readable;
  std::error_code none;
  for (const auto& each : std::filesystem::directory_iterator(file.parent_path(), none)) {
    const std::string name = each.path().filename();
    const auto number = name.starts_with(start) ? Base::wholeNumber(name.substr(start.size())) : std::nullopt;
    if (!number) continue;
    last = std::max(last, *number);
    const Text its = read(each.path(), 0).text;
    if (its.bytes && its.bytes == changed.text.bytes && !changed.isWritten) return each.path();
    if (its.bytes) readable.emplace(*number, each.path());
  }
  Base::Path kept = file.parent_path() / (start + std::to_string(last + 1));
  const bool isLinked = changed.text.link != before.link;
  if (changed.text.unreadable) {
    const Base::Path its = isLinked ? file : behindLinks(file);
    kept = its.parent_path() / kept.filename();  // no other disk
    if (rename(its.c_str(), kept.c_str()) < 0) throw Base::FileError("could not be set aside", its, errno);
    return kept;
  }
  if (isLinked || linkat(AT_FDCWD, file.c_str(), AT_FDCWD, kept.c_str(), AT_SYMLINK_FOLLOW) < 0) {
    try {
      Base::writeFile(kept, *changed.text.bytes);
    } catch (const Base::FileError& error) {
      services_.log(std::string("not kept: ") + error.what());
      return {};
    }
  }
  const auto asked = asked_.find(file.filename());
  if (asked != asked_.end()) std::erase_if(readable, [&](const auto& each) { return each.second == asked->second; });
  for (; readable.size() >= most; readable.erase(readable.begin())) Base::removeFile(readable.begin()->second);
  return kept;
}

/// One question at a time for a file: nobody agrees to something that changed while they read it.
void SettingsGuard::ask(const std::string& name, const Found& changed, const Text& before, const Base::Path& kept) {
  if (!asked_.emplace(name, kept).second) {
    return services_.log(name + ": the person is asked already about another change");
  }
  asking_.start([this, name, changed = changed, before, kept]() mutable {
    bool isAgreed = false;
    try {
      isAgreed = agrees(name, changed, before, kept);
    } catch (const std::exception& error) {
      services_.log(name + ": " + error.what());
    }
    Base::Monitor::Hold hold(monitor_);
    asked_.erase(name);
    Known& known = known_[name];
    if (!isAgreed) return services_.log(name + ": stays as it was");
    if (known.text != before) return services_.log(name + ": stays as the person has set it since");
    known = {{changed.text.bytes, before.link, {}}, ""};
    put(services_.folder / name, known.text);
    if (!kept.empty()) Base::removeFile(kept);
    services_.log(name + ": counts as it was changed, as the person agreed");
  });
}

/// Asks the person, once nobody writes the changed file any more.
bool SettingsGuard::agrees(const std::string& name, Found& changed, const Text& before, const Base::Path& kept) const {
  constexpr double longest = 60;
  if (changed.text.bytes && !kept.empty()) {
    Base::Settled done = Base::readSettled(kept, Base::monotonicClock().now() + longest);
    if (done.isWritten) return false;
    changed.text.bytes = std::move(done.bytes);
  }
  if (changed.text.bytes == before.bytes && !changed.text.unreadable) return false;  // it came to nothing
  Change change{name, SettingsChange::loosened(name, before.bytes, changed.text.bytes), std::nullopt,
                kept.filename().string()};
  if (!changed.text.unreadable) {
    change.difference = SettingsChange::difference(name, before.bytes, changed.text.bytes);
  }
  return services_.agrees(change) && change.difference;
}

bool SettingsGuard::loosens(const std::string& name, const std::string& bytes) {
  try {
    look();
  } catch (const Base::FileError&) {
    return true;
  }
  Base::Monitor::Hold hold(monitor_);
  const auto known = known_.find(name);
  const SettingsChange::Bytes now = bytes.empty() ? std::nullopt : std::optional(bytes);
  return known != known_.end() && !SettingsChange::loosened(name, known->second.text.bytes, now).empty();
}

}  // namespace plim_host
