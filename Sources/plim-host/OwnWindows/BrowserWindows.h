#pragma once

#include <functional>

#include "PlimBrowserEngine/Stops/BrowserPerson.h"
#include "PlimProtocol/Messages/PointerShow.h"

namespace plim_host {

/// The windows of this desktop that show the agents' browser: one to watch it, and one in which the person works a tab
/// that is their turn. Calls come from the host's loop, return at once and are followed in their order.
class BrowserWindows {
 public:
  virtual ~BrowserWindows() = default;

  /// Opens the window to watch, or brings it to the front. `closed`: the person closed it.
  virtual void watch(std::function<void()> closed) = 0;
  virtual void endWatch() = 0;
  /// Draws the steps over the picture of the window to watch, while it is open.
  virtual void play(const PlimProtocol::PointerShow::Tutorial& tour) = 0;

  /// Opens the window for the turn, in place of another's. `hand` takes what the person does there, also its end.
  virtual void turn(const PlimProtocol::TabTurn& turn, const PlimBrowserEngine::TurnAsked& asked,
                    std::function<void(PlimProtocol::BrowserHand)> hand) = 0;
  virtual void endTurn() = 0;

  /// A new picture, for each open window that shows this tab.
  virtual void show(const PlimProtocol::BrowserView& view) = 0;
  /// What an agent did in the tab, for the window that watches.
  virtual void point(const PlimProtocol::BrowserPointer& pointer) = 0;
};

}  // namespace plim_host
