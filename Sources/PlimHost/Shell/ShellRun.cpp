#include "PlimHost/Shell/ShellRun.h"

#include <unistd.h>

#include <algorithm>
#include <limits>
#include <mutex>

#include "Base/Files/Changed.h"
#include "Base/Text/Text.h"
#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Admission/Surface.h"
#include "PlimCore/Secrets/PasswordStrength.h"
#include "PlimCore/Secrets/Runs.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Secrets/ShellValues.h"
#include "PlimCore/Shell/ShellSettings.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Shell/CommandText.h"
#include "PlimHost/Shell/ShellFile.h"
#include "System/Processes/Child.h"
#include "System/Processes/CommandTree.h"

namespace plim_host::ShellRun {
namespace {

using PlimCore::Environment;
using PlimCore::Policy;
using PlimCore::SecretFilter;
using PlimCore::ShellOutput;

constexpr std::string_view shell = "/bin/zsh";
/// After the end of a command, what it wrote last may still be under way.
constexpr double secondsForTheLast = 0.1;
/// The host's end waits no longer for what commands left behind. It is ended all the same.
constexpr double secondsToEnd = 10;

const double began = Base::systemWallClock().since1970();

/// A command that is listed or that the person agrees to runs nothing else: an agent could have written the shell's
/// start files in an editor.
bool readsStartFiles(const std::string& command) {
  using namespace PlimCore::ShellAccess;
  const PlimCore::Actor* by = PlimCore::Actor::current.get();
  if (!by || !by->isAgent()) return true;
  if (listed(command, {std::string(plim)})) return false;
  const std::vector<Base::Path> changed = Base::startFilesSince(began);
  if (changed.empty() || mode(*by->door(), ShellFile::load()) == PlimCore::ShellMode::all) return true;
  logLine("shell: runs without start files, as " + changed.front().string() + " changed since plim started");
  return false;
}

/// The forms of the secrets that a command is given and that could be guessed.
std::vector<PlimCore::WordForm> guessableIn(const Environment& environment) {
  std::vector<PlimCore::WordForm> forms;
  for (const auto& [name, value] : environment) {
    if (!name.starts_with(PlimCore::shellValueName) || !PlimCore::PasswordStrength::canBeGuessed(value)) continue;
    for (std::string_view word : Base::words(value)) forms.push_back(PlimCore::WordForm::of(word));
  }
  return forms;
}

/// The text without a last word that may still grow: the filter does not know half a key.
std::string_view withoutHalfKey(std::string_view text) {
  constexpr size_t shortest = 8, longest = 512;
  size_t from = text.size();
  while (from > 0 && text.size() - from < longest && PlimCore::inRun[static_cast<unsigned char>(text[from - 1])]) {
    from--;
  }
  const std::string_view word = text.substr(from);
  const bool mayBeKey = word.size() >= shortest && word.find_first_of("0123456789") != word.npos;
  return text.substr(0, mayBeKey ? from : text.size());
}

/// The end of what one stream brought.
class Tail {
 public:
  Tail(size_t keep, const SecretFilter& filter, PlimCore::TextSource from)
      : keep_(keep), filter_(filter), from_(std::move(from)) {}

  void add(std::string_view bytes) {
    Base::Monitor::Hold hold(monitor_);
    data_ += bytes;
    if (data_.size() <= 8 * keep_) return;
    data_.erase(0, data_.size() - 4 * keep_);
    dropped_ = true;
  }

  /// What an agent reads of it, and whether there was more.
  std::pair<std::string, bool> read(bool running) const {
    const auto [text, dropped] = [&] {
      Base::Monitor::Hold hold(monitor_);
      return std::pair(Base::repaired(running ? withoutHalfKey(data_) : data_), dropped_);
    }();
    // Before it is cut, as the label of a secret may be cut off.
    const std::string hidden = filter_.hide(text, from_);
    return {std::string(Base::last(hidden, keep_)), dropped || Base::characters(text) > keep_};
  }

 private:
  const size_t keep_;
  const SecretFilter& filter_;
  const PlimCore::TextSource from_;
  mutable Base::Monitor monitor_;
  std::string data_ GUARDED_BY(monitor_);
  bool dropped_ GUARDED_BY(monitor_) = false;
};

/// The processes of which the person sees a window, or can.
System::CommandTree::Showing showing() {
  System::CommandTree::Showing programs;
  for (const Desktop::Window& each : Desktop::makeWindows()->windows(false)) programs.push_back(each.pid);
  return programs;
}

/// A command with all that it started, and who ended it where it did not end by itself.
class Tree {
 public:
  Tree(System::Launch launch, double grace) : tree_(std::move(launch), grace) {}

  const System::CommandTree* operator->() const { return &tree_; }
  /// Begins to end the command, or all of it. Whoever comes first gives the reason.
  void end(PlimCore::ShellEnd by, bool isAll) {
    int before = nobody;
    if (!tree_.exit()) endedBy_.compare_exchange_strong(before, static_cast<int>(by));
    isAll ? tree_.endAll(showing()) : tree_.ask(showing());
  }
  /// The same for a command that is out of time.
  void end() { tree_.end(showing()); }
  std::optional<PlimCore::ShellEnd> endedBy() const {
    const int by = endedBy_;
    return by == nobody ? std::nullopt : std::optional(static_cast<PlimCore::ShellEnd>(by));
  }

 private:
  const System::CommandTree tree_;
  static constexpr int nobody = -1;
  std::atomic<int> endedBy_ = nobody;  // a PlimCore::ShellEnd
};

class Job : public PlimCore::ShellJob {
 public:
  Job(const std::string& command, const Environment& environment, const Policy& policy, const SecretFilter& filter)
      : policy_(policy),
        readsStartFiles_(readsStartFiles(command)),
        text_(command, Base::temporaryFolder()),
        from_(PlimCore::TextSource::ofCommand(std::to_string(++numbers), guessableIn(environment))),
        out_(static_cast<size_t>(policy.agentShellOutputChars), filter, from_),
        err_(static_cast<size_t>(policy.agentShellOutputChars), filter, from_),
        outPipe_(System::Pipe::make()),
        errPipe_(System::Pipe::make()),
        tree_(std::make_shared<Tree>(launch(environment), policy.agentShellKillGrace)) {
    outPipe_.writing.close();
    errPipe_.writing.close();
  }

  ~Job() override {
    if (const auto running = tree()) running->end();  // nobody followed it
  }

  ShellOutput output(double waiting) override {
    const Base::Clock& clock = Base::monotonicClock();
    if (auto ended = ended_.wait(clock, clock.now() + waiting)) return *ended;
    return seen(-1, true);
  }

  void end(PlimCore::ShellEnd by) override {
    const std::shared_ptr<Tree> running = tree();
    if (!running) return;
    logLine("shell: stopped by the agent");
    running->end(by, false);
  }

  bool isRunning() override {
    const std::shared_ptr<Tree> running = tree();
    return running && !running->endedBy() && !ended_.settled();
  }

  /// Reads until the command has ended, or ends it when its time is up. Then it lets go of all but the output: whoever
  /// is to read that may never come.
  void follow() {
    const std::shared_ptr<Tree> running = tree();
    System::ChildOutput output(pipes());
    const bool inTime = output.follow((*running)->descriptor(), System::Limit::in(policy_.agentShellTimeout));
    const bool isHostsEnd = Base::currentStop().stop_requested();
    if (!inTime) running->end();
    output.drain({&Base::monotonicClock(), Base::monotonicClock().now() + secondsForTheLast, {}});
    std::optional<System::Exit> exit = (*running)->exit();
    ShellOutput last = seen(exit ? exit->status : -1, false);
    last.timedOut = !inTime && !isHostsEnd;
    last.endedBy = running->endedBy();
    logLine("shell: exit " + std::to_string(last.exitCode) + (last.timedOut ? ", timed out" : ""));
    ended_.settle(std::move(last));
    Base::Monitor::Hold hold(monitor_);
    tree_.reset();
  }

  /// Missing once the command has ended.
  std::shared_ptr<Tree> tree() const {
    Base::Monitor::Hold hold(monitor_);
    return tree_;
  }

 private:
  System::Launch launch(const Environment& environment) const {
    Environment all = System::ownEnvironment();
    std::string path = all.contains("PATH") ? all["PATH"] : "/usr/bin:/bin";
    for (const Environment& more : {environment, text_.environment()}) {
      for (const auto& [name, value] : more) all[name] = value;
    }
    if (!readsStartFiles_) all["ZDOTDIR"] = "/dev/null";
    if (helpers()) all["PATH"] = (*helpers() / "openers").string() + ":" + helpers()->string() + ":" + path;
    return {.program = std::string(shell),
            .arguments = text_.arguments(),
            .environment = std::move(all),
            .folder = Base::homeFolder(),
            .descriptors = {{1, outPipe_.writing.get()}, {2, errPipe_.writing.get()}}};
  }

  std::vector<std::pair<Base::Descriptor, System::ChildOutput::Sink>> pipes() {
    std::vector<std::pair<Base::Descriptor, System::ChildOutput::Sink>> pipes;
    pipes.emplace_back(std::move(outPipe_.reading), [this](std::string_view bytes) { out_.add(bytes); });
    pipes.emplace_back(std::move(errPipe_.reading), [this](std::string_view bytes) { err_.add(bytes); });
    return pipes;
  }

  ShellOutput seen(int exitCode, bool running) const {
    auto [out, outCut] = out_.read(running);
    auto [err, errCut] = err_.read(running);
    return {.exitCode = exitCode, .stdout_ = out, .stderr_ = err, .cut = outCut || errCut, .running = running};
  }

  const Policy& policy_;
  static inline std::atomic<uint64_t> numbers = 0;
  const bool readsStartFiles_;
  const CommandText text_;
  const PlimCore::TextSource from_;
  Tail out_, err_;
  System::Pipe outPipe_, errPipe_;
  mutable Base::Monitor monitor_;
  std::shared_ptr<Tree> tree_ GUARDED_BY(monitor_);
  Base::Answer<ShellOutput> ended_;
};

/// The commands under way. They end with the host.
Base::Tasks& running() {
  static Base::Tasks tasks("shell");
  return tasks;
}

/// All of which something may still run, be it in the background of a command that has ended.
class Trees {
 public:
  void add(const Job& job, PlimCore::Actor by) {
    Base::Monitor::Hold hold(monitor_);
    all_.push_back({job.tree(), std::move(by)});
  }
  /// Lets go of those in which nothing runs any more.
  void tidy() {
    Base::Monitor::Hold hold(monitor_);
    const auto hasEnded = [](const Entry& each) { return (*each.tree)->gone(System::Limit::in(0)); };
    if (std::erase_if(all_, hasEnded) > 0) lastEnd_ = Base::monotonicClock().now();
  }
  /// Whether something ran that many seconds ago, or has run since.
  bool haveRun(double ago) {
    tidy();
    Base::Monitor::Hold hold(monitor_);
    return !all_.empty() || Base::monotonicClock().now() - ago < lastEnd_;
  }
  /// Begins to end all of them at once, with the host.
  void ask() {
    for (const Entry& each : now()) each.tree->end(PlimCore::ShellEnd::host, true);
  }
  /// The same for the person, of whom some agents may run none any more.
  void askForPerson(const std::function<bool(const PlimCore::Actor&)>& mayNot) {
    for (const Entry& each : now()) {
      if (mayNot(each.by)) each.tree->end(PlimCore::ShellEnd::person, true);
    }
  }
  void wait(const System::Limit& limit) {
    Base::Monitor::Hold hold(monitor_);
    if (std::ranges::all_of(all_, [&](const Entry& each) { return (*each.tree)->gone(limit); })) return;
    logLine("shell: some of what commands started has not ended yet");
  }

 private:
  struct Entry {
    std::shared_ptr<Tree> tree;
    PlimCore::Actor by;
  };

  /// Neither books nor the desktop are asked while the monitor is held.
  std::vector<Entry> now() {
    Base::Monitor::Hold hold(monitor_);
    return all_;
  }

  Base::Monitor monitor_;
  std::vector<Entry> all_ GUARDED_BY(monitor_);
  double lastEnd_ GUARDED_BY(monitor_) = -std::numeric_limits<double>::infinity();  // as late as it was noticed
};

/// A command, from before it starts until it has ended. It may drive the screen.
class Work {
 public:
  explicit Work(bool isOnScreen) : isOnScreen_(isOnScreen) {
    all++;
    onScreen += isOnScreen_;
  }
  ~Work() {
    onScreen -= isOnScreen_;
    all--;
  }
  Work(const Work&) = delete;
  Work& operator=(const Work&) = delete;

  static inline std::atomic<int> all = 0, onScreen = 0;

 private:
  const bool isOnScreen_;
};

Trees& trees() {
  static Trees trees;
  return trees;
}

}  // namespace

std::shared_ptr<PlimCore::ShellJob> start(const std::string& command, const Environment& environment,
                                          const Policy& policy, const SecretFilter& filter,
                                          std::shared_ptr<const void> whileRunning) {
  auto working = std::make_shared<const Work>(PlimCore::touchesScreen(command, policy));
  auto job = std::make_shared<Job>(command, environment, policy, filter);
  trees().tidy();
  const PlimCore::Actor* by = PlimCore::Actor::current.get();
  trees().add(*job, by ? *by : PlimCore::Actor());
  logLine("shell: " + filter.hide(command, PlimCore::TextSource::summary));
  auto follow = [job, tree = job->tree(), working = std::move(working), running = std::move(whileRunning)]() mutable {
    job->follow();
    (*tree)->gone(System::Limit::in(secondsForTheLast));  // most leave nothing behind
    trees().tidy();
    working.reset();
    running.reset();
  };
  if (!running().start(std::move(follow))) {
    throw System::ProcessError("The host is stopping and starts no more commands.");
  }
  return job;
}

void endLapsed(const PlimCore::ShellSettings& now) {
  trees().tidy();
  trees().askForPerson([&](const PlimCore::Actor& by) {
    return !by.holds() || (by.isAgent() && PlimCore::ShellAccess::mode(*by.door(), now) == PlimCore::ShellMode::off);
  });
}

void endCommands() {
  trees().askForPerson([](const PlimCore::Actor&) { return true; });
}

bool worksScreen() { return Work::onScreen > 0; }

bool isUnderWay() { return Work::all > 0; }

bool hasRun(double ago) { return isUnderWay() || trees().haveRun(ago); }

void endAll() {
  static Base::Monitor once;
  Base::Monitor::Hold hold(once);  // whoever comes second may rely on it too
  trees().ask();
  running().end();
  trees().wait(System::Limit::in(secondsToEnd));
}

const std::optional<Base::Path>& helpers() {
  static const std::optional<Base::Path> folder = []() -> std::optional<Base::Path> {
    std::error_code error;
    Base::Path own = std::filesystem::read_symlink("/proc/self/exe", error).parent_path();
    for (const Base::Path& each : {own.parent_path() / "Helpers", own}) {
      if (access((each / "plim").c_str(), X_OK) == 0) return each;
    }
    return std::nullopt;
  }();
  return folder;
}

}  // namespace plim_host::ShellRun
