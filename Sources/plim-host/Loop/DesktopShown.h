#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "Desktop/Windows/Windows.h"
#include "PlimCore/Remote/PlimScreenRule.h"
#include "PlimHost/Windows/WindowCatalog.h"
#include "PlimProtocol/Messages/Input.h"
#include "PlimProtocol/Messages/SessionMessages.h"
#include "PlimProtocol/Messages/Windows.h"
#include "PlimWords/Phrase.h"

namespace plim_host {

/// The desktop as devices know it.
struct DesktopShown {
  std::vector<CatalogWindow> windows = {};  ///< in the order in which devices show them
  std::vector<Desktop::Display> displays = {};
  std::optional<PlimProtocol::StreamSource> source = {};  ///< what devices are shown
  Desktop::Rectangle area = {};                           ///< its place; empty until there is one
  PlimProtocol::StreamQuality quality = PlimProtocol::StreamQuality::balanced;
  std::optional<PlimCore::PlimScreenRule> agentScreen = {};  ///< missing where agents cannot have their own
  PlimWords::Phrase noAgentScreen = {};                      ///< why not
  PlimProtocol::WindowList windowList = {};
  std::map<uint32_t, std::string> thumbnails = {};  ///< as devices have them, by window
  std::optional<PlimProtocol::CursorShape> cursorShape = {};
};

}  // namespace plim_host
