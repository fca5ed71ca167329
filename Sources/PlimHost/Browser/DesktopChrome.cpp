#include "PlimHost/Browser/DesktopChrome.h"

#include <algorithm>
#include <filesystem>
#include <iterator>

#include "Base/JSON/JSON.h"
#include "Base/Text/Text.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Picture.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Outline/ShotVeil.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Browser/SessionCookieFile.h"
#include "PlimHost/Capture/ShotReader.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Windows/WindowCatalog.h"

namespace plim_host {
namespace {

/// A browser forgets its session cookies when its last window closes, unless it is to go on with its pages at the next
/// start. This one is, and then finds none of them.
void outlastWindow(const Base::Path& profile) {
  const Base::Path folder = profile / "Default", file = folder / "Preferences";
  std::error_code none;
  std::filesystem::remove_all(folder / "Sessions", none);
  constexpr std::string_view session = "session", atStart = "restore_on_startup";
  constexpr int64_t goOn = 1;
  try {
    const std::optional<std::string> text = Base::readFile(file);
    const Base::JSON now = text ? Base::JSON::parse(*text) : Base::JSON(Base::JSON::Object());
    if (!now.object()) return;
    const Base::JSON* its = now[session];
    if (its && its->wholeAt(atStart) == goOn) return;
    Base::JSON::Object all = *now.object(), changed = its && its->object() ? *its->object() : Base::JSON::Object();
    changed[atStart] = goOn;
    all[session] = std::move(changed);
    Base::makeFolders(folder, 0700);
    Base::writeFile(file, Base::JSON(std::move(all)).encoded({.exactWholes = true}));
  } catch (const std::exception& error) {
    logLine(std::string("browser: sign-ins may end with its window: ") + error.what());
  }
}

}  // namespace

DesktopChrome::Program DesktopChrome::executable(const PlimCore::BrowserPolicy& policy) {
  if (auto found = apps_.browser(policy.browserApps)) return {found->path, found->version};
  throw PlimCore::BrowserUnavailable("no Chrome installed; install Google Chrome (or Chrome for Testing: " +
                                     Base::joined(policy.browserApps, ", ") + ")");
}

std::optional<PlimCore::ScreenShape> DesktopChrome::screen() {
  std::vector<Desktop::Display> displays = windows_.displays();
  if (displays.empty()) return std::nullopt;
  const Desktop::Rectangle &frame = displays.front().frame, &visible = displays.front().visible;
  auto whole = [](double length) { return static_cast<int64_t>(length); };
  return PlimCore::ScreenShape{.width = whole(frame.width),
                               .height = whole(frame.height),
                               .top = whole(visible.y - frame.y),
                               .left = whole(visible.x - frame.x),
                               .bottom = whole(frame.bottom() - visible.bottom()),
                               .right = whole(frame.right() - visible.right())};
}

bool DesktopChrome::isChrome(pid_t pid) {
  std::error_code none;
  std::string program = std::filesystem::read_symlink("/proc/" + std::to_string(pid) + "/exe", none);
  auto browser = apps_.browser(policy_.browserApps);
  return browser && !program.empty() && program.starts_with(browser->folder + "/");
}

void DesktopChrome::beforeStart(const Base::Path& profile, const PlimCore::BrowserPolicy&) {
  SessionCookieFile::keep(profile, policy_);
  outlastWindow(profile);
}

void DesktopChrome::bringToFront(pid_t pid) { apps_.activate(pid); }

bool DesktopChrome::askToQuit(pid_t pid) { return !apps_.askToQuit({.pid = pid}); }

std::optional<uint32_t> DesktopChrome::window(pid_t pid) {
  for (const CatalogWindow& each : WindowCatalog::read(windows_, apps_, policy_)) {
    if (each.pid == pid) return each.id;
  }
  return std::nullopt;
}

ReadingPainter::Covered ReadingPainter::covered(const std::string& png, const Known& known,
                                                const PlimCore::TextPlace& at, const PlimCore::BrowserPolicy& policy,
                                                const PlimCore::SecretFilter& filter) {
  auto unreadable = [] { return PlimCore::AgentError("could not make a PNG"); };
  std::optional<Desktop::Picture> picture = Desktop::Picture::decoded(png);
  if (!picture) throw unreadable();
  std::vector<PlimCore::AXNode::Rect> boxes = known(picture->width(), picture->height());
  const auto here = [&](const Desktop::Rectangle&) { return ShotReader::Shown{at}; };
  std::ranges::copy(ShotReader::secrets(reader_, *picture, filter, policy.agentShotReadPad, here),
                    std::back_inserter(boxes));
  if (boxes.empty()) return {png, picture->width(), picture->height(), 0};
  for (const auto& box : boxes) picture->fill({box.x, box.y, box.width, box.height}, {});
  std::optional<std::string> covered = picture->png();
  if (!covered) throw unreadable();
  return {std::move(*covered), picture->width(), picture->height(),
          static_cast<int64_t>(PlimCore::ShotVeil::distinct(boxes))};
}

}  // namespace plim_host
