#include "System/Processes/CommandTree.h"

#include <fmt/format.h>
#include <signal.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include "System/Poll.h"
#include "System/Processes/Programs.h"

namespace System {

ssize_t CommandTree::received(int& number, int how) const {
  return retried([&] { return recv(line_.get(), &number, sizeof number, how); });
}

CommandTree::CommandTree(Launch launch, double grace) : grace_(grace) {
  int ends[2];
  if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) < 0) {
    throw ProcessError(because("A command cannot be watched over", errno));
  }
  line_ = Base::Descriptor(ends[0]);
  Base::Descriptor theirs(ends[1]);
  launch.arguments.insert(launch.arguments.begin(), {fmt::format("{}", grace), launch.program});
  const std::string program = std::exchange(launch.program, companion("plim-shell"));
  launch.descriptors[3] = theirs.get();
  keeper_.emplace(launch);
  keeper_->letGo();
  theirs.close();
  int failure = ECHILD;
  received(failure, MSG_WAITALL);
  if (failure) throw ProcessError(because("The program " + program + " cannot be started", failure));
}

std::optional<Exit> CommandTree::exit() const {
  int status = 0;
  const ssize_t size = received(status, MSG_PEEK | MSG_DONTWAIT);  // it stays for all who ask
  if (size < 0) return std::nullopt;
  if (size < ssize_t{sizeof status}) return Exit{SIGKILL, true};  // plim-shell was killed, and told nothing
  const bool bySignal = WIFSIGNALED(status);
  return Exit{bySignal ? WTERMSIG(status) : WEXITSTATUS(status), bySignal};
}

void CommandTree::tell(Showing numbers, int what) const {
  std::erase_if(numbers, [](pid_t each) { return each <= 0; });  // of another machine
  numbers.push_back(what);
  send(line_.get(), numbers.data(), numbers.size() * sizeof numbers[0], MSG_NOSIGNAL);
}

void CommandTree::ask(const Showing& showing) const {
  if (!exit()) tell(showing, 0);
}

std::optional<Exit> CommandTree::end(const Showing& showing) const {
  ask(showing);
  pollfd watched{line_.get(), POLLIN, 0};
  waitFor({&watched, 1}, {&Base::monotonicClock(), Base::monotonicClock().now() + 2 * grace_, {}});
  return exit();
}

void CommandTree::endAll(const Showing& showing) const { tell(showing, -1); }

bool CommandTree::gone(const Limit& limit) const { return keeper_->wait(limit).has_value(); }

}  // namespace System
