#include "PlimHost/Settings/SettingsGuard.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>

#include "Base/Files/NotFlushed.h"
#include "Base/Files/OwnWrites.h"
#include "Base/Files/Settled.h"
#include "Base/Text/Text.h"
#include "Base/Threads/Unbound.h"
#include "PlimHost/Settings/SettingFiles.h"
#include "PlimHost/Settings/SettingsChange.h"

namespace plim_host {
namespace {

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

/// For a disk without room for a second file. What was there is lost to it.
void writeOver(const Base::Path& file, std::string_view bytes) {
  const Base::Descriptor its(open(file.c_str(), O_WRONLY | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK));
  struct stat about;
  if (!its || fstat(its.get(), &about) < 0) throw Base::FileError("could not be put back", file, errno);
  // By another name it may be a file of the person's own.
  if (!S_ISREG(about.st_mode) || about.st_nlink != 1) throw Base::FileError("could not be put back", file, EMLINK);
  Base::writeAll(its, bytes, file);
  if (ftruncate(its.get(), static_cast<off_t>(bytes.size())) < 0 || fsync(its.get()) < 0) {
    throw Base::FileError("could not be put back", file, errno);
  }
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
  for (const auto& [name, about] : settingFiles()) {
    known_.emplace(name, Known{read(services_.folder / name, until).text, ""});
  }
}

constexpr double restAfterFailure = 1;  // seconds after a failure: each try changes the folder, which leads to a look

void SettingsGuard::look() {
  const Base::Clock& clock = Base::monotonicClock();
  const double until = clock.now() + patience;
  Base::Monitor::Hold hold(monitor_);
  if (failure_ && clock.now() < restsUntil_) throw Base::FileError(*failure_);
  failure_.reset();
  for (auto& [name, known] : known_) {
    try {
      look(name, known, until);
    } catch (const Base::FileError& error) {
      if (!failure_) failure_ = error;
    }
  }
  if (!failure_) return;
  restsUntil_ = clock.now() + restAfterFailure;
  lookLater();
  throw Base::FileError(*failure_);
}

/// Nothing else may lead to a look once the rest is over.
void SettingsGuard::lookLater() {
  if (std::exchange(isLookDue_, true)) return;
  const Base::Unbound own;
  asking_.start([this] {
    if (!Base::pause(Base::monotonicClock(), restAfterFailure)) return;
    {
      Base::Monitor::Hold hold(monitor_);
      isLookDue_ = false;
    }
    try {
      look();
    } catch (const Base::FileError&) {
      // Whoever reads the files hears of it, and the next look is due.
    }
  });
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
  if (known.text.unreadable) known.text = {};  // nobody here knows its bytes
  const Base::Path kept = putBack(file, now.text, known.text);
  services_.log(name + ": changed while an agent was at work; put back until the person agrees" +
                (kept.empty() ? "" : ". The changed one is " + kept.string()));
  if (now.text != known.text) ask(name, now, known.text, kept);
}

void SettingsGuard::flush(const Base::Path& folder) const {
  try {
    Base::flushFolder(folder);
  } catch (const Base::FileError& error) {
    services_.log(error.what());
  }
}

/// A free name beside the file for one that was changed. Of those that were kept before the newest few stay, and what
/// cannot be read.
Base::Path SettingsGuard::nextName(const Base::Path& file, const std::string& name) {
  constexpr size_t most = 2;
  const std::string start = name + ".changed-";
  const auto asked = asked_.find(name);
  int64_t last = 0;
  std::map<int64_t, Base::Path> older;
  std::error_code none;
  for (const auto& each : std::filesystem::directory_iterator(file.parent_path(), none)) {
    const std::string its = each.path().filename();
    const auto number = its.starts_with(start) ? Base::wholeNumber(its.substr(start.size())) : std::nullopt;
    if (!number) continue;
    last = std::max(last, *number);
    const bool isAsked = asked != asked_.end() && asked->second == each.path();
    if (!isAsked && read(each.path(), 0).text.bytes) older.emplace(*number, each.path());
  }
  for (; older.size() > most; older.erase(older.begin())) Base::removeFile(older.begin()->second);
  return file.parent_path() / (start + std::to_string(last + 1));
}

/// Gives the changed file another name beside its own, where whoever still writes it goes on, and puts `before` in its
/// place: in one step where the disk can, so that nothing is lost that comes in between. Gives the name; empty where
/// there was no file, or no room for another: then the card alone has what a short one held.
Base::Path SettingsGuard::putBack(const Base::Path& file, const Text& changed, const Text& before) {
  if (!changed.bytes && !changed.unreadable) {
    put(file, before);
    return {};
  }
  const bool isSameLink = changed.link == before.link;
  const Base::Path its = isSameLink ? behindLinks(file) : file, kept = nextName(its, file.filename());
  if (before.bytes && (isSameLink || before.link.empty())) {
    try {
      Base::writeFile(kept, *before.bytes);
    } catch (const Base::FileError&) {
      constexpr size_t longest = 4096;  // bytes; the room that a file has in any case
      if (!changed.bytes || std::max(changed.bytes->size(), before.bytes->size()) > longest) throw;
      writeOver(its, *before.bytes);
      return {};
    }
    if (renameat2(AT_FDCWD, kept.c_str(), AT_FDCWD, its.c_str(), RENAME_EXCHANGE) == 0) {
      flush(its.parent_path());
      return kept;
    }
  }
  if (before.bytes && changed.bytes) {
    Base::writeFile(kept, *changed.bytes);
  } else if (rename(its.c_str(), kept.c_str()) < 0) {
    throw Base::FileError("could not be set aside", its, errno);
  }
  put(file, before);
  return kept;
}

/// One question at a time for a file: nobody agrees to something that changed while they read it. Whoever agrees is
/// asked about the newest change since; whoever does not is left alone.
void SettingsGuard::ask(const std::string& name, const Found& changed, const Text& before, const Base::Path& kept) {
  if (!asked_.emplace(name, kept).second) {
    later_.insert_or_assign(name, Later{changed, kept});
    return services_.log(name + ": the person is asked already about another change");
  }
  const Base::Unbound own;  // the person may take longer than the call that looked
  asking_.start([this, name, changed = changed, before, kept]() mutable {
    std::optional<Yes> agreed;
    try {
      agreed = agrees(name, changed, before, kept);
    } catch (const std::exception& error) {
      services_.log(name + ": " + error.what());
    }
    Base::Monitor::Hold hold(monitor_);
    if (agreed) seeLast(name);
    asked_.erase(name);
    const auto later = later_.extract(name);
    Known& known = known_[name];
    if (!agreed) return services_.log(name + ": stays as it was");
    if (known.text != before) return services_.log(name + ": stays as the person has set it since");
    known = {{changed.text.bytes, before.link, {}}, ""};
    (*agreed)([&, text = known.text] { put(services_.folder / name, text); });
    if (!kept.empty()) Base::removeFile(kept);
    services_.log(name + ": counts as it was changed, as the person agreed");
    if (later) ask(name, later.mapped().changed, known.text, later.mapped().kept);
  });
}

/// What was changed since the last look is not written over.
void SettingsGuard::seeLast(const std::string& name) {
  try {
    look(name, known_[name], Base::monotonicClock().now() + patience);
  } catch (const Base::FileError& error) {
    services_.log(error.what());
  }
}

/// Asks the person, once nobody writes the changed file any more.
std::optional<SettingsGuard::Yes> SettingsGuard::agrees(const std::string& name, Found& changed, const Text& before,
                                                        const Base::Path& kept) const {
  constexpr double longest = 60;
  if (changed.text.bytes && !kept.empty()) {
    Base::Settled done = Base::readSettled(kept, Base::monotonicClock().now() + longest);
    if (done.isWritten) return std::nullopt;
    changed.text.bytes = std::move(done.bytes);
  }
  if (changed.text.bytes == before.bytes && !changed.text.unreadable) return std::nullopt;  // it came to nothing
  Change change{name, SettingsChange::loosened(name, before.bytes, changed.text.bytes), std::nullopt,
                kept.filename().string()};
  if (!changed.text.unreadable) {
    change.difference = SettingsChange::difference(name, before.bytes, changed.text.bytes);
  }
  auto agreed = services_.agrees(change);
  return change.difference ? agreed : std::nullopt;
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
