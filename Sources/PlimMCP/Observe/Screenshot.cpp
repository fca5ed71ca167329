#include "PlimMCP/Observe/Screenshot.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "Base/Text/Text.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Outline/IDRun.h"
#include "PlimCore/Outline/ShotVeil.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Runner/Observer.h"
#include "PlimMCP/Tools/ToolArguments.h"

namespace PlimMCP {

using Rect = PlimCore::AXNode::Rect;

namespace {

/// The number of a window or display; nothing when the argument is no number.
std::optional<uint32_t> numberOf(std::string_view key, const JSON::Object& arguments, const char* refusal) {
  const JSON* value = arguments.find(key);
  std::optional<double> number = value ? value->number() : std::nullopt;
  if (!number) return std::nullopt;
  if (*number < 0 || *number > std::numeric_limits<uint32_t>::max() || std::trunc(*number) != *number) {
    throw ArgumentError(refusal);
  }
  return static_cast<uint32_t>(*number);
}

/// The part of an earlier screenshot to look at again, as a part of the screen.
std::optional<Rect> regionOf(const JSON::Object& arguments, const CoreRunner& runner) {
  const JSON* region = arguments.find("region");
  if (!region || !region->object()) return std::nullopt;
  auto number = [&](std::string_view key) {
    const JSON* value = (*region)[key];
    std::optional<double> number = value ? value->number() : std::nullopt;
    if (!number) throw ArgumentError("region needs x, y, width, height and the screenshot_id they came from");
    return *number;
  };
  const double x = number("x"), y = number("y"), width = number("width"), height = number("height");
  const JSON* id = (*region)["screenshot_id"];
  if (width <= 0 || height <= 0 || !id || !id->string()) {
    throw ArgumentError("region needs x, y, width, height and the screenshot_id they came from");
  }
  auto start = runner.screenshots.display(x, y, *id->string());
  auto end = runner.screenshots.display(x + width, y + height, *id->string());
  if (!start || !end) {
    throw ToolFailure("stale_snapshot", runner.ids.gone(*id->string(), "screenshot", "Take a new screenshot."));
  }
  return Rect{start->first, start->second, end->first - start->first, end->second - start->second};
}

double scaleOf(const JSON::Object& arguments, const PlimCore::ToolPolicy& policy) {
  const JSON* value = arguments.find("scale");
  std::optional<double> scale = value ? value->number() : std::nullopt;
  if (!scale) return 1;
  if (*scale < policy.agentScreenshotMinScale || *scale > 1) {
    throw ArgumentError(fmt::format("scale is from {:.1f} to 1", policy.agentScreenshotMinScale));
  }
  return *scale;
}

ToolResult answer(JSON::Object members, Capture capture) {
  members["width"] = capture.width;
  members["height"] = capture.height;
  if (capture.hidden > 0) members["hidden"] = PlimCore::ShotVeil::note(static_cast<size_t>(capture.hidden));
  if (capture.unchecked) {
    members["unchecked"] =
        "a window that did not tell all that shows there, or where, or is too full to be checked for keys, is covered "
        "in "
        "black";
  }
  return {.structured = std::move(members), .pngs = {std::move(capture.png)}};
}

ToolResult shootTab(CoreRunner& runner, const std::string& app) {
  return answer({{"note", "the plim browser's tab, for looking only: act on it with element ids from observe or find"}},
                runner.observer->browserShot(app));
}

uint32_t frontWindow(CoreRunner& runner, const std::string& app) {
  std::optional<uint32_t> window = runner.observer->frontWindow(app);
  if (!window) {
    throw ToolFailure("not_found", app + " has no window on screen; list_apps with app shows its windows");
  }
  return *window;
}

}  // namespace

ToolResult shoot(CoreRunner& runner, const ShotWish& wish) {
  const double edge = static_cast<double>(runner.policy.agentScreenshotLongEdge) * wish.scale;
  Capture capture = runner.observer->capture(wish.source, wish.region, std::max<int64_t>(Base::rounded(edge), 1));
  std::string id = runner.screenshots.add(capture.geometry);
  return answer({{"screenshot_id", id}, {"points_per_pixel", capture.geometry.pointsPerPixel}}, std::move(capture));
}

ToolResult shootWindow(CoreRunner& runner, const std::optional<std::string>& app, std::optional<uint32_t> window) {
  if (!window && PlimCore::PlimBrowser::names(app)) return shootTab(runner, *app);
  if (!window && app) window = frontWindow(runner, *app);
  return shoot(runner, {.source = window ? ShotSource{ShotSource::Window{*window}} : ShotSource()});
}

ToolResult screenshot(CoreRunner& runner, const Call& call) {
  const JSON::Object& arguments = call.arguments;
  std::optional<uint32_t> window = numberOf("window", arguments, "window is a window id");
  std::optional<uint32_t> display = numberOf("display", arguments, "display is a display id from status");
  const JSON* app = arguments.find("app");
  if (display && (window || app)) {
    throw ArgumentError("display, window and app each pick what to take: give one");
  }
  const std::string* name = app ? app->string() : nullptr;
  if (name && PlimCore::PlimBrowser::names(*name)) return shootTab(runner, *name);
  if (name && !window && !arguments.contains("region")) window = frontWindow(runner, *name);

  ShotWish wish;
  wish.region = regionOf(arguments, runner);
  wish.scale = scaleOf(arguments, runner.policy);
  if (window) {
    wish.source = {ShotSource::Window{*window}};
  } else if (display) {
    wish.source = {ShotSource::Display{*display}};
  }
  return shoot(runner, wish);
}

}  // namespace PlimMCP
