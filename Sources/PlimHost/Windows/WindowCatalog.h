#pragma once

#include <sys/types.h>

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "Desktop/Geometry.h"

namespace Desktop {
class Apps;
class Capture;
class Windows;
}  // namespace Desktop

namespace PlimCore {
struct Policy;
}

namespace plim_host {

struct CatalogWindow {
  uint32_t id = 0;
  std::optional<std::string> title;
  std::optional<std::string> app;  ///< the application's name
  std::optional<std::string> bundleID;
  pid_t pid = 0;
  Desktop::Rectangle frame;
  bool onScreen = false;  ///< false when minimised, hidden or on another desktop
  bool operator==(const CatalogWindow&) const = default;
};

/// The windows that a person could switch to, without those of plim itself.
namespace WindowCatalog {
std::vector<CatalogWindow> read(Desktop::Windows& windows, Desktop::Apps& apps, const PlimCore::Policy& policy);
}

/// Small pictures for the person's own devices; no agent gets them. Missing when anything fails.
namespace WindowPictures {
/// A JPEG of which the longer side has at most so many pixels.
std::optional<std::string> thumbnail(Desktop::Capture& capture, uint32_t window, int side);
/// A PNG, for a place of that side on a dense display.
std::optional<std::string> icon(Desktop::Apps& apps, const std::string& bundleID, int side);
}  // namespace WindowPictures

}  // namespace plim_host
