#include "plim-host/Updates/Updates.h"

#include <fmt/format.h>

#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Service/ServiceCommands.h"
#include "PlimHost/Updates/AppUpdater.h"
#include "PlimHost/Updates/UpdateFile.h"
#include "PlimMCP/Approval/PhoneConfirmer.h"
#include "plim-host/Loop/AgentSeen.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/UpdateWatch.h"

namespace plim_host {
namespace {

namespace MacUpdate = PlimCore::MacUpdate;
using MacUpdate::Release;

Base::Path folder() { return PlimCore::PlimFolder::path() / "update"; }

/// News of an update changes what is known, and may make something due.
template <class Change>
Event updateNews(Change change) {
  return {"update", [change = std::move(change)](Host& host) {
            change(host.update);
            updateStep(host);
          }};
}

Event found(Release release) {
  return updateNews([release = std::move(release)](UpdateWatch& watch) {
    watch.looking = false;
    watch.lookProblem.clear();
    if (!watch.latest || watch.latest->build != release.build) {
      logLine(fmt::format("update: newest is build {} ({})", release.build, release.commit.value_or("?")));
    }
    watch.latest = release;
  });
}

Event lookFailed(std::string text) {
  return updateNews([text = std::move(text)](UpdateWatch& watch) {
    watch.looking = false;
    if (watch.lookProblem != text) logLine("update: " + text);
    watch.lookProblem = text;
  });
}

Event prepared(int64_t build, AppBundle application) {
  return updateNews([=](UpdateWatch& watch) {
    const std::string took =
        watch.since ? fmt::format(" in {} s", int64_t(Base::monotonicClock().now() - *watch.since)) : "";
    logLine(fmt::format("update: build {} downloaded and checked{}", build, took));
    watch.ready = {build, application};
    watch.working = false;
  });
}

Event failed(int64_t build, std::string text) {
  return updateNews([=, text = std::move(text)](UpdateWatch& watch) {
    logLine(fmt::format("update: build {}: {}", build, text));
    watch.working = watch.asked = false;
    watch.ready.reset();  // whatever is wrong with it, the next try begins anew
    watch.failedBuild = build;
    watch.problem = text;
  });
}

bool isBusy(const Host& host) {
  const PlimCore::Policy& policy = host.policy;
  if (!host.clients.empty()) return true;
  if (host.lastAgent && Base::monotonicClock().now() - host.lastAgent->at < policy.updateQuietAfterAgent) return true;
  return PlimCore::KeptTabs::restartWaits(host.update.tabs(), Base::Date::now().since1970, policy).has_value();
}

void lookForRelease(Host& host) {
  UpdateWatch& watch = host.update;
  watch.lastLooked = Base::monotonicClock().now();
  watch.lookAsked = false;
  watch.looking = host.work.start([&policy = host.policy, updater = watch.updater, post = host.post] {
    try {
      post(found(updater->latest(policy.macReleases, policy.updateLookTimeout)));
    } catch (const std::exception& error) {
      post(lookFailed(error.what()));
    }
  });
}

void prepare(Host& host) {
  UpdateWatch& watch = host.update;
  const Release release = *watch.latest;
  watch.since = Base::monotonicClock().now();
  logLine(fmt::format("update: downloading build {}", release.build));
  watch.working = host.work.start([=, &policy = host.policy, updater = watch.updater, post = host.post] {
    try {
      post(prepared(release.build, updater->prepare(release, folder(), policy.updateDownloadLimit)));
    } catch (const std::exception& error) {
      post(failed(release.build, error.what()));
    }
  });
}

void install(Host& host) {
  UpdateWatch& watch = host.update;
  watch.working = host.work.start([ready = *watch.ready, updater = watch.updater, post = host.post] {
    const AppBundle& own = *AppBundle::own();
    try {
      updater->install(ready.application, own);
      logLine(fmt::format("update: build {} installed over {}; restarting on it", ready.build, own.path.string()));
      ServiceCommands::restart(false);
    } catch (const std::exception& error) {
      post(failed(ready.build, error.what()));
    }
  });
}

void tickAfter(Host& host, double seconds) {
  host.update.tick = host.timer.after(seconds, [post = host.post] {
    post({"update", [](Host& host) {
            tickAfter(host, host.policy.updateTick);
            updateStep(host);
          }});
  });
}

}  // namespace

std::optional<int64_t> updatedBuild() {
  static const std::optional<int64_t> build =
      AppBundle::own() && ServiceCommands::isThisProcess() ? AppBundle::own()->build() : std::nullopt;
  return build;
}

void beginUpdates(Host& host) {
  if (!updatedBuild()) return;
  logLine(fmt::format("plim.app build {} at {}; updates {}", *updatedBuild(), AppBundle::own()->path.string(),
                      Base::textOf(UpdateFile::read().mode())));
  std::error_code none;
  std::filesystem::remove_all(folder(), none);
  tickAfter(host, host.policy.updateFirstLook);
}

void updateStep(Host& host) {
  if (!updatedBuild()) return;
  UpdateWatch& watch = host.update;
  const MacUpdate::Mode mode = UpdateFile::read().mode();
  const bool isDue = watch.lookAsked || MacUpdate::looks(mode, watch.lastLooked, Base::monotonicClock().now(),
                                                         host.policy.updateLookEvery);
  if (!watch.looking && isDue) lookForRelease(host);
  // Whoever asks for an update gets the newest.
  if (watch.working || !watch.latest || (watch.asked && watch.looking)) return;
  const int64_t build = watch.latest->build;
  const bool isReady = watch.ready && watch.ready->build == build;
  const bool isHeld = isReady && MacUpdate::waitsForAnswers(watch.asking, host.confirmer.desk().hasCards(),
                                                            Base::monotonicClock().now());
  switch (MacUpdate::next({.running = updatedBuild(),
                           .latest = build,
                           .ready = isReady,
                           .mode = mode,
                           .busy = isHeld || isBusy(host),
                           .asked = watch.asked,
                           .failed = watch.failedBuild == build})) {
    case MacUpdate::Next::nothing:
      return;
    case MacUpdate::Next::prepare:
      return prepare(host);
    case MacUpdate::Next::install:
      return install(host);
  }
}

}  // namespace plim_host
