#pragma once

#include <string>
#include <string_view>

namespace plim_host {

/// Writes one line of the host's log, with the time of day, to standard output; of a very long one the
/// beginning. Any thread may call it.
void logLine(std::string_view text);

/// From now on a thread of its own writes the lines, so that nobody who logs waits for a slow disk: the person's "Stop"
/// least of all.
void logApart();
/// Gives that thread a moment to write what is left. For the end of the process.
void finishLog();

/// Ends the process when it cannot go on: the message goes to standard error, the exit status is 2.
[[noreturn]] void fail(std::string_view message);

}  // namespace plim_host
