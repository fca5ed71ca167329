#include "plim-host/Start/Setup.h"

#include <unistd.h>

#include <filesystem>

#include "Base/Text/Text.h"
#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Input/Input.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Devices/PairingStore.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Person/OwnLanguage.h"
#include "PlimHost/Service/HostService.h"
#include "PlimHost/Service/ServiceCommands.h"
#include "PlimHost/Windows/OwnProgram.h"
#include "plim-host/Loop/HostDesktop.h"
#include "plim-host/OwnWindows/HostWindows.h"
#include "plim-host/Start/Doorbell.h"

namespace plim_host {
namespace {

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

/// The person opened the application before, and its window still stands alone; then it comes to the front.
bool isOpenAlready(Desktop::Windows& windows) {
  for (const Desktop::Window& each : windows.windows(false)) {
    if (each.layer != 0 || each.pid == getpid() || !isOurs(each.pid)) continue;
    const std::string line = Base::readFile("/proc/" + std::to_string(each.pid) + "/cmdline").value_or("");
    const std::vector<std::string_view> words = Base::split(line, '\0');
    const bool isAlone = words.size() < 2 ? HostService::isInApp(words.empty() ? "" : words[0]) : words[1] == "open";
    if (isAlone) return windows.raise(each.number) == Desktop::Code::ok;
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
    hold.wait(clock, clock.now() + services_.policy.setupRefresh, [&] { return !isOpen_ || !pressed_.empty(); });
    if (!isOpen_) return;
    if (!pressed_.empty()) {
      const SetupStep step = pressed_.front();
      pressed_.pop_front();
      hold.away([&] { press(step); });
    }
    hold.away([&] { look(); });
  }
}

/// A machine that never had plim: the host starts now and at each login, and the code for the phone comes up.
void Setup::begin() {
  if (state_.service || state_.devices > 0) return;
  toggleService();
  look();
  if (state_.service && Base::pause(Base::monotonicClock(), services_.policy.setupQRDelay)) pair();
}

void Setup::press(SetupStep step) {
  if (step == SetupStep::service) toggleService();
  if (step == SetupStep::phone) pair();
}

void Setup::toggleService() {
  try {
    state_.note = state_.service ? ServiceCommands::uninstall()
                                 : ServiceCommands::install(hostFlags(), PlimCore::PlimFolder::path());
  } catch (const std::exception& error) {
    state_.note = error.what();
  }
}

void Setup::pair() {
  try {
    pairing_.open(hostFlags());
  } catch (const std::exception& error) {
    state_.note = std::string("QR: ") + error.what();
  }
}

void Setup::look() {
  state_.screen = services_.desktop.input->allowed();
  state_.input = services_.desktop.accessibility->trusted();
  state_.service = std::filesystem::exists(ServiceCommands::agentFile());
  state_.devices = pairedDevices();
  SetupPage page = setupPage(state_, services_.lang);
  if (shown_ == page) return;
  auto pressed = [this](size_t step) {
    Base::Monitor::Hold hold(monitor_);
    pressed_.push_back(SetupStep(step));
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
  const PlimCore::Policy& policy = PlimCore::Policy::standard();
  HostDesktop desktop(policy);
  if (isOpenAlready(*desktop.windows) || Doorbell::opened()) return 0;
  if (desktop.windows->displays().empty()) fail("there is no display to show the set-up window on");
  try {
    const std::unique_ptr<HostWindows> windows = HostWindows::open();
    Setup setup({policy, desktop, windows->guideWindows(), ownLanguage(), [&] { windows->end(); }});
    setup.open();
    windows->run();
    return 0;
  } catch (const std::exception& error) {
    fail(error.what());
  }
}

}  // namespace plim_host
