#include "plim-host/Options/HistoryNews.h"

#include "PlimCore/Settings/Policy.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Options/Options.h"

namespace plim_host {
namespace {

using PlimProtocol::HistoryAsk;

void send(const Host& host, const Client& client) {
  client.send(PlimProtocol::MessageKind::history,
              PlimProtocol::JSONWire::encode(historyView(host, *client.history, client.language)));
}

void showAnew(Host& host) {
  for (const auto& [link, client] : host.clients) {
    if (client.history) send(host, client);
  }
  if (host.history.asked) host.history.shown = historyView(host, *host.history.asked, host.language);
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
            // What is told as going on now ends by itself.
            host.history.rests =
                host.timer.after(host.policy.historyLive + host.policy.historyRefresh, [post = host.post] {
                  post({"historyRests", showAnew, true});
                });
          },
          true};
}

void watchHistory(Host& host, const HistoryAsk& ask, uint64_t link) {
  auto client = host.clients.find(link);
  if (client == host.clients.end()) return;
  client->second.history = ask.watch ? std::optional(ask) : std::nullopt;
  if (ask.watch) send(host, client->second);
}

void watchHistory(Host& host, const HistoryAsk& ask) {
  host.history.asked = ask.watch ? std::optional(ask) : std::nullopt;
  host.history.shown = ask.watch ? std::optional(historyView(host, ask, host.language)) : std::nullopt;
}

PlimProtocol::HistoryView historyView(const Host& host, const HistoryAsk& ask, PlimWords::Lang lang) {
  return HistoryBook::view(host.history.logs(), ask,
                           {.policy = host.policy,
                            .now = Base::systemWallClock().since1970(),
                            .picture = host.history.picture,
                            .lang = lang});
}

}  // namespace plim_host
