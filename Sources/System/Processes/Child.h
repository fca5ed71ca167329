#pragma once

#include <sys/types.h>

#include <functional>
#include <map>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Files/Files.h"
#include "Base/Threads/Monitor.h"
#include "System/Limit.h"

namespace System {

/// A program could not be started; the message is a whole sentence that names it.
struct ProcessError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

using Environment = std::map<std::string, std::string>;

/// What this program itself was given.
Environment ownEnvironment();

/// The two ends of a pipe. Children get neither but for the one that a launch names.
struct Pipe {
  Base::Descriptor reading, writing;

  static Pipe make();
};

struct Launch {
  std::string program;  ///< a path, or a name that PATH leads to
  std::vector<std::string> arguments;
  std::optional<Environment> environment;  ///< all of it; this program's own when missing
  Base::Path folder;                       ///< where it works; where this program does when empty
  /// The child's descriptors, by their number there, each with ours that it continues; ours may be closed after the
  /// start. 0, 1 and 2 are the null device where they are not named, and there are no others.
  std::map<int, int> descriptors;
};

/// How a program ended.
struct Exit {
  int status = 0;  ///< what it gave back, or the number of the signal that ended it
  bool bySignal = false;

  bool good() const { return !bySignal && status == 0; }
  bool operator==(const Exit&) const = default;
};

/// A program that we started: in a process group of its own, with all signals at their defaults. Any thread may use it.
class Child {
 public:
  /// Starts the program; throws ProcessError.
  explicit Child(const Launch& launch);
  /// Kills it with its whole group when it still runs and was not let go.
  ~Child();
  Child(const Child&) = delete;
  Child& operator=(const Child&) = delete;

  pid_t pid() const { return pid_; }
  bool running() const { return !exit(); }
  /// Missing while it runs.
  std::optional<Exit> exit() const;
  /// Waits for its end; missing when the limit came first. What it started in the background may still run.
  std::optional<Exit> wait(const Limit& limit = {}) const;

  /// Sends a signal to all of its group: SIGTERM asks it to end. Nothing happens once it has ended.
  void signal(int number) const;
  /// Asks the group to end and kills what is left of it after `grace` seconds. Missing when even then it runs on for as
  /// long again. Nothing stops this early.
  std::optional<Exit> end(double grace, const Base::Clock& clock = Base::monotonicClock()) const;
  /// It may outlive this object and this program.
  void letGo() { letGo_ = true; }

  /// Becomes readable when the child ends.
  int descriptor() const { return handle_.get(); }

 private:
  pid_t pid_ = 0;
  Base::Descriptor handle_;
  bool letGo_ = false;
  mutable Base::Monitor monitor_;
  mutable std::optional<Exit> exit_ GUARDED_BY(monitor_);
  mutable int endings_ GUARDED_BY(monitor_) = 0;      // calls of `end` under way
  mutable bool buried_ GUARDED_BY(monitor_) = false;  // the system has forgotten its number
};

/// Reads what a child writes, as it comes.
class ChildOutput {
 public:
  using Sink = std::function<void(std::string_view)>;

  /// Each pipe's reading end with the one who gets its bytes.
  explicit ChildOutput(std::vector<std::pair<Base::Descriptor, Sink>> pipes);

  /// Hands on what comes until the child has ended, then what the pipes still hold; true. False when the limit came
  /// first.
  bool follow(const Child& child, const Limit& limit = {}) { return follow(child.descriptor(), limit); }
  /// The same for a child whose end makes that descriptor readable.
  bool follow(int end, const Limit& limit);
  /// Reads on until nobody holds the pipes open any more, which a program in the background may do for ever, or the
  /// limit comes.
  void drain(const Limit& limit);

 private:
  /// Reads until that descriptor is readable, or, without one, until all pipes have ended; false at the limit.
  bool readUntil(int end, const Limit& limit);

  std::vector<std::pair<Base::Descriptor, Sink>> pipes_;
};

/// What a short run gave.
struct Finished {
  Exit exit;
  std::string output;
  std::string errors;
  bool tookTooLong = false;  ///< it was ended for that
  bool stopped = false;      ///< the caller's call was stopped, and it was ended for that
};

struct RunOptions {
  std::optional<Environment> environment = {};
  Base::Path folder = {};
  std::string input = {};          ///< what it reads
  double seconds = 60;             ///< then it is ended
  size_t most = 16 * 1024 * 1024;  ///< bytes kept of each stream; the rest is dropped
};

/// Runs a program to its end. Throws ProcessError when it does not start.
Finished run(const std::string& program, const std::vector<std::string>& arguments, const RunOptions& options = {});

}  // namespace System
