#pragma once

#include <vector>

#include "System/Processes/Child.h"

namespace System {

/// A program with all that it starts, also what leaves its process group or session. The small program plim-shell
/// stands between it and the host, and ends all of it once the host is gone, however that came. Any thread may use it.
class CommandTree {
 public:
  /// What is to end is asked first, and killed after `grace` seconds. Throws ProcessError.
  CommandTree(Launch launch, double grace);

  /// How the program ended; missing while it runs. What it started in the background may still run.
  std::optional<Exit> exit() const;
  /// Becomes readable when the program ends, and stays so.
  int descriptor() const { return line_.get(); }

  /// Processes that show the person a window. Those of them that are applications of the system stay, with their work
  /// in them, whenever something is ended; no terminal does.
  using Showing = std::vector<pid_t>;
  /// Begins to end the program with its process group. It counts as ended also where it stays.
  void ask(const Showing& showing = {}) const;
  /// The same, and waits for it; missing when it runs on even after it was killed.
  std::optional<Exit> end(const Showing& showing = {}) const;
  /// Begins to end everything.
  void endAll(const Showing& showing = {}) const;
  /// Whether nothing is left of it; waits for that until the limit.
  bool gone(const Limit& limit) const;

 private:
  /// The next number from plim-shell; gives its size as recv does.
  ssize_t received(int& number, int how) const;
  void tell(Showing numbers, int what) const;

  const double grace_;
  Base::Descriptor line_;  // to plim-shell
  std::optional<Child> keeper_;
};

}  // namespace System
