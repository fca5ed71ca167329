#pragma once

#include <cerrno>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <utility>

#include "Base/Files/NotFlushed.h"
#include "Base/JSON/CarryOver.h"
#include "Base/JSON/Record.h"

namespace Base {

/// A file that holds one value as JSON. It is read and written whole; nothing is kept in memory. An entry of a list
/// that cannot be read counts for nothing, and stays in the file; so does what a newer build wrote beside what this one
/// knows.
template <class T>
class JSONFile {
 public:
  using Log = std::function<void(const std::string&)>;

  explicit JSONFile(Path path, bool iso8601 = false)
      : path_(std::move(path)), form_{iso8601 ? JSONForm::Dates::iso8601 : JSONForm::Dates::since2001, true} {}

  const Path& path() const { return path_; }
  std::string name() const { return path_.filename().string(); }

  /// Missing when there is no file. Throws FileError or JSONError.
  std::optional<T> read() const {
    std::optional<std::string> bytes = readFile(path_);
    if (!bytes) return std::nullopt;
    return fromJSON<T>(JSON::parse(*bytes), form_);
  }

  /// Throws FileError; then the old file is whole. So it is when the new one would be too long to be read again, and
  /// when the old one cannot be read now.
  void write(const T& value, Flush flush = Flush::now) const {
    const std::string text = carryingOver(toJSON(value, form_)).encoded({.pretty = true, .exactWholes = true});
    if (text.size() > JSON::longest) throw FileError("could not be written", path_, EFBIG);
    writeFile(path_, text, 0600, flush);
  }

  /// Held by whoever reads the file and acts on it before it may change.
  FileLock lock() const {
    Path lock = path_;
    return FileLock(lock.replace_extension("lock"));
  }

  /// Reads with `start`, changes and writes under the lock "<name>.lock" beside the file, which also holds against
  /// other processes. Whatever `start` and `change` throw goes to the caller, and nothing is written.
  template <class Start, class Change>
  T changeFrom(Start start, Change change) const {
    const FileLock held = lock();
    T value = start();
    change(value);
    write(value);
    return value;
  }

  /// For settings: begins from `standard` when there is no file.
  template <class Change>
  T change(const T& standard, Change change) const {
    return changeFrom([&] { return read().value_or(standard); }, change);
  }

  /// For lists and maps: begins from the empty one when there is no file, and hands a failure to the log. A file that
  /// cannot be read is never written over. False when the change was not kept.
  template <class Change>
  bool changeKept(const Log& log, Change change) const {
    try {
      this->change(T(), change);
      return true;
    } catch (const NotFlushed& error) {
      log(error.what());
      return true;
    } catch (const std::exception& error) {
      log(name() + ": " + error.what() + "; not changed");
      return false;
    }
  }

  /// For lists and maps: a file that cannot be read counts as empty, and is left as it is.
  T loadClosed(const Log& log) const {
    try {
      return read().value_or(T());
    } catch (const std::exception& error) {
      log(name() + ": " + error.what() + "; nothing in it counts until it is fixed, and it is not written over");
      return T();
    }
  }

  /// For records of what happened, which start anew when their file holds something else: it is set aside, not lost.
  /// Throws FileError when it cannot be read now. `kind` is what the log calls them.
  T loadAnew(const Log& log, const std::string& kind = "log") const {
    try {
      return read().value_or(T());
    } catch (const JSONError& error) {
      log(name() + ": " + error.what() + "; starting a new " + kind);
    }
    try {
      setAside(path_);
    } catch (const FileError& error) {
      log(error.what());  // nor can it be written over then
    }
    return T();
  }

  void remove() const { removeFile(path_); }
  std::optional<Date> changed() const { return changeDate(path_); }

 private:
  JSON carryingOver(JSON fresh) const {
    const std::optional<std::string> there = readFile(path_);
    if (!there) return fresh;
    try {
      const JSON old = JSON::parse(*there);
      return Base::carryingOver(fresh, toJSON(fromJSON<T>(old, form_), form_), old);
    } catch (const JSONError&) {
      return fresh;  // nothing of it can be told apart
    }
  }

  Path path_;
  JSONForm form_;
};

/// Tells when a value that is read again differs from the one before.
template <class T>
class LastSeen {
 public:
  /// Keeps the value; gives the one before when it was another.
  std::optional<T> changed(const T& value) {
    std::lock_guard hold(lock_);
    std::optional<T> before = std::exchange(last_, value);
    return before && !(*before == value) ? before : std::nullopt;
  }

 private:
  std::mutex lock_;
  std::optional<T> last_;  // guarded by lock_
};

}  // namespace Base
