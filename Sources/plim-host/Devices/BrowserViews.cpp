#include "plim-host/Devices/BrowserViews.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/Time/Clock.h"
#include "PlimBrowserEngine/WatchedBrowser.h"
#include "PlimCore/Records/AgentWords.h"
#include "PlimHost/Log/Log.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "plim-host/Devices/Pushes.h"
#include "plim-host/Loop/BrowserShown.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/OwnWindows/BrowserWindows.h"
#include "plim-host/OwnWindows/MenuWindows.h"

namespace plim_host {

using PlimProtocol::BrowserHand;
using PlimProtocol::BrowserPointer;
using PlimProtocol::BrowserView;
using PlimProtocol::MessageKind;
using PlimProtocol::TabTurn;
using PlimProtocol::JSONWire::encode;

namespace {

void toWatchers(const Host& host, MessageKind kind, const std::string& payload) {
  for (const auto& [link, client] : host.clients) {
    if (client.watchesBrowser) client.send(kind, payload);
  }
}

Event viewed(BrowserView view) {
  return {"browserView",
          [view = std::move(view)](Host& host) {
            BrowserShown& shown = host.browser;
            if (!shown.watched) return;  // it was on its way
            toWatchers(host, MessageKind::browserView, view.encoded());
            if (shown.windows && (shown.here || shown.turn.tab)) shown.windows->show(view);
            shown.last = view;
          },
          true};
}

Event pointed(BrowserPointer pointer) {
  return {"browserPointer",
          [pointer = std::move(pointer)](Host& host) {
            toWatchers(host, MessageKind::browserPointer, encode(pointer));
            if (host.browser.windows && host.browser.here) host.browser.windows->point(pointer);
          },
          true};
}

}  // namespace

void offerBrowserWindows(Host& host, BrowserWindows& windows) {
  host.browser.windows = &windows;
  if (!host.ownScreen) return;
  host.ownScreen->commands[MenuCommand::watchTab] = [](Host& host) { watchTab(!host.browser.here).handle(host); };
  host.ownScreen->commands[MenuCommand::watchDemo] = [](Host& host) {
    host.browser.windows->play(PlimProtocol::PointerShow::tutorials().front());
  };
}

void watchBrowser(Host& host, uint64_t link, bool on) {
  if (Client* client = host.client(link)) {
    if (client->watchesBrowser == on) return;
    client->watchesBrowser = on;
    if (on && host.browser.last) client->send(MessageKind::browserView, host.browser.last->encoded());
  }
  browserWatchersChanged(host);
}

void browserWatchersChanged(Host& host) {
  BrowserShown& shown = host.browser;
  const bool wanted = shown.here || shown.turn.tab ||
                      std::ranges::any_of(host.clients, [](const auto& each) { return each.second.watchesBrowser; });
  if (wanted == shown.watched || !shown.browser) return;
  shown.watched = wanted;
  logLine(std::string("browser view: ") + (wanted ? "on" : "off"));
  if (!wanted) {
    shown.last.reset();
    return shown.browser->watch({});
  }
  shown.browser->watch({{.view = [post = host.post](BrowserView view) { post(viewed(std::move(view))); },
                         .pointer = [post = host.post](BrowserPointer step) { post(pointed(std::move(step))); }}});
}

void browserHanded(Host& host, const BrowserHand& hand, const std::string& device) {
  if (hand.kind == BrowserHand::Kind::done || hand.kind == BrowserHand::Kind::decline) {
    logLine(fmt::format("browser turn: {} chose {}", device, Base::textOf(hand.kind)));
  }
  if (host.browser.browser) host.browser.browser->hand(hand, device);
}

Event watchTab(bool on) {
  return {"watchTab", [on](Host& host) {
            BrowserShown& shown = host.browser;
            if (shown.here == on || !shown.windows) return;
            shown.here = on;
            logLine(std::string("browser watch window: ") + (on ? "open" : "closed"));
            const std::optional<BrowserView> last = shown.last;
            browserWatchersChanged(host);
            if (!on) return shown.windows->endWatch();
            shown.windows->watch([post = host.post] { post(watchTab(false)); });
            if (last) shown.windows->show(*last);
          }};
}

Event browserTurned(TabTurn turn, PlimBrowserEngine::TurnAsked asked) {
  return {"browserTurn", [turn = std::move(turn), asked = std::move(asked)](Host& host) {
            BrowserShown& shown = host.browser;
            const bool same = turn.tab && turn.tab == shown.turn.tab;
            if (turn.tab && !same && !shown.handed.insert(*turn.tab).second) {
              for (auto& [link, client] : host.clients) client.news.turn = Base::monotonicClock().now();
            }
            shown.turn = turn;
            host.broadcast(MessageKind::browserTurn, encode(turn));
            if (same) return;  // only its place or kind is another
            logLine(turn.tab ? fmt::format("browser turn: tab {} on {} ({})", *turn.tab, turn.site.value_or("?"),
                                           turn.kind.value_or("?"))
                             : "browser turn: ended");
            browserWatchersChanged(host);
            if (!shown.windows) {
              const bool seen = !host.clients.empty() || canWakePhones(host);
              if (turn.tab && !seen && shown.browser) shown.browser->unseen(*turn.tab);
              return;
            }
            if (!turn.tab) return shown.windows->endTurn();
            shown.windows->turn(turn,
                                {PlimCore::AgentWords::asker(asked.who, host.language), asked.said, asked.isWindow},
                                [browser = shown.browser](BrowserHand hand) {
                                  if (browser) browser->hand(std::move(hand), OwnScreen::who);
                                });
            // The next picture comes only when something changes.
            if (shown.last) shown.windows->show(*shown.last);
          }};
}

}  // namespace plim_host
