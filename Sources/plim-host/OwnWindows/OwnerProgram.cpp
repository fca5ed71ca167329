#include "plim-host/OwnWindows/OwnerProgram.h"

#include <sys/prctl.h>
#include <unistd.h>

#include <csignal>
#include <iostream>
#include <string>

#include "Base/Text/Text.h"
#include "Base/Threads/Task.h"
#include "PlimHost/Log/Log.h"
#include "System/Processes/Child.h"
#include "System/Processes/Programs.h"
#include "plim-host/OwnWindows/HostWindows.h"

namespace plim_host {
namespace {

constexpr int cancelled = 1, failed = 2;

}  // namespace

/// The process with the window. Its end closes that, and answers what is still asked there.
class OwnerProgram::Window {
 public:
  void ask(const OwnerQuestion& question, Answer answer) {
    {
      Base::Monitor::Hold hold(monitor_);
      if (!isOpen_) return answer(std::nullopt);
      answer_ = std::move(answer);
    }
    try {
      Base::writeAll(questions_.writing, Base::toJSON(question).encoded() + "\n", "the owner's window");
    } catch (const Base::FileError&) {
      // It has just ended, and `hear` answers.
    }
  }

 private:
  void hear() {
    std::string errors;
    std::vector<std::pair<Base::Descriptor, System::ChildOutput::Sink>> pipes;
    pipes.emplace_back(std::move(answers_.reading), [this](std::string_view bytes) { take(bytes); });
    pipes.emplace_back(std::move(errors_.reading), [&](std::string_view bytes) { errors += bytes; });
    System::ChildOutput(std::move(pipes)).follow(child_);
    if (child_.exit() == System::Exit{failed}) logLine("owner: no window can be shown: " + errors);
    Answer answer;
    {
      Base::Monitor::Hold hold(monitor_);
      isOpen_ = false;
      answer = std::exchange(answer_, nullptr);
    }
    if (answer) answer(std::nullopt);
  }

  void take(std::string_view bytes) {
    typed_ += bytes;
    const size_t end = typed_.find('\n');
    if (end == std::string::npos) return;
    Answer answer;
    {
      Base::Monitor::Hold hold(monitor_);
      answer = std::exchange(answer_, nullptr);
    }
    if (answer) answer(typed_.substr(0, end));
    typed_.clear();
  }

  System::Pipe questions_ = System::Pipe::make(), answers_ = System::Pipe::make(), errors_ = System::Pipe::make();
  const System::Child child_{
      {.program = System::companion("plim-host"),
       .arguments = {word},
       .descriptors = {{0, questions_.reading.get()}, {1, answers_.writing.get()}, {2, errors_.writing.get()}}}};
  std::string typed_;
  Base::Monitor monitor_;
  Answer answer_ GUARDED_BY(monitor_);
  bool isOpen_ GUARDED_BY(monitor_) = true;
  const Base::Task hearing_{"plim.owner", [this] { hear(); }};
};

OwnerProgram::OwnerProgram() = default;
OwnerProgram::~OwnerProgram() = default;

void OwnerProgram::askPassword(const OwnerQuestion& question, Answer answer) {
  std::shared_ptr<Window> window;
  try {
    Base::Monitor::Hold hold(monitor_);
    if (!window_) window_ = std::make_shared<Window>();
    window = window_;
  } catch (const std::exception& error) {
    logLine(std::string("owner: ") + error.what());
    return answer(std::nullopt);
  }
  window->ask(question, std::move(answer));
}

void OwnerProgram::closePassword() {
  std::shared_ptr<Window> last;
  Base::Monitor::Hold hold(monitor_);
  last.swap(window_);
}

void OwnerProgram::alert(const std::string& message, const std::string& details) {
  logLine("owner: " + message + ": " + details);
}

int OwnerProgram::command(const std::vector<std::string>&) {
  prctl(PR_SET_PDEATHSIG, SIGTERM);  // without its host nobody hears the answer
  try {
    const std::unique_ptr<HostWindows> windows = HostWindows::open();
    const auto answer = [&](const std::optional<std::string>& given) {
      if (!given) return windows->end();
      std::cout << *given << std::endl;
    };
    const Base::Task asking("plim.owner", [&] {
      for (std::string line; std::getline(std::cin, line);) {
        windows->ownerWindows().askPassword(Base::fromJSON<OwnerQuestion>(Base::JSON::parse(line)), answer);
      }
    });
    windows->run();
    _exit(cancelled);  // the next question is still waited for
  } catch (const std::exception& error) {
    std::cerr << error.what();
    return failed;
  }
}

}  // namespace plim_host
