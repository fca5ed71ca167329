#include "plim-host/MenuBar/MenuPicks.h"

#include "Desktop/Windows/Windows.h"
#include "PlimHost/Log/Log.h"
#include "PlimProtocol/Messages/SessionMessages.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Devices/Cards.h"
#include "plim-host/Devices/DeviceSessions.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/DeviceScreen.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostDesktop.h"
#include "plim-host/Options/AgentStop.h"
#include "plim-host/Options/HistoryNews.h"
#include "plim-host/Options/Options.h"
#include "plim-host/Options/VaultReads.h"

namespace plim_host::MenuPicks {

using PlimProtocol::Goodbye;

Event stopAgents(bool stopped) {
  return {"menu stopAgents", [=](Host& host) { plim_host::stopAgents(host, stopped, OwnScreen::who); }};
}

Event quality(PlimProtocol::StreamQuality quality) {
  return {"menu quality", [=](Host& host) {
            if (host.screen) host.screen->changeQuality(host, quality, OwnScreen::who);
          }};
}

Event answer(PlimProtocol::PromptChoice choice) {
  return {"menu answer", [choice = std::move(choice)](Host& host) { cardChosen(host, choice, OwnScreen::who); }};
}

Event keepAbove(uint32_t window, bool above) {
  return {"menu keepAbove", [=](Host& host) {
            host.work.start([=, &windows = *host.desktop.windows] { windows.keepInView(window, above); });
          }};
}

Event drop(uint64_t link) {
  return {"menu drop", [=](Host& host) {
            const Client* client = host.client(link);
            if (!client) return;
            const PlimWords::Phrase why = PlimWords::phrase("Mac에서 이 기기의 연결을 끊었어요.");
            const Goodbye goodbye{.reason = Goodbye::quit, .message = say(why, client->language), .reconnect = false};
            // It can have come back before its earlier link was given up.
            std::vector<uint64_t> its = {link};
            for (const auto& [number, each] : host.clients) {
              if (number != link && each.key && each.key == client->key) its.push_back(number);
            }
            for (uint64_t each : its) turnOut(host, each, goodbye, "dropped from " + std::string(OwnScreen::who));
          }};
}

Event optionsWanted() {
  return {"menu optionsWanted", [](Host& host) {
            showOptions(host);
            readVault(host);
          }};
}

Event history(PlimProtocol::HistoryAsk ask) {
  return {"menu history", [=](Host& host) { watchHistory(host, ask); }};
}

Event option(PlimProtocol::ChangeOption change, Reply reply) {
  return {"menu option", [change = std::move(change), reply = std::move(reply)](Host& host) {
            host.shownOptions.note = changeOption(host, change, OwnScreen::who, reply);
            host.menuAnswered++;
          }};
}

Event keep(PlimProtocol::KeepValue value, Reply reply) {
  return {"menu keep", [value = std::move(value), reply = std::move(reply)](Host& host) {
            host.shownOptions.note.reset();
            keepValue(host, value, OwnScreen::who, reply);
            host.menuAnswered++;
          }};
}

Event shelve(std::vector<std::string> names, std::optional<std::string> collection, Reply reply) {
  return {"menu shelve",
          [names = std::move(names), collection = std::move(collection), reply = std::move(reply)](Host& host) {
            plim_host::shelve(host, names, collection, OwnScreen::who, reply);
            host.menuAnswered++;
          }};
}

}  // namespace plim_host::MenuPicks
