#pragma once

#include <sys/types.h>

#include <filesystem>
#include <functional>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>

#include "Base/Time/Date.h"

namespace Base {

using Path = std::filesystem::path;

/// A file could not be used; the message is a whole sentence that names it.
struct FileError : std::runtime_error {
  FileError(std::string_view what, const Path& path, int number);
  int number;  ///< errno
};

/// The folder of the user who runs the program: HOME, else what the system's list of users says.
Path homeFolder();

/// Where short-lived files go: TMPDIR when there is such a folder, else /tmp.
Path temporaryFolder();

/// An open descriptor that closes itself.
class Descriptor {
 public:
  Descriptor() = default;
  explicit Descriptor(int number) : number_(number) {}
  Descriptor(Descriptor&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
  Descriptor& operator=(Descriptor&& other) noexcept;
  ~Descriptor() { close(); }

  int get() const { return number_; }
  explicit operator bool() const { return number_ >= 0; }
  int release() { return std::exchange(number_, -1); }
  void close();

 private:
  int number_ = -1;
};

/// The whole file; missing when there is none. Throws FileError when it cannot be read.
std::optional<std::string> readFile(const Path& path);

/// Makes the folder and all that lead to it. Those that are new get `mode`.
void makeFolders(const Path& folder, mode_t mode = 0777);

/// Replaces the file as a whole: a reader sees the old bytes or the new ones, and a failure leaves the old. They are on
/// the disk when this returns. Written with `mode` to "<name>.new" beside it, under a lock there, so that writers at
/// the same time follow each other. With `Flush::later` a power cut may take the new bytes and the old ones.
enum class Flush { now, later };
void writeFile(const Path& path, std::string_view bytes, mode_t mode = 0600, Flush flush = Flush::now);
void writeFile(const Path& path, std::string_view bytes, bool) = delete;  // it would be taken for a mode

/// Writes all of the bytes to an open file. Throws FileError, which calls it `path`.
void writeAll(const Descriptor& file, std::string_view bytes, const Path& path);
/// Brings to the disk what was made, renamed or removed in the folder.
void flushFolder(const Path& folder);

/// Adds a line to a file of lines, made with mode 0600 when there is none. A last line that was torn off by a crash or
/// a full disk is ended first, so that it takes nothing else with it.
void appendLine(const Path& path, std::string_view line);

/// Removes the file; one that cannot be removed or is not there stays as it is.
void removeFile(const Path& path);

/// Tells a file from another one that took its place, and from itself after a change.
struct FileMark {
  uint64_t disk = 0, number = 0;
  int64_t changed = 0, size = 0;  ///< in nanoseconds; in bytes
  bool operator==(const FileMark&) const = default;
};
/// Missing when there is none.
std::optional<FileMark> markOf(const Path& path);

/// When the file last changed; missing when there is none.
std::optional<Date> changeDate(const Path& path);

/// An exclusive lock on a file of its own, also against other objects of this process. Throws FileError after 5 s.
class FileLock {
 public:
  explicit FileLock(const Path& path);
  /// The lock, without waiting: missing while another holds it.
  static std::optional<FileLock> ifFree(const Path& path);

 private:
  explicit FileLock(Descriptor file) : file_(std::move(file)) {}

  Descriptor file_;
};

/// Moves an unreadable file out of the way, to "<name>.unreadable", so that a new one can be started. One that was set
/// aside earlier stays: the next is "<name>.unreadable-2".
void setAside(const Path& path);

}  // namespace Base
