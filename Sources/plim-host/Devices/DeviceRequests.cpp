#include "plim-host/Devices/DeviceRequests.h"

#include "PlimHost/Log/Log.h"
#include "PlimProtocol/Messages/AgentNotices.h"
#include "PlimProtocol/Messages/Browser.h"
#include "PlimProtocol/Messages/Fill.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/Menus.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "plim-host/Devices/BrowserViews.h"
#include "plim-host/Devices/Cards.h"
#include "plim-host/Devices/DeviceNews.h"
#include "plim-host/Devices/DeviceSessions.h"
#include "plim-host/Devices/MacMenus.h"
#include "plim-host/Devices/Pushes.h"
#include "plim-host/Devices/VaultMessages.h"
#include "plim-host/Loop/BrowserShown.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/DeviceScreen.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Options/AgentStop.h"
#include "plim-host/Options/HistoryNews.h"
#include "plim-host/Options/Options.h"
#include "plim-host/Options/VaultReads.h"

namespace plim_host {
namespace {

using PlimProtocol::MessageKind;
using PlimProtocol::JSONWire::encode;

/// Hands the record to the function, unless it cannot be read.
template <class Record>
void with(const DeviceMessage& message, const std::function<void(const Record&)>& handle) {
  if (const std::optional<Record> record = PlimProtocol::JSONWire::decode<Record>(message.payload)) handle(*record);
}

}  // namespace

void request(const DeviceMessage& message) {
  auto& [host, link, client, kind, payload] = message;
  switch (kind) {
    case MessageKind::promptChoice:
      return with<PlimProtocol::PromptChoice>(message, [&](const auto& choice) {
        // It was answered while this device's line was broken, which has not heard of it.
        if (!isUp(host, choice.id))
          return client.send(MessageKind::promptGone, encode(PlimProtocol::PromptGone{choice.id}));
        cardChosen(host, choice, client.name, client.key);
      });
    case MessageKind::stopAgents:
      return with<PlimProtocol::AgentsStopped>(
          message, [&](const auto& asked) { stopAgents(host, asked.stopped, client.name); });
    case MessageKind::fetchMenu:
      return with<PlimProtocol::MenuRequest>(message, [&](const auto& menu) { sendMenu(host, menu.path, link); });
    case MessageKind::pushToken:
      tokenTold(message);
      return noteAudience(host);
    case MessageKind::fetchOptions:
      client.optionsAsked = Base::monotonicClock().now();
      sendOptions(host, client);
      return readVault(host);  // another device may have changed it
    case MessageKind::changeOption:
      return with<PlimProtocol::ChangeOption>(message, [&](const auto& change) {
        if (auto note = changeOption(host, change, client.name, link)) sendOptions(host, client, std::move(note));
      });
    case MessageKind::watchHistory:
      return with<PlimProtocol::HistoryAsk>(message, [&](const auto& ask) { watchHistory(host, ask, link); });
    case MessageKind::keepValue:
      return with<PlimProtocol::KeepValue>(message,
                                           [&](const auto& value) { keepValue(host, value, client.name, link); });
    case MessageKind::joinVault:
      return with<PlimProtocol::JoinVault>(message,
                                           [&](const auto& join) { joinVault(host, join, client.name, link); });
    case MessageKind::askFill:
      return sendFillTarget(host, link);
    case MessageKind::fillValue:
      return with<PlimProtocol::FillValue>(message, [&](const auto& pick) { fillField(host, pick, link); });
    case MessageKind::openNote:
      return with<PlimProtocol::OpenNote>(message, [&](const auto& note) { sendNote(host, note.name, link); });
    case MessageKind::watchBrowser:
      return with<PlimProtocol::BrowserWatch>(
          message, [&](const auto& watch) { watchBrowser(host, link, watch.on.value_or(false)); });
    case MessageKind::browserHand:
      return with<PlimProtocol::BrowserHand>(message, [&](const auto& hand) {
        // A press counts in the tab that the device shows, whichever turn it is; an answer is to one turn.
        const bool isAnswer =
            hand.kind == PlimProtocol::BrowserHand::Kind::done || hand.kind == PlimProtocol::BrowserHand::Kind::decline;
        const bool isShown = client.watchesBrowser && host.browser.last && host.browser.last->tab == hand.tab;
        if ((isShown && !isAnswer) || !isLate(host, client.news.turn)) return browserHanded(host, hand, client.name);
        logLine("browser turn: " + client.name + " answered the turn before; left out");
      });
    default:
      return;
  }
}

}  // namespace plim_host
