#include "PlimProtocol/Messages/OptionPages.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/DesktopShown.h"
#include "plim-host/Loop/DeviceScreen.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"

namespace plim_host {
namespace {

using PlimProtocol::ChangeOption;
using PlimProtocol::HostOption;
using PlimProtocol::StreamQuality;
using PlimProtocol::OptionPages::screen;
using PlimWords::Lang;

constexpr const char* agentScreenSection = "plim 화면";
constexpr const char* automatic = "plimScreen.auto";

HostOptionEntry qualityEntry() {
  auto rows = [](const Host& host, Lang lang) {
    return std::vector{
        RowPlace{"quality", screen, "화질"}.row(lang, std::string(Base::textOf(host.desktopShown.quality)),
                                                {{"fast", "빠르게"}, {"balanced", "균형"}, {"sharp", "선명하게"}})};
  };
  auto pick = [](Host& host, const ChangeOption& change, const std::string& who) {
    const auto quality = Base::fromText<StreamQuality>(change.value);
    if (quality && host.screen) host.screen->changeQuality(host, *quality, who);
  };
  return {.id = "quality", .rows = rows, .pick = pick};
}

HostOption row(const Host& host, Lang lang, const char* id, const char* title, bool isOn, const RowText& whenOn) {
  RowPlace place{id, screen, title, agentScreenSection};
  if (host.desktopShown.agentScreen) return place.row(lang, isOn ? "on" : "off", onOff(whenOn));
  HostOption missing = place.row(lang, say(PlimWords::phrase("쓸 수 없음"), lang));
  missing.change = HostOption::Change::elsewhere;
  missing.how = say(
      PlimWords::phrase("이 데스크톱에는 화면을 하나 더 만들 수 없어요: %@", host.desktopShown.noAgentScreen), lang);
  return missing;
}

HostOptionEntry agentScreenEntry() {
  auto rows = [](const Host& host, Lang lang) {
    RowText detail = "Mac에 모니터가 하나 더 있는 것처럼 창을 놓을 수 있고, 그 화면은 plim로만 보여요";
    if (host.desktopShown.agentScreen && host.desktopShown.agentScreen->failure()) {
      detail = PlimWords::phrase("만들지 못했어요: %@", *host.desktopShown.agentScreen->failure());
    }
    return std::vector{row(host, lang, HostOption::plimScreenID, "plim 화면",
                           host.desktopShown.agentScreen && host.desktopShown.agentScreen->asked(), detail)};
  };
  auto pick = [](Host& host, const ChangeOption& change, const std::string& who) {
    if (host.screen) host.screen->askAgentScreen(host, change.value == "on", who);
  };
  return {.id = HostOption::plimScreenID, .rows = rows, .pick = pick};
}

HostOptionEntry automaticEntry() {
  auto rows = [](const Host& host, Lang lang) {
    return std::vector{row(host, lang, automatic, "모니터가 없으면 자동으로",
                           host.desktopShown.agentScreen && host.desktopShown.agentScreen->automatic(),
                           "모니터를 모두 빼면 plim 화면을 켜고, 꽂으면 꺼요")};
  };
  auto pick = [](Host& host, const ChangeOption& change, const std::string&) {
    if (host.screen) host.screen->setAgentScreenAutomatic(host, change.value == "on");
  };
  return {.id = automatic, .rows = rows, .pick = pick};
}

}  // namespace

HostOptionEntries screenOptions() { return {qualityEntry(), agentScreenEntry(), automaticEntry()}; }

}  // namespace plim_host
