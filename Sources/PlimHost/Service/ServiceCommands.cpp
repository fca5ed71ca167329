#include "PlimHost/Service/ServiceCommands.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>

#include "Base/Files/PersonFolders.h"
#include "Base/Text/Text.h"
#include "Base/Threads/Monitor.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Browser/BrowserFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Service/HostKey.h"
#include "PlimHost/Shell/ShellRun.h"
#include "System/LoginAgent/LoginAgent.h"
#include "System/LoginAgent/PropertyList.h"
#include "System/Processes/Child.h"
#include "System/Processes/Programs.h"

namespace plim_host::ServiceCommands {
namespace {

using PlimWords::phrase;
using Words = std::vector<std::string>;

constexpr std::string_view usage =
    "usage: plim-host service [install [host flags] | restart [--now] | reload | uninstall]";
/// For this program's own use.
constexpr std::string_view loadWord = "load";
constexpr double longestLoad = 90;

/// What stands there now: an update may have replaced the file that this process runs.
Base::Path executable() {
  const std::string path = std::filesystem::read_symlink("/proc/self/exe");
  return System::isReplaced() ? path.substr(0, path.rfind(' ')) : path;
}
std::string domain() { return "gui/" + std::to_string(getuid()); }

/// Missing when there is none that can be read.
std::optional<Base::JSON> installed() {
  try {
    std::optional<std::string> bytes = Base::readFile(agentFile());
    return bytes ? std::optional(System::PropertyList::parse(*bytes)) : std::nullopt;
  } catch (const std::exception&) {
    return std::nullopt;
  }
}

Failed notInstalled() { return Failed(agentFile().string() + ": not installed (plim-host service install)"); }

/// The home may have another path than when they were kept: then plim's own key is the one in today's. A key that the
/// person named is left to them, since phones know it.
Words withKeyOfToday(Words arguments) {
  const auto flag = std::ranges::find(arguments, "--identity");
  if (flag == arguments.end() || std::next(flag) == arguments.end()) return arguments;
  const Base::Path saved = *std::next(flag), own = ownKey();
  const bool wasOwn =
      saved.filename() == own.filename() && saved.parent_path().filename() == own.parent_path().filename();
  if (wasOwn && !std::filesystem::exists(saved)) *std::next(flag) = own;
  return arguments;
}

/// The installed program with its arguments; missing when the property list tells no such.
std::optional<Words> program() {
  const std::optional<Base::JSON> list = installed();
  const Base::JSON* words = list ? (*list)["ProgramArguments"] : nullptr;
  try {
    return words ? std::optional(withKeyOfToday(Base::fromJSON<Words>(*words))) : std::nullopt;
  } catch (const Base::JSONError&) {
    return std::nullopt;
  }
}

/// For whoever names no key: where their folder has none, the one with which plim ran last, or one in its own folder,
/// which is made by the first start.
Words withKey(Words arguments, const Base::Path& folder) {
  constexpr const char* name = "plim-spike.p12";
  const bool isNamed = std::ranges::find(arguments, "--identity") != arguments.end();
  if (isNamed || std::filesystem::exists(folder / name)) return arguments;
  const Words last = flags().value_or(Words());
  Words key;
  if (const auto identity = value("--identity", last); identity && std::filesystem::exists(*identity)) {
    key = {"--identity", *identity};
    if (const auto password = value("--password", last)) key.insert(key.end(), {"--password", *password});
  } else {
    const Base::Path file = PlimCore::PlimFolder::path() / name;
    key = {"--identity", std::filesystem::exists(ownKey()) || !std::filesystem::exists(file) ? ownKey() : file};
  }
  arguments.insert(arguments.begin(), key.begin(), key.end());
  return arguments;
}

/// It may hold a password: nobody else reads it.
void writeAgent(const std::string& executable, const Words& arguments) {
  const std::string folder = PlimCore::PlimFolder::path();
  Base::writeFile(agentFile(), System::PropertyList::text(
                                   HostService::propertyList({executable, arguments, log().string(), folder})));
}

/// Ends the agent, and starts it by the property list.
void load() {
  const PlimCore::Policy& policy = PlimCore::Policy::standard();
  const Base::Clock& clock = Base::monotonicClock();
  const double deadline = clock.now() + policy.serviceUnloadWait;
  auto works = [](const Words& words) {
    try {
      launchctl(words);
      return true;
    } catch (const Failed&) {
      return false;
    }
  };
  works({"bootout", target()});
  while (works({"print", target()}) && clock.now() < deadline) Base::pause(clock, policy.serviceUnloadPoll);
  const Words start = {"bootstrap", domain(), agentFile()};
  while (clock.now() < deadline) {
    if (works(start)) return;
    Base::pause(clock, policy.serviceUnloadPoll);
  }
  launchctl(start);
}

/// This process's own, without what says how it was started: the new host keeps it.
System::Environment cleanEnvironment() {
  System::Environment all = System::ownEnvironment();
  for (const char* name : {"XPC_SERVICE_NAME", "GIO_LAUNCHED_DESKTOP_FILE", "GIO_LAUNCHED_DESKTOP_FILE_PID"}) {
    all.erase(name);
  }
  return all;
}

/// Has a process of its own do that: this one may be the host that ends with the agent.
void loadAgain() {
  System::Pipe errors = System::Pipe::make();
  System::Child loader(System::Launch{.program = executable(),
                                      .arguments = {"service", std::string(loadWord)},
                                      .environment = cleanEnvironment(),
                                      .descriptors = {{2, errors.writing.get()}}});
  loader.letGo();
  errors.writing.close();
  std::string problem;
  std::vector<std::pair<Base::Descriptor, System::ChildOutput::Sink>> pipes;
  pipes.emplace_back(std::move(errors.reading), [&](std::string_view text) { problem += text; });
  System::ChildOutput(std::move(pipes)).follow(loader, System::Limit::in(longestLoad));
  if (const auto exit = loader.exit(); !exit || !exit->good()) {
    throw Failed(problem.empty() ? "The service was not loaded in time." : std::string(Base::trimmed(problem)));
  }
}

/// Makes the host's own key when it is to run with that and there is none; tells whether it did.
bool ensureIdentity(const Words& arguments) {
  const std::optional<std::string> identity = value("--identity", arguments);
  bool made = false;
  if (identity == ownKey().string()) {
    const std::string password = value("--password", arguments).value_or(PlimCore::Policy::standard().identityPassword);
    try {
      made = HostKey::ensure(ownKey(), password);
    } catch (const std::exception& error) {
      throw Failed(*identity + ": " + error.what());
    }
  }
  if (identity && !std::filesystem::exists(*identity)) {
    throw Failed(*identity + ": not found. Give --identity the host's p12 (scripts/spike-cert.sh makes one).");
  }
  return made;
}

/// Without the word behind a "--password".
std::string shown(const Words& program) {
  Words words;
  for (size_t i = 0; i < program.size(); i++) {
    if (i == 0 || program[i - 1] != "--password") words.push_back(program[i]);
  }
  return Base::joined(words, " ");
}

int showStatus() {
  if (!std::filesystem::exists(agentFile())) {
    fmt::print("not installed (plim-host service install)\n");
    return 0;
  }
  const HostService::Status status = ServiceCommands::status();
  fmt::print("installed: {}\n", agentFile().string());
  fmt::print("state: {}{}\n", status.state.value_or("not loaded"),
             status.pid ? ", pid " + std::to_string(*status.pid) : "");
  fmt::print("runs: {}\n", shown(program().value_or(Words())));
  fmt::print("log: {}\n", log().string());
  return 0;
}

/// Ends the process when work of agents or a question to the person would be lost.
void stopWhileInUse() {
  std::vector<PlimCore::OpenAsk> asks;
  try {
    asks = openAsksFile().read().value_or(asks);
  } catch (const std::exception&) {
    // Then nobody knows of any.
  }
  const double now = Base::systemWallClock().since1970();
  const PlimCore::Policy& policy = PlimCore::Policy::standard();
  if (auto waits = PlimCore::KeptTabs::restartWaits(BrowserFile::tabs(), now, policy)) fail(*waits);
  if (auto waits = PlimCore::OpenAsks::restartWaits(std::move(asks), now, policy)) fail(*waits);
}

void reloadAndNote() {
  try {
    reload();
    noteInLog("service reload: loaded again");
  } catch (const std::exception& error) {
    noteInLog("service reload: failed: " + std::string(error.what()));
    throw;
  }
}

}  // namespace

Base::Path agentFile() { return PlimCore::PlimFolder::path() / "app.plim.mac.plist"; }
Base::Path log() { return Base::PersonFolders::state() / "plim/host.log"; }
Base::Path ownKey() { return PlimCore::PlimFolder::path() / "host.p12"; }
Base::Path reopenMark() { return PlimCore::PlimFolder::path() / "setup-reopen"; }
Base::JSONFile<Words> flagsFile() { return PlimCore::PlimFolder::file<Words>("service.json"); }
Base::JSONFile<std::vector<PlimCore::OpenAsk>> openAsksFile() {
  return PlimCore::PlimFolder::file<std::vector<PlimCore::OpenAsk>>("open-asks.json");
}

int command(const Words& arguments) {
  const std::string what = arguments.empty() ? "" : arguments[0];
  const Words rest(arguments.begin() + (arguments.empty() ? 0 : 1), arguments.end());
  try {
    if (what != "install" && !rest.empty() && !(what == "restart" && rest == Words{"--now"})) fail(usage);
    if (what == "install") {
      fmt::print("{}\n", say(install(rest, std::filesystem::current_path()), PlimWords::Lang::en));
    } else if (what == "restart") {
      if (rest.empty()) stopWhileInUse();
      restart(false);
    } else if (what == "reload") {
      reloadAndNote();
    } else if (what == loadWord) {
      try {
        load();
        return 0;
      } catch (const std::exception& error) {
        fmt::print(stderr, "{}\n", error.what());
        return 1;
      }
    } else if (what == "uninstall") {
      fmt::print("{}\n", say(uninstall(), PlimWords::Lang::en));
    } else if (!what.empty()) {
      fail(usage);
    }
    return showStatus();
  } catch (const std::exception& error) {
    fail(error.what());
  }
}

PlimWords::Phrase install(const Words& flags, const std::string& folder) {
  const std::string program = executable();
  if (!HostService::isInApp(program)) {
    throw Failed(phrase("먼저 scripts/host-app.sh로 plim를 설치한 뒤, 앱 메뉴에서 열어 주세요."));
  }
  if (HostService::isMovedAside(program)) {
    throw Failed(
        phrase("plim가 내려받은 자리에서 열려 있어서, 다음 로그인 때 찾지 못해요. 먼저 제자리로 옮겨 주세요."));
  }
  const Words arguments = HostService::arguments(withKey(flags, folder), folder);
  const bool madeKey = ensureIdentity(arguments);
  try {
    for (const Base::Path& each : {agentFile().parent_path(), log().parent_path(), PlimCore::PlimFolder::path()}) {
      Base::makeFolders(each);
    }
    writeAgent(program, arguments);
    flagsFile().write(arguments);
  } catch (const std::exception& error) {
    throw Failed(agentFile().string() + ": " + error.what());
  }
  loadAgain();
  PlimWords::Phrase installed = phrase("plim-host가 로그인할 때 켜지고, 꺼지면 다시 켜져요. 기록: %@", log().string());
  return madeKey ? phrase("이 Mac의 호스트 키를 만들었어요: %@\n%@", ownKey().string(), std::move(installed))
                 : installed;
}

PlimWords::Phrase uninstall() {
  const bool runs = status().state.has_value();
  // The file goes first: the end of the agent may be the end of this process.
  std::error_code error;
  std::filesystem::remove(agentFile(), error);
  if (error) throw Failed(agentFile().string() + ": " + error.message());
  try {
    launchctl({"bootout", target()});
  } catch (const Failed&) {
    // It was not loaded.
  }
  return runs ? phrase("plim가 꺼졌고, 이제 로그인할 때 켜지지 않아요.")
              : phrase("plim-host가 이제 로그인할 때 켜지지 않아요.");
}

void quit() { launchctl({"stop", target()}); }

void reload() {
  const std::optional<Words> words = program();
  if (!words || words->empty()) throw notInstalled();
  try {
    const bool isThere = std::filesystem::exists(words->front());  // the home may have moved
    writeAgent(isThere ? words->front() : executable().string(), {words->begin() + 1, words->end()});
  } catch (const std::exception& error) {
    throw Failed(agentFile().string() + ": " + error.what());
  }
  loadAgain();
}

void restart(bool reopeningSetup) {
  if (reopeningSetup && isThisProcess()) {
    try {
      Base::writeFile(reopenMark(), "");
    } catch (const Base::FileError&) {
      // The window stays closed.
    }
  }
  if (!std::filesystem::exists(agentFile())) throw notInstalled();
  const std::optional<Base::JSON> list = installed();
  if (!list || !HostService::isStale(*list)) {
    launchctl({"kickstart", "-k", target()});
  } else {
    reload();
  }
}

Base::Task restartSoon(const PlimCore::Policy& policy) {
  return Base::Task("restart", [&policy] {
    if (!Base::pause(Base::monotonicClock(), policy.restartAnswerFlush)) return;
    try {
      restart(false);
    } catch (const std::exception& error) {
      logLine(std::string("restart: ") + error.what());
    }
  });
}

std::string launchctl(const Words& words) {
  const System::LoginAgent::Answer answer =
      System::LoginAgent(executable(), System::companion("plim-start")).launchctl(words);
  if (answer.status == 0) return answer.output;
  throw Failed("service " + (words.empty() ? "" : words[0]) + ": " + std::string(Base::trimmed(answer.output)));
}

std::string target() { return domain() + "/" + std::string(HostService::label); }

HostService::Status status() {
  try {
    return HostService::status(launchctl({"print", target()}));
  } catch (const Failed&) {
    return {};
  }
}

std::optional<Words> flags() {
  if (std::optional<Words> words = program()) {
    if (!words->empty()) words->erase(words->begin());
    return words;
  }
  try {
    const std::optional<Words> kept = flagsFile().read();
    return kept ? std::optional(withKeyOfToday(*kept)) : std::nullopt;
  } catch (const std::exception&) {
    return std::nullopt;
  }
}

bool isThisProcess() {
  const char* name = std::getenv("XPC_SERVICE_NAME");
  return name && name == HostService::label;
}

void noteInLog(const std::string& text) {
  const Base::Descriptor file(open(log().c_str(), O_WRONLY | O_APPEND | O_CLOEXEC));
  const std::string line = Base::Date::now().iso8601(true) + " " + text + "\n";
  if (file && write(file.get(), line.data(), line.size()) < 0) return;  // a note is worth no failure
}

std::optional<std::string> value(const std::string& name, const Words& arguments) {
  const auto found = std::ranges::find(arguments, name);
  if (found == arguments.end() || std::next(found) == arguments.end()) return std::nullopt;
  return *std::next(found);
}

}  // namespace plim_host::ServiceCommands
