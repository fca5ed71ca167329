#include "plim-host/Devices/ConnectedReads.h"

#include "Base/Threads/Monitor.h"
#include "PlimCore/Person/PromptDesk.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Reader/Prompts.h"
#include "plim-host/Devices/Cards.h"
#include "plim-host/Devices/DeviceNews.h"
#include "plim-host/Loop/DesktopShown.h"
#include "plim-host/Loop/DeviceScreen.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostDesktop.h"

namespace plim_host {
namespace {

/// Reads at once and then with so many seconds in between, until the task is stopped.
void repeat(double interval, const std::function<void()>& read) {
  do {
    read();
  } while (Base::pause(Base::monotonicClock(), interval));
}

void readPointer(const ConnectedReads::Services& services, const Post& post) {
  PointerSampler sampler(*services.desktop.input, *services.desktop.capture);
  const Base::Clock& clock = Base::monotonicClock();
  // A device takes a longer silence for a lost link; while nothing moves there is nothing else to tell it.
  const double atRest = services.policy.lossAfterSilence / 10;
  constexpr double restAfter = 1;
  std::optional<Desktop::Point> last;
  double moved = clock.now();
  do {
    const std::optional<PointerSampler::Sample> sample = sampler.sample();
    if (sample && (sample->shape || last != sample->location)) {
      last = sample->location;
      moved = clock.now();
    }
    post(tick(sample));
  } while (Base::pause(clock, clock.now() - moved < restAfter ? services.policy.tickInterval : atRest));
}

void readWindows(const ConnectedReads::Services& services, const Post& post) {
  const PlimCore::Policy& policy = services.policy;
  HostDesktop& desktop = services.desktop;
  std::optional<double> pictured;
  repeat(policy.windowListInterval, [&] {
    std::vector<Desktop::Display> displays = desktop.windows->displays();
    const std::vector<CatalogWindow> windows = WindowCatalog::read(*desktop.windows, *desktop.apps, policy);
    post(windowsRead(windows, std::move(displays)));
    const double now = Base::monotonicClock().now();
    if (pictured && now - *pictured < policy.thumbnailInterval) return;
    pictured = now;
    for (const CatalogWindow& window : windows) {
      if (Base::currentStop().stop_requested()) return;
      auto picture = WindowPictures::thumbnail(*desktop.capture, window.id, static_cast<int>(policy.thumbnailSide));
      if (picture) post(windowPictured({window.id, std::move(*picture)}));
    }
  });
}

void readPrompts(const ConnectedReads::Services& services, const Post& post) {
  repeat(services.policy.promptInterval, [&] {
    std::vector<PlimCore::PersonPrompt> all = prompts(services.reader);
    // A device cannot see it, and wonders why its taps do nothing.
    if (services.screen) {
      if (auto own = ownPrompt(*services.desktop.windows, services.screen->inTheWay(), services.language)) {
        all.push_back(std::move(*own));
      }
    }
    post(promptsRead(std::move(all)));
  });
}

}  // namespace

ConnectedReads::ConnectedReads(const Services& services, const Post& post)
    : pointer_("plim.pointer", [=] { readPointer(services, post); }),
      windows_("plim.windows", [=] { readWindows(services, post); }),
      clipboard_(*services.desktop.clipboard, services.policy, [=](const std::string& text) { post(copied(text)); }),
      prompts_("plim.prompts", [=] { readPrompts(services, post); }) {}

void startReads(Host& host) {
  if (host.reads) return;
  // This device has heard nothing yet.
  host.desktopShown.windowList = {};
  host.desk.clear();
  host.desktopShown.thumbnails.clear();
  host.reads = std::make_shared<ConnectedReads>(
      ConnectedReads::Services{host.policy, host.desktop, host.reader, host.screen, host.language}, host.post);
}

void endReads(Host& host) {
  if (host.reads) host.work.start([reads = std::exchange(host.reads, nullptr)]() mutable { reads.reset(); });
}

}  // namespace plim_host
