#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/JSON/Record.h"

/// Messages through which a device chooses what it watches, and opens applications. Lengths are points.
namespace PlimProtocol {

/// What is watched: the window when there is one, else the display, else the main display.
struct StreamSource {
  std::optional<uint32_t> window;
  std::optional<uint32_t> display;
  bool operator==(const StreamSource&) const = default;
};
BASE_JSON(StreamSource);

struct DisplayInfo {
  uint32_t id = 0;
  std::optional<std::string> name;
  std::optional<int64_t> width, height;
  std::optional<bool> main;
  std::optional<int64_t> x, y;
  std::optional<bool> plim;  ///< the virtual display for agents
  bool operator==(const DisplayInfo&) const = default;
};
BASE_JSON(DisplayInfo);

struct WindowInfo {
  uint32_t id = 0;
  std::optional<std::string> title;
  std::optional<std::string> app;
  std::optional<std::string> bundleID;
  std::optional<int64_t> width, height;
  bool operator==(const WindowInfo&) const = default;
};
BASE_JSON(WindowInfo);

struct WindowList {
  std::optional<std::vector<WindowInfo>> windows;
  std::optional<StreamSource> active;  ///< what is streamed now
  std::optional<std::vector<DisplayInfo>> displays;
  std::optional<bool> plimScreen;  ///< true when a virtual display for agents can be had, else missing
  bool operator==(const WindowList&) const = default;
};
BASE_JSON(WindowList);

/// A small picture of a window: its number in four bytes, and the JPEG.
struct Thumbnail {
  uint32_t window = 0;
  std::string jpeg;

  std::string encoded() const;
  static std::optional<Thumbnail> decode(std::string_view bytes);
  bool operator==(const Thumbnail&) const = default;
};

/// An application's icon: the length of its identifier in two bytes, the identifier, and the PNG.
struct AppIcon {
  std::string bundleID;
  std::string png;

  std::string encoded() const;
  static std::optional<AppIcon> decode(std::string_view bytes);
  bool operator==(const AppIcon&) const = default;
};

struct AppInfo {
  std::string bundleID;
  std::optional<std::string> name;
  bool operator==(const AppInfo&) const = default;
};
BASE_JSON(AppInfo);

struct AppList {
  std::optional<std::vector<AppInfo>> apps;
  bool operator==(const AppList&) const = default;
};
BASE_JSON(AppList);

struct LaunchApp {
  std::optional<std::string> bundleID;
  bool operator==(const LaunchApp&) const = default;
};
BASE_JSON(LaunchApp);

}  // namespace PlimProtocol
