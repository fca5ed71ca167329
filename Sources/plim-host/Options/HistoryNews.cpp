#include "plim-host/Options/HistoryNews.h"

#include <algorithm>

#include "PlimCore/Settings/Policy.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostHistory.h"
#include "plim-host/Options/Options.h"

namespace plim_host {
namespace {

using PlimProtocol::HistoryAsk;
using PlimProtocol::HistoryView;

void showAnew(Host& host);

/// What is told as going on now ends by itself, and is shown anew then.
HistoryView watched(Host& host, const HistoryAsk& ask, PlimWords::Lang lang) {
  constexpr double moment = 0.1;
  HistoryView view = historyView(host, ask, lang);
  const double now = Base::systemWallClock().since1970();
  for (const PlimProtocol::HistoryEntry& entry : view.entries) {
    const double ends = entry.until.value_or(entry.at) + host.policy.historyLive + moment;
    if (!entry.live.value_or(false) || ends >= host.history.restsAt) continue;
    host.history.restsAt = ends;
    host.history.rests = host.timer.after(std::max(moment, ends - now), [post = host.post] {
      post({"historyRests",
            [](Host& host) {
              host.history.restsAt = HostHistory::never;
              showAnew(host);
            },
            true});
    });
  }
  return view;
}

void send(Host& host, const Client& client) {
  client.send(PlimProtocol::MessageKind::history,
              PlimProtocol::JSONWire::encode(watched(host, *client.history, client.language)));
}

void showAnew(Host& host) {
  for (const auto& [link, client] : host.clients) {
    if (client.history) send(host, client);
  }
  if (host.history.asked) host.history.shown = watched(host, *host.history.asked, host.language);
}

}  // namespace

Event historyChanged() {
  return {"historyChanged",
          [](Host& host) {
            if (host.history.refresh) return;
            host.history.refresh = host.timer.after(host.policy.historyRefresh, [post = host.post] {
              post({"historyDue", [](Host& host) {
                      host.history.refresh.reset();
                      showAnew(host);
                    }});
            });
          },
          true};
}

void watchHistory(Host& host, const HistoryAsk& ask, uint64_t link) {
  Client* client = host.client(link);
  if (!client) return;
  client->history = ask.watch ? std::optional(ask) : std::nullopt;
  if (ask.watch) send(host, *client);
}

void watchHistory(Host& host, const HistoryAsk& ask) {
  host.history.asked = ask.watch ? std::optional(ask) : std::nullopt;
  host.history.shown = ask.watch ? std::optional(watched(host, ask, host.language)) : std::nullopt;
}

PlimProtocol::HistoryView historyView(const Host& host, const HistoryAsk& ask, PlimWords::Lang lang) {
  return HistoryBook::view(host.history.logs(), ask,
                           {.policy = host.policy,
                            .now = Base::systemWallClock().since1970(),
                            .picture = host.history.picture,
                            .lang = lang});
}

}  // namespace plim_host
