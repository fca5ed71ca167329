#include "Base/Files/Files.h"

#include <fcntl.h>
#include <pwd.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <system_error>
#include <thread>
#include <vector>

#include "Base/Files/NotFlushed.h"
#include "Base/Files/OwnWrites.h"
#include "Base/Files/Settled.h"
#include "Base/Memory/ReadBuffer.h"
#include "Base/Retried.h"
#include "Base/Text/Hash.h"
#include "Base/Threads/Monitor.h"

namespace Base {
namespace {

constexpr off_t longest = off_t{1} << 30;  // of a file that is read into memory

/// False when another holds the lock.
bool lockNow(const Descriptor& file, const Path& path) {
  if (retried([&] { return flock(file.get(), LOCK_EX | LOCK_NB); }) == 0) return true;
  if (errno == EWOULDBLOCK) return false;
  throw FileError("could not be locked", path, errno);
}

/// Waits in turn, as the system has those who wait for a lock. It knows no limit, so that a thread does the waiting:
/// one that comes too late lets go of the lock at once.
void lock(const Descriptor& file, const Path& path) {
  if (lockNow(file, path)) return;
  constexpr double patience = 5;  // long for whoever changes a file, and not too long for a person who waits for it
  const auto locked = std::make_shared<Answer<int>>();
  try {
    std::thread([locked, its = Descriptor(fcntl(file.get(), F_DUPFD_CLOEXEC, 0))]() mutable {
      const int number = retried([&] { return flock(its.get(), LOCK_EX); }) == 0 ? 0 : errno;
      its.close();  // whoever waits has the lock by a descriptor of their own
      locked->settle(number);
    }).detach();
  } catch (const std::system_error& error) {
    throw FileError("could not be locked", path, error.code().value());
  }
  const std::optional<int> problem =
      locked->wait(monotonicClock(), monotonicClock().now() + patience, std::stop_token());
  if (!problem) throw FileError("is held by another program", path, EBUSY);
  if (*problem != 0) throw FileError("could not be locked", path, *problem);
}

/// Opens the temporary file and locks it. Another writer may have renamed it in between: then the name means another
/// file by now.
Descriptor openLocked(const Path& path, mode_t mode) {
  while (true) {
    constexpr int flags = O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK;
    Descriptor file(retried([&] { return open(path.c_str(), flags, mode); }));
    if (!file) {
      const int number = errno;
      // One that another user left, and a link, are not ours.
      if ((number == EACCES || number == ELOOP) && unlink(path.c_str()) == 0) continue;
      throw FileError("could not be written", path, number);
    }
    lock(file, path);
    struct stat ours, named;
    if (fstat(file.get(), &ours) == 0 && lstat(path.c_str(), &named) == 0 && ours.st_ino == named.st_ino &&
        ours.st_dev == named.st_dev) {
      return file;
    }
  }
}

Path folderOf(const Path& path) { return path.has_parent_path() ? path.parent_path() : Path("."); }

Descriptor openLockFile(const Path& path) {
  makeFolders(folderOf(path));
  Descriptor file(retried([&] { return open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600); }));
  if (!file) throw FileError("could not be opened", path, errno);
  return file;
}

}  // namespace

FileError::FileError(std::string_view what, const Path& path, int number)
    : std::runtime_error("The file " + path.string() + " " + std::string(what) + ": " + std::strerror(number) + "."),
      number(number) {}

Path homeFolder() {
  if (const char* home = std::getenv("HOME"); home && *home == '/') return home;
  const passwd* user = getpwuid(getuid());
  return user ? user->pw_dir : "/";
}

Path temporaryFolder() {
  std::error_code none;
  const Path folder = std::filesystem::temp_directory_path(none);
  return none ? Path("/tmp") : folder;
}

Descriptor& Descriptor::operator=(Descriptor&& other) noexcept {
  close();
  number_ = std::exchange(other.number_, -1);
  return *this;
}

void Descriptor::close() {
  if (number_ >= 0) ::close(std::exchange(number_, -1));
}

namespace {

/// Nothing where there is no file.
Descriptor openToRead(const Path& path) {
  Descriptor file(retried([&] { return open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK); }));
  if (!file && errno != ENOENT && errno != ENOTDIR) throw FileError("could not be read", path, errno);
  return file;
}

std::string readAll(const Descriptor& file, const Path& path) {
  std::string bytes;
  struct stat about;
  if (fstat(file.get(), &about) < 0) throw FileError("could not be read", path, errno);
  if (S_ISFIFO(about.st_mode) || S_ISCHR(about.st_mode)) throw FileError("is a pipe or a device", path, EINVAL);
  if (about.st_size > longest) throw FileError("could not be read", path, EFBIG);
  bytes.resize(static_cast<size_t>(about.st_size));
  size_t known = 0;
  ReadBuffer more;  // its size is a guess: the system's own files have none, and others may grow
  while (true) {
    const bool isFull = known == bytes.size();
    const std::span<char> to = isFull ? more.room() : std::span(bytes).subspan(known);
    const ssize_t count = retried([&] { return ::read(file.get(), to.data(), to.size()); });
    if (count < 0) throw FileError("could not be read", path, errno);
    if (count == 0) break;
    if (isFull) bytes += more.filled(static_cast<size_t>(count));
    known += static_cast<size_t>(count);
    if (known > static_cast<size_t>(longest)) throw FileError("could not be read", path, EFBIG);
  }
  bytes.resize(known);
  return bytes;
}

/// Keeps others from opening the file for writing, until it is closed. False while somebody has it open so.
bool keepFromWriters(const Descriptor& file) {
  // Whoever wants to write meanwhile sends a signal; the usual one would end this process.
  if (fcntl(file.get(), F_SETSIG, SIGURG) == 0 && fcntl(file.get(), F_SETLEASE, F_RDLCK) == 0) return true;
  if (errno == EAGAIN) return false;
  // Another user's, or on a disk that cannot tell: it has to rest for a moment.
  constexpr double moment = 0.1;
  struct stat about;
  timespec now{};
  clock_gettime(CLOCK_REALTIME, &now);
  const auto seconds = [](const timespec& at) { return double(at.tv_sec) + double(at.tv_nsec) / 1e9; };
  return fstat(file.get(), &about) < 0 || std::abs(seconds(now) - seconds(about.st_mtim)) > moment;
}

}  // namespace

std::optional<std::string> readFile(const Path& path) {
  const Descriptor file = openToRead(path);
  return file ? std::optional(readAll(file, path)) : std::nullopt;
}

Settled readSettled(const Path& path, double until) {
  constexpr double longestStep = 0.02;
  const Clock& clock = monotonicClock();
  for (double step = 0.001;; step = std::min(2 * step, longestStep)) {  // nothing tells when a file is free
    // Opened anew each time: another file may take its place meanwhile.
    const Descriptor file = openToRead(path);
    if (!file) return {};
    const bool isFree = keepFromWriters(file);
    if (isFree || clock.now() >= until) return {readAll(file, path), !isFree};
    if (!pause(clock, step)) until = 0;
  }
}

void makeFolders(const Path& folder, mode_t mode) {
  if (folder.empty() || mkdir(folder.c_str(), mode) == 0) return;
  if (errno == ENOENT && folder.has_parent_path() && folder.parent_path() != folder) {
    makeFolders(folder.parent_path(), mode);
    if (mkdir(folder.c_str(), mode) == 0) return;
  }
  int number = errno;
  if (!std::filesystem::is_directory(folder)) throw FileError("could not be made", folder, number);
}

void writeAll(const Descriptor& file, std::string_view bytes, const Path& path) {
  while (!bytes.empty()) {
    ssize_t count = retried([&] { return ::write(file.get(), bytes.data(), bytes.size()); });
    if (count < 0) throw FileError("could not be written", path, errno);
    bytes.remove_prefix(static_cast<size_t>(count));
  }
}

namespace {

Descriptor openFolder(const Path& folder) {
  Descriptor file(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  if (!file) throw FileError("could not be opened", folder, errno);
  return file;
}

bool isFlushed(const Descriptor& folder) {
  return fsync(folder.get()) == 0 || errno == EINVAL;  // a file system that knows no such thing
}

}  // namespace

void flushFolder(const Path& folder) {
  if (!isFlushed(openFolder(folder))) throw FileError("could not be flushed to the disk", folder, errno);
}

namespace {

/// The file to which links lead, whether it is there or not.
Path behindLinks(Path path) {
  constexpr int most = 8;  // a circle has no end
  std::error_code none;
  for (int links = 0; links < most; links++) {
    const Path next = std::filesystem::read_symlink(path, none);
    if (none) break;
    path = folderOf(path) / next;  // an absolute one stands for itself
  }
  return path;
}

/// What this process wrote into each file, by the sums of the bytes, the last at the end. One write can be announced
/// while somebody still looks at the one before.
struct OwnWrites {
  std::mutex lock;
  std::map<std::string, std::vector<uint64_t>> all;  // guarded by lock
  std::function<void(const Path&, std::string_view)> told;
};

OwnWrites& ownWrites() {
  static OwnWrites writes;
  return writes;
}

void announce(const Path& path, std::string_view bytes) {
  noteWrite(path, bytes);
  if (ownWrites().told) ownWrites().told(path, bytes);
}

}  // namespace

bool takeOwnWrite(const Path& path, std::string_view bytes) {
  std::lock_guard hold(ownWrites().lock);
  const auto file = ownWrites().all.find(path.string());
  if (file == ownWrites().all.end()) return false;
  const auto found = std::ranges::find(file->second, hash(bytes));
  if (found == file->second.end()) return false;
  file->second.erase(file->second.begin(), found + 1);
  return true;
}

void noteWrite(const Path& path, std::string_view bytes) {
  constexpr size_t mostFiles = 1000, mostWrites = 8, longest = 1 << 20;
  if (bytes.size() > longest) return;
  std::lock_guard hold(ownWrites().lock);
  if (ownWrites().all.size() >= mostFiles) ownWrites().all.clear();
  std::vector<uint64_t>& writes = ownWrites().all[path.string()];
  if (writes.size() >= mostWrites) writes.erase(writes.begin());
  writes.push_back(hash(bytes));
}

void tellWrites(std::function<void(const Path&, std::string_view)> told) { ownWrites().told = std::move(told); }

void writeFile(const Path& name, std::string_view bytes, mode_t mode, Flush flush) {
  const Path path = behindLinks(name);
  makeFolders(folderOf(path));
  announce(name, bytes);
  Path temporary = path;
  temporary += ".new";
  Descriptor file = openLocked(temporary, mode);
  Descriptor folder;
  try {
    if (ftruncate(file.get(), 0) < 0 || fchmod(file.get(), mode) < 0) {
      throw FileError("could not be written", temporary, errno);
    }
    writeAll(file, bytes, temporary);
    // Before it takes the old one's place: else a power cut can leave neither.
    if (flush == Flush::now && fsync(file.get()) < 0) {
      throw FileError("could not be flushed to the disk", temporary, errno);
    }
    if (flush == Flush::now) folder = openFolder(folderOf(path));
    if (rename(temporary.c_str(), path.c_str()) < 0) throw FileError("could not be replaced", path, errno);
  } catch (...) {
    unlink(temporary.c_str());  // a full disk is short of its room; the lock is still held
    throw;
  }
  if (folder && !isFlushed(folder)) {
    throw NotFlushed("was changed, but may be the old one again after a power cut", path, errno);
  }
}

void appendLine(const Path& path, std::string_view line) {
  makeFolders(folderOf(path));
  constexpr int flags = O_RDWR | O_CREAT | O_APPEND | O_CLOEXEC;
  Descriptor file(retried([&] { return open(path.c_str(), flags, 0600); }));
  if (!file) throw FileError("could not be written", path, errno);
  off_t size = lseek(file.get(), 0, SEEK_END);
  char last = '\n';
  if (size > 0 && retried([&] { return pread(file.get(), &last, 1, size - 1); }) < 0) {
    throw FileError("could not be read", path, errno);
  }
  std::string bytes = last == '\n' ? "" : "\n";
  bytes.append(line).append("\n");
  writeAll(file, bytes, path);
}

void removeFile(const Path& path) {
  announce(path, "");
  unlink(path.c_str());
}

std::optional<FileMark> markOf(const Path& path) {
  struct stat about;
  if (stat(path.c_str(), &about) < 0) return std::nullopt;
  return FileMark{about.st_dev, about.st_ino, about.st_mtim.tv_sec * 1'000'000'000 + about.st_mtim.tv_nsec,
                  about.st_size};
}

std::optional<Date> changeDate(const Path& path) {
  struct stat about;
  if (stat(path.c_str(), &about) < 0) return std::nullopt;
  return Date{static_cast<double>(about.st_mtim.tv_sec) + static_cast<double>(about.st_mtim.tv_nsec) / 1e9};
}

FileLock::FileLock(const Path& path) : file_(openLockFile(path)) { lock(file_, path); }

std::optional<FileLock> FileLock::ifFree(const Path& path) {
  Descriptor file = openLockFile(path);
  if (!lockNow(file, path)) return std::nullopt;
  return FileLock(std::move(file));
}

void setAside(const Path& path) {
  Path aside = path;
  aside += ".unreadable";
  std::error_code none;
  for (int number = 2; std::filesystem::exists(std::filesystem::symlink_status(aside, none)); number++) {
    aside = path.string() + ".unreadable-" + std::to_string(number);
  }
  if (rename(path.c_str(), aside.c_str()) < 0 && errno != ENOENT)
    throw FileError("could not be set aside", path, errno);
}

}  // namespace Base
