#pragma once

#include <cstdint>
#include <optional>
#include <stdexcept>
#include <string>
#include <utility>

namespace PlimCore {

/// Who ended a command that did not end by itself.
enum class ShellEnd {
  agent,   ///< the one whose command it is
  client,  ///< the agent's client took back the call that ran it, be it by closing the connection
  room,    ///< a newer command of the same agent needed its place
  person,  ///< they stopped agents, or cut this one off
  host,    ///< plim ends, and all commands with it
};

/// What became of a shell command, or what it wrote so far.
struct ShellOutput {
  int32_t exitCode = 0;   ///< -1 while it runs
  std::string stdout_;    ///< what it wrote to standard output, or the end of it when `cut`
  std::string stderr_;    ///< the same of standard error
  bool timedOut = false;  ///< it did not end within its time and was stopped
  bool cut = false;       ///< there was more output than is kept
  bool running = false;
  std::optional<std::string> job;  ///< the id under which a command that still runs is kept
  std::optional<ShellEnd> endedBy = {};

  bool operator==(const ShellOutput&) const = default;
};

/// A command that may still run. Any thread may call.
class ShellJob {
 public:
  virtual ~ShellJob() = default;
  /// Waits at most that many seconds for the end. The final output, or what there is of it with `running`.
  virtual ShellOutput output(double waiting) = 0;
  /// Begins to end the command if it still runs. Whoever reads its output learns by whom it was ended first.
  virtual void end(ShellEnd by) = 0;
  /// Whether it runs, and nobody has ended it.
  virtual bool isRunning() { return output(0).running; }
};

/// A command that ended before anybody asked.
class EndedJob : public ShellJob {
 public:
  explicit EndedJob(ShellOutput ended) : ended_(std::move(ended)) {}
  ShellOutput output(double) override { return ended_; }
  void end(ShellEnd) override {}

 private:
  const ShellOutput ended_;
};

struct NoShell : std::runtime_error {
  NoShell() : std::runtime_error("this host cannot run commands") {}
};

}  // namespace PlimCore
