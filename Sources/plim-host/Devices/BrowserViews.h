#pragma once

#include <cstdint>
#include <string>

#include "PlimBrowserEngine/Stops/BrowserPerson.h"
#include "PlimProtocol/Messages/Browser.h"
#include "plim-host/Loop/Event.h"

/// The agents' browser on devices and in this desktop's windows: pictures of its tab, what agents do there, and a tab
/// that is the person's turn.
namespace plim_host {

class BrowserWindows;
struct Host;

/// From now on this desktop shows the agents' browser too, and its menu offers that. The windows outlive the host's
/// loop.
void offerBrowserWindows(Host& host, BrowserWindows& windows);

/// A device begins or ends to watch.
void watchBrowser(Host& host, uint64_t link, bool on);
/// Who watches may have changed: pictures are made only for somebody.
void browserWatchersChanged(Host& host);
/// A device's person did something in the tab that is their turn.
void browserHanded(Host& host, const PlimProtocol::BrowserHand& hand, const std::string& device);

/// Opens or closes this desktop's window to watch.
Event watchTab(bool on);
/// Another tab is the person's turn, or none.
Event browserTurned(PlimProtocol::TabTurn turn, PlimBrowserEngine::TurnAsked asked = {});

}  // namespace plim_host
