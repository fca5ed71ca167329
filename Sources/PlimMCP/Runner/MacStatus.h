#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "Base/Time/Date.h"
#include "PlimCore/Outline/AXNode.h"
#include "PlimCore/Person/PersonPrompt.h"

namespace PlimMCP {

/// How the desktop stands: what the host may do on it, and what is in front.
struct MacStatus {
  struct FrontApp {
    std::string name;
    std::string bundleID;
    bool operator==(const FrontApp&) const = default;
  };
  struct Display {
    uint32_t id = 0;
    std::string name;
    PlimCore::AXNode::Rect frame;
    double scale = 1;   ///< pixels to a point
    bool main = false;  ///< the person's main display
    bool plim = false;  ///< the agents' own
    bool operator==(const Display&) const = default;
  };
  struct PairedDevice {
    std::string name;
    std::optional<Base::Date> lastSeen;
    bool operator==(const PairedDevice&) const = default;
  };

  bool accessibility = false;
  bool postEvents = false;
  bool screenRecording = false;
  std::optional<FrontApp> frontmost;
  bool locked = false;
  std::vector<Display> displays;
  std::vector<PairedDevice> pairedDevices;
  std::vector<PlimCore::PersonPrompt> prompts;  ///< that only the person answers
  bool operator==(const MacStatus&) const = default;
};

struct RunningApp {
  struct Window {
    uint32_t id = 0;
    std::string title;
    PlimCore::AXNode::Rect frame;
    bool onScreen = false;  ///< not minimized, hidden or on another workspace
    bool operator==(const Window&) const = default;
  };

  std::string bundleID;
  std::string name;
  int32_t pid = 0;
  std::vector<Window> windows;
  bool scriptable = false;
  bool operator==(const RunningApp&) const = default;
};

/// An installed application that scripts can drive.
struct InstalledScriptable {
  std::string bundleID;
  std::string name;
  bool operator==(const InstalledScriptable&) const = default;
};

}  // namespace PlimMCP
