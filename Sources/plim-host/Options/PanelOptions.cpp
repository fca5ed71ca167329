#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "Desktop/Session/Session.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Service/Launcher.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostDesktop.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"

namespace plim_host {
namespace {

using PlimProtocol::ChangeOption;
using PlimProtocol::HostOption;
using PlimWords::Lang;
using PlimWords::phrase;
namespace OptionPages = PlimProtocol::OptionPages;

constexpr const char* pill = "agentPill";

/// As one word of a command.
std::string shellWord(const std::string& text) { return "'" + Base::replaced(text, "'", "'\\''") + "'"; }

std::vector<HostOption> deviceRows(const Host& host, Lang lang) {
  HostOption row = RowPlace{"devices", OptionPages::devices, "연결을 허용한 기기"}.row(
      lang, say(phrase("%@대", host.devices.devices().size()), lang));
  row.change = HostOption::Change::elsewhere;
  row.how = say(phrase("plim 패널의 ‘폰 연결하기…’로 더해요"), lang);
  for (const auto& device : host.devices.devices()) {
    *row.how +=
        "\n" + say(phrase("%@ 끊기: %@", device.name, Launcher::typed() + " forget " + shellWord(device.name)), lang);
  }
  return {std::move(row)};
}

std::vector<HostOption> welcomeRows(const Host& host, Lang lang) {
  const std::string& page = host.policy.welcomePage;
  HostOption row = RowPlace{"welcome", OptionPages::devices, "트랙패드 체험"}.row(
      lang,
      Base::isSetUp(page) ? page : say(phrase("%@이(가) 아직 설정되지 않았어요", host.policy.serviceDomain), lang));
  row.change = HostOption::Change::elsewhere;
  if (Base::isSetUp(page) && host.ownScreen && host.ownScreen->welcome) {
    row.action = RowChoice{HostOption::pad, "시작",
                           "폰이 트랙패드가 되고 Mac에 '폰으로 여기를 눌러 보세요'가 떠요. 누르면 브라우저에서 체험이 "
                           "이어져요"}
                     .in(lang);
  }
  return {std::move(row)};
}

void welcome(Host& host, const ChangeOption& change, const std::string&) {
  if (change.value == HostOption::pad && host.ownScreen && host.ownScreen->welcome) host.ownScreen->welcome();
}

std::vector<HostOption> pillRows(const Host& host, Lang lang) {
  static const std::vector<RowChoice> choices = onOff(
      "에이전트가 쓰거나 사람을 기다리는 동안 화면 위 가운데에 보여요. 폰 화면과 에이전트 스크린샷에는 찍히지 않아요",
      "메뉴 막대와 폰에서만 보여요");
  const RowPlace place{pill, OptionPages::agent, "Mac 화면에 에이전트 표시", "사람이 Mac을 쓰면"};
  return {place.row(lang, host.desktop.session->flag(pill).value_or(true) ? "on" : "off", choices)};
}

void showPill(Host& host, const ChangeOption& change, const std::string&) {
  host.desktop.session->setFlag(pill, change.value == "on");
}

}  // namespace

HostOptionEntries deviceOptions() {
  return {{.id = "devices", .rows = deviceRows}, {.id = "welcome", .rows = welcomeRows, .pick = welcome}};
}

HostOptionEntries pillOptions() { return {{.id = pill, .rows = pillRows, .pick = showPill}}; }

}  // namespace plim_host
