#include "PlimBrowserEngine/Pipe/Chrome.h"

#include <signal.h>
#include <unistd.h>

#include <charconv>
#include <filesystem>

#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Settings/BrowserPolicy.h"

namespace PlimBrowserEngine {
namespace {

/// A browser that lost its host ends by itself. One that does not is ended, and what is left of its lock removed.
/// Throws BrowserUnavailable while the person works in it.
void free(const Base::Path& profile, ChromeHost& host, double patience) {
  const double until = Base::monotonicClock().now() + patience;
  const pid_t owner = ownerOf(profile);
  auto runs = [&] { return owner > 0 && kill(owner, 0) == 0 && host.isChrome(owner); };
  if (runs() && showsProfile(owner, profile)) {
    throw PlimCore::BrowserUnavailable(
        "the person still has a page of the plim browser open in its window on the screen; it can be used again once "
        "they have closed that window");
  }
  while (runs() && Base::monotonicClock().now() < until) Base::pause(Base::monotonicClock(), 0.05);
  if (runs()) kill(owner, SIGKILL);
  for (const char* each : {"SingletonLock", "SingletonSocket", "SingletonCookie"}) {
    std::error_code none;
    std::filesystem::remove(profile / each, none);
  }
}

/// Why one that has hardly begun is gone.
std::string endingOf(const std::optional<System::Exit>& exit) {
  if (!exit) return "it answers nothing";
  return (exit->bySignal ? "it ended at once, by signal " : "it ended at once, with status ") +
         std::to_string(exit->status);
}

/// What the same program calls itself to sites when a person sees it: they know the profile by that name too.
std::string nameToSites(std::string_view version) {
  return "Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/" +
         std::string(version.substr(0, version.find('.'))) + ".0.0.0 Safari/537.36";
}

std::vector<std::string> arguments(const Base::Path& profile, const ChromeHost::Program& program,
                                   const PlimCore::BrowserPolicy& policy, ChromeHost& host) {
  std::vector<std::string> all = {
      "--headless=new",
      "--remote-debugging-pipe",
      "--window-size=" + std::to_string(policy.browserViewportWidth) + "," +
          std::to_string(policy.browserViewportHeight + policy.browserWindowBar),
      "--no-startup-window",
      // Until a page or frame is drawn for the first time, presses on it would be dropped without a word.
      "--allow-pre-commit-input",
      "--disable-background-networking",
      "--disable-smooth-scrolling",
      "--disable-backgrounding-occluded-windows",
      "--disable-renderer-backgrounding",
      "--disable-background-timer-throttling",
      "--disable-features=Translate,MediaRouter,OptimizationHints,AutofillServerCommunication",
      "--mute-audio",
      // A page that wants to see the screen would wait for ever, and take no press until then: nobody sees the
      // question.
      "--use-fake-ui-for-media-stream=deny",
      "--no-pings",
      // Pages ask whether there is a mouse: without one their menus do not open.
      "--blink-settings=primaryHoverType=2,availableHoverTypes=2,primaryPointerType=4,availablePointerTypes=4",
  };
  const std::optional<PlimCore::ScreenShape> screen = host.screen();
  const int64_t width = screen ? screen->width : policy.browserViewportWidth,
                height = screen ? screen->height : policy.browserViewportHeight + policy.browserWindowBar;
  all.push_back("--screen-info={" + std::to_string(width) + "x" + std::to_string(height) + "}");
  if (program.version) all.push_back("--user-agent=" + nameToSites(*program.version));
  for (std::string& each : plainArguments(profile, host)) all.push_back(std::move(each));
  return all;
}

/// Our environment, but a link that other programs open, as one for mail, opens none: it would come up on the person's
/// desktop. Nor does it tell its pages to programs that read the screen: a person would hear them.
System::Environment closed(const Base::Path& folder) {
  Base::makeFolders(folder, 0700);
  for (const char* opener : {"xdg-open", "xdg-email"}) {
    std::error_code none;
    std::filesystem::create_symlink("/bin/false", folder / opener, none);
  }
  System::Environment all = System::ownEnvironment();
  all["PATH"] = folder.string() + ":" + all["PATH"];
  all["AT_SPI_BUS_ADDRESS"] = "disabled:";
  return all;
}

}  // namespace

std::vector<std::string> plainArguments(const Base::Path& profile, ChromeHost& host) {
  std::vector<std::string> all = {
      "--user-data-dir=" + profile.string(),
      "--no-first-run",
      "--no-default-browser-check",
      "--password-store=basic",  // a keyring would ask the person, and the first page would wait for it
      "--disable-component-update",
      "--disable-sync",
      "--disable-breakpad",
  };
  if (geteuid() == 0) all.push_back("--no-sandbox");  // it does not start otherwise
  for (std::string& each : host.extraArguments()) all.push_back(std::move(each));
  return all;
}

pid_t ownerOf(const Base::Path& profile) {
  // The browser's own lock names it.
  std::error_code none;
  const std::string target = std::filesystem::read_symlink(profile / "SingletonLock", none);
  const size_t dash = target.rfind('-');  // "<machine>-<process>"
  pid_t pid = 0;
  if (dash != std::string::npos) std::from_chars(target.data() + dash + 1, target.data() + target.size(), pid);
  return pid;
}

bool showsProfile(pid_t process, const Base::Path& profile) {
  if (process <= 0 || ownerOf(profile) != process) return false;
  const std::string line = Base::readFile("/proc/" + std::to_string(process) + "/cmdline").value_or("");
  return line.find("--user-data-dir=" + profile.string()) != std::string::npos &&
         line.find("--headless") == std::string::npos;
}

std::shared_ptr<Connection> Chrome::running() const {
  Base::Monitor::Hold hold(monitor_);
  return connection_ && connection_->open() ? connection_ : nullptr;
}

std::shared_ptr<Connection> Chrome::connection() {
  if (auto now = running()) return now;
  Base::Monitor::Hold hold(starting_);
  if (auto now = running()) return now;
  if (aside_) throw PlimCore::BrowserUnavailable("the person has the plim browser now");
  end();
  start();
  return running();
}

ChromeHost::Program Chrome::prepare() {
  const PlimCore::BrowserPolicy& policy = services_.policy;
  const ChromeHost::Program program = services_.host.executable(policy);
  const Base::Path folder = profile();
  Base::makeFolders(folder, 0700);
  // "browser.lock" is that of the settings in browser.json, and this one is held for long.
  if (!profileLock_) profileLock_ = Base::FileLock::ifFree(services_.folder / "browser-profile.lock");
  if (!profileLock_) throw PlimCore::BrowserUnavailable("another plim host has the plim browser");
  free(folder, services_.host, policy.browserLaunchTimeout / 2);
  services_.host.beforeStart(folder, policy);
  return program;
}

ChromeHost::Program Chrome::stepAside() {
  Base::Monitor::Hold hold(starting_);
  end();
  const ChromeHost::Program program = prepare();
  aside_ = true;
  return program;
}

void Chrome::comeBack() {
  Base::Monitor::Hold hold(starting_);
  aside_ = false;
}

void Chrome::start() {
  const PlimCore::BrowserPolicy& policy = services_.policy;
  const ChromeHost::Program program = prepare();
  System::Pipe commands = System::Pipe::make(), answers = System::Pipe::make();
  try {
    child_ = std::make_unique<System::Child>(
        System::Launch{.program = program.path,
                       .arguments = arguments(profile(), program, policy, services_.host),
                       .environment = closed(profile() / "openers"),
                       .folder = {},
                       .descriptors = {{3, commands.reading.get()}, {4, answers.writing.get()}}});
  } catch (const System::ProcessError& error) {
    throw PlimCore::BrowserUnavailable(error.what());
  }
  commands.reading.close();
  answers.writing.close();
  auto made = std::make_shared<Connection>(std::move(answers.reading), std::move(commands.writing), hooks_.events);
  try {
    made->call("Browser.getVersion", {}, "", policy.browserLaunchTimeout);
    hooks_.started(*made);
  } catch (const PlimCore::AgentError& error) {
    constexpr double moment = 1;  // between the end of its pipe and its own
    // What cannot be written to it tells of its end before what is read does.
    const bool hasEnded = !made->open() || dynamic_cast<const PlimCore::BrowserQuit*>(&error);
    const std::string why = hasEnded ? endingOf(child_->wait(System::Limit::in(moment))) : error.what();
    made.reset();
    end();
    throw PlimCore::BrowserUnavailable("the plim browser did not start: " + why);
  }
  services_.log("started " + program.path + ", process " + std::to_string(child_->pid()));
  Base::Monitor::Hold hold(monitor_);
  connection_ = std::move(made);
}

void Chrome::end() {
  std::shared_ptr<Connection> last;
  {
    Base::Monitor::Hold hold(monitor_);
    last = std::move(connection_);
  }
  if (last && last->open()) {
    try {
      last->call("Browser.close", {}, "", 2);
    } catch (const PlimCore::AgentError&) {
      // It may be gone before it answers.
    }
  }
  if (last) last->end();
  last.reset();
  if (!child_) return;
  constexpr double patience = 5, grace = 2;
  if (!child_->wait(System::Limit{.clock = &Base::monotonicClock(),
                                  .moment = Base::monotonicClock().now() + patience,
                                  .stop = std::stop_token()})) {
    child_->end(grace);
  }
  child_.reset();
  std::error_code none;
  std::filesystem::remove_all(profile() / "Default/Sessions", none);  // it holds what was sent to sites, in the clear
}

void Chrome::quit() {
  Base::Monitor::Hold hold(starting_);
  end();
  profileLock_.reset();
}

}  // namespace PlimBrowserEngine
