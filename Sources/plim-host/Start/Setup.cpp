#include "plim-host/Start/Setup.h"

#include <signal.h>
#include <unistd.h>

#include <filesystem>

#include "Base/Text/Text.h"
#include "Base/Threads/Within.h"
#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Clipboard/Clipboard.h"
#include "Desktop/Input/Input.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Devices/PairingStore.h"
#include "PlimHost/Door/RelayDoor.h"
#include "PlimHost/Door/RemoteDoorFile.h"
#include "PlimHost/Launch/LaunchFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Person/OwnLanguage.h"
#include "PlimHost/Service/HostService.h"
#include "PlimHost/Service/ServiceCommands.h"
#include "PlimHost/Service/ServicesFile.h"
#include "PlimHost/Updates/AppBundle.h"
#include "PlimHost/Updates/AppPlace.h"
#include "PlimHost/Windows/OwnProgram.h"
#include "plim-host/Loop/HostDesktop.h"
#include "plim-host/OwnWindows/ExitWatch.h"
#include "plim-host/OwnWindows/HostWindows.h"
#include "plim-host/Start/Doorbell.h"
#include "plim-host/Start/OneHost.h"

namespace plim_host {
namespace {

using PlimWords::phrase;
using PlimWords::whyOf;

constexpr double longestOpening = 5;  // until the set-up window shows
constexpr double longestStart = 20;   // until a host that was started shows itself
constexpr double longestEnd = 20;     // until one that was asked to end has

size_t pairedDevices() {
  try {
    return PairingStore::devices().size();
  } catch (const std::exception&) {
    return 0;
  }
}

std::vector<std::string> hostFlags() {
  return ServiceCommands::flags().value_or(
      std::vector<std::string>{"--identity", ServiceCommands::ownKey(), "--rendezvous", "--path-layer"});
}

/// For a host that goes on in the place of one with those flags: phones know its key and port.
std::vector<std::string> flagsInPlaceOf(const std::vector<std::string>& others) {
  std::vector<std::string> flags = {"--rendezvous", "--path-layer"};
  for (const char* name : {"--identity", "--password", "--port"}) {
    const std::optional<std::string> value = ServiceCommands::value(name, others);
    const bool isPath = value && std::string_view(name) == "--identity";
    if (value) flags.insert(flags.end(), {name, isPath ? std::filesystem::absolute(*value).string() : *value});
  }
  return flags;
}

/// The installed host that the person quit, or whose panel they had switched off, starts and shows itself.
bool wakeHost() {
  if (!AppBundle::own() || !std::filesystem::exists(ServiceCommands::agentFile())) return false;
  const bool isHidden = !LaunchFile::nextState(PlimCore::LaunchSwitch::menuBar);
  const bool runs = ServiceCommands::status().state.has_value();
  if (runs && !isHidden) return false;
  try {
    if (isHidden) LaunchFile::save(PlimCore::LaunchSwitch::menuBar, true);
    runs ? ServiceCommands::restart(false) : ServiceCommands::reload();
  } catch (const std::exception& error) {
    logLine(std::string("plim was not started again: ") + error.what());
    return false;
  }
  return Base::within(longestStart, 0.1, Doorbell::opened);
}

/// Missing where the door's services are not set up.
std::optional<SetupState::Door> doorOf(const PlimCore::Policy& policy) {
  if (!RelayDoor::missingService(policy).empty()) return std::nullopt;
  const RemoteDoorFile::State state = RemoteDoorFile::load().value_or(RemoteDoorFile::State());
  return SetupState::Door{.service = policy.serviceDomain,
                          .on = LaunchFile::nextState(PlimCore::LaunchSwitch::mcpRelay),
                          .url = state.url,
                          .problem = state.problem};
}

/// The person opened the application before, and its window still stands alone; then it comes to the front, and so does
/// the panel of the host that runs by now.
bool isOpenAlready(Desktop::Windows& windows) {
  for (const Desktop::Window& each : windows.windows(false)) {
    if (each.layer != 0 || each.pid == getpid() || !isHost(each.pid)) continue;
    const std::string line = Base::readFile("/proc/" + std::to_string(each.pid) + "/cmdline").value_or("");
    const std::vector<std::string_view> words = Base::split(line, '\0');
    const bool isAlone = words.size() < 2 ? HostService::isInApp(words.empty() ? "" : words[0]) : words[1] == "open";
    if (!isAlone) continue;
    const bool isRaised = windows.raise(each.number) == Desktop::Code::ok;
    if (isRaised) Doorbell::panel();
    return isRaised;
  }
  return false;
}

}  // namespace

void Setup::open() {
  {
    Base::Monitor::Hold hold(monitor_);
    if (std::exchange(isOpen_, true)) return services_.windows.setupToFront();
  }
  task_ = Base::Task("plim.setup", [this] { run(); });
}

void Setup::run() {
  const Base::Clock& clock = Base::monotonicClock();
  state_ = {};
  shown_.reset();
  look();
  begin();
  Base::Monitor::Hold hold(monitor_);
  while (isOpen_ && !Base::currentStop().stop_requested()) {
    hold.wait(clock, clock.now() + services_.policy.setupRefresh,
              [&]() HOLDING(monitor_) { return !isOpen_ || !pressed_.empty(); });
    if (!isOpen_) return;
    if (!pressed_.empty()) {
      const auto [step, also] = pressed_.front();
      pressed_.pop_front();
      hold.away([&] { press(step, also); });
    }
    hold.away([&] { look(); });
  }
}

/// A machine that never had plim: the host starts now and at each login, and the code for the phone comes up.
void Setup::begin() {
  const bool isKnown = state_.devices > 0 || ServiceCommands::flags() || state_.byHand != SetupState::ByHand::none;
  if (state_.service || isKnown || state_.movedAside) return;
  // Whoever turned it off before keeps it off.
  if (state_.door && !LaunchFile::problem() && !LaunchFile::all().contains("mcpRelay")) turnOnDoor();
  toggleService();
  look();
  if (!state_.service) return;
  {
    const Base::Clock& clock = Base::monotonicClock();
    Base::Monitor::Hold hold(monitor_);
    hold.wait(clock, clock.now() + services_.policy.setupQRDelay, [&]() HOLDING(monitor_) { return !isOpen_; });
    if (!isOpen_ || Base::currentStop().stop_requested()) return;
  }
  pair();
}

void Setup::press(SetupStep step, bool also) {
  if (step == SetupStep::move) moveToItsPlace();
  if (step == SetupStep::service) toggleService();
  if (step == SetupStep::phone) pair();
  if (step == SetupStep::door) pressDoor(also);
}

void Setup::moveToItsPlace() {
  try {
    const Base::Path target = AppPlace::destination();
    AppPlace::copy(AppBundle::own()->path, target);
    AppPlace::reopen(target, getpid());
  } catch (const AppPlace::Failed& error) {
    state_.note = say(phrase("옮기지 못했어요: %@", whyOf(error)), services_.lang);
    return;
  }
  close();
}

void Setup::pressDoor(bool also) {
  auto said = [&](const PlimWords::Phrase& phrase) { return say(phrase, services_.lang); };
  const SetupState::Door& door = *state_.door;
  if (also && door.url) {
    services_.desktop.clipboard->setText(*door.url);
    state_.note = said(phrase(
        "주소를 복사했어요. Claude는 설정 > 커넥터 > 사용자 지정 커넥터 추가에, ChatGPT는 개발자 모드에서 새 앱의 서버 "
        "URL에(인증은 OAuth) 붙여 넣고, 폰에 뜨는 카드에서 허락하면 끝이에요."));
  } else if (door.url) {
    const auto problem = services_.desktop.apps->openAddress(*connectorLink(*door.url), std::nullopt);
    state_.note = problem ? *problem : said(phrase("Claude에서 추가를 누르고, 폰에 뜨는 카드에서 허락하면 끝이에요."));
  } else if (door.on) {
    restartService();
  } else {
    turnOnDoor();
    if (state_.door->on) restartService();
  }
}

void Setup::turnOnDoor() {
  try {
    LaunchFile::save(PlimCore::LaunchSwitch::mcpRelay, true);
    state_.door->on = true;
  } catch (const std::exception& error) {
    state_.note = say(phrase("원격 문을 켜지 못했어요: %@", whyOf(error)), services_.lang);
  }
}

void Setup::restartService() {
  try {
    ServiceCommands::restart(true);
    state_.note = say(phrase("plim를 다시 시작했어요. 문이 열리면 여기에 주소가 나와요."), services_.lang);
  } catch (const std::exception& error) {
    state_.note = say(phrase("plim를 다시 시작하지 못했어요: %@", whyOf(error)), services_.lang);
  }
}

void Setup::toggleService() {
  try {
    if (state_.byHand == SetupState::ByHand::other) return takeOver();
    state_.note = say(state_.service ? ServiceCommands::uninstall()
                                     : ServiceCommands::install(hostFlags(), PlimCore::PlimFolder::path()),
                      services_.lang);
  } catch (const std::exception& error) {
    state_.note = say(whyOf(error), services_.lang);
  }
}

void Setup::takeOver() {
  std::vector<std::string> flags = ServiceCommands::flags().value_or(flagsInPlaceOf(flagsOfHost()));
  if (const std::optional<pid_t> host = hostByHand()) kill(*host, SIGTERM);
  if (!Base::within(longestEnd, 0.1, [] { return !hostByHand(); })) {
    throw ServiceCommands::Failed(phrase("터미널의 plim가 꺼지지 않아요. 거기서 Ctrl+C를 눌러 주세요."));
  }
  state_.note = say(ServiceCommands::install(flags, PlimCore::PlimFolder::path()), services_.lang);
}

void Setup::pair() {
  try {
    const bool byHand = state_.byHand != SetupState::ByHand::none;
    pairing_.open(byHand ? std::vector<std::string>() : hostFlags());  // the window finds those of a host that runs
  } catch (const std::exception& error) {
    state_.note = "QR: " + say(whyOf(error), services_.lang);
  }
}

void Setup::look() {
  state_.movedAside =
      services_.mayMove && AppBundle::own() && HostService::isMovedAside(AppBundle::own()->path.string() + "/");
  state_.screen = services_.desktop.input->allowed();
  state_.input = services_.desktop.accessibility->trusted();
  state_.service = std::filesystem::exists(ServiceCommands::agentFile());
  const std::optional<pid_t> byHand = hostByHand();
  using enum SetupState::ByHand;
  state_.byHand = !byHand ? none : *byHand == getpid() || !AppBundle::own() ? own : other;
  state_.failing.reset();
  if (state_.service && ServiceCommands::status().state == "waiting") state_.failing = ServiceCommands::log();
  state_.devices = pairedDevices();
  state_.door = doorOf(services_.policy);
  SetupPage page = setupPage(state_, services_.lang);
  if (shown_ == page) return;
  if (shown_) {
    services_.windows.setupChanged(page);
    shown_ = std::move(page);
    return;
  }
  auto pressed = [this, first = firstStep(state_)](size_t step, bool also) {
    Base::Monitor::Hold hold(monitor_);
    pressed_.emplace_back(SetupStep(static_cast<size_t>(first) + step), also);
    hold.changed();
  };
  services_.windows.setup(page, pressed, [this] { close(); });
  shown_ = std::move(page);
}

void Setup::close() {
  {
    Base::Monitor::Hold hold(monitor_);
    isOpen_ = false;
    pressed_.clear();
    hold.changed();
  }
  services_.closed();
}

int openApplication(const std::vector<std::string>& arguments) {
  if (!arguments.empty()) {
    if (Doorbell::address(arguments.front())) return 0;
    fail("no host runs that could open " + arguments.front());
  }
  const ServicesFile::Outside outside = ServicesFile::load();
  const PlimCore::Policy& policy = outside.settings;
  HostDesktop desktop(policy);
  // Another opening may be about to show its window.
  const Base::Clock& clock = Base::monotonicClock();
  const double deadline = clock.now() + longestOpening;
  std::optional<Base::FileLock> alone;
  while (!(alone = Base::FileLock::ifFree(PlimCore::PlimFolder::path() / "setup.lock")) && clock.now() < deadline) {
    if (isOpenAlready(*desktop.windows)) return 0;
    Base::pause(clock, 0.1);
  }
  if (isOpenAlready(*desktop.windows)) return 0;
  // One that runs in a terminal can be taken over here.
  const bool takesOver = AppBundle::own() && hostByHand();
  if (!takesOver && (Doorbell::opened() || wakeHost())) return 0;
  if (desktop.windows->displays().empty()) fail("there is no display to show the set-up window on");
  try {
    const std::unique_ptr<HostWindows> windows = HostWindows::open();
    Setup setup({policy, desktop, windows->guideWindows(), ownLanguage(), [&] { windows->end(); }, true});
    setup.open();
    const ExitWatch displayGone([] {});
    windows->run();
    return 0;
  } catch (const std::exception& error) {
    fail(error.what());
  }
}

}  // namespace plim_host
