#include "Desktop/Clipboard/Clipboard.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Door/RelayDoor.h"
#include "PlimHost/Door/RemoteDoorFile.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostDesktop.h"
#include "plim-host/Loop/RemoteDoorState.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"
#include "plim-host/Start/CommandLine.h"

namespace plim_host {
namespace {

using PlimProtocol::HostOption;
using PlimWords::Lang;
using PlimWords::phrase;

/// How the address is shown, and what to do with it.
struct Address {
  RowText value, how;
  std::optional<RowChoice> action = {};
};

Address addressShown(const Host& host) {
  const std::string& service = host.policy.serviceDomain;
  if (const std::optional<PlimWords::Phrase> why = whyNoOutsideDoor(host)) {
    return {host.launch.on(PlimCore::LaunchSwitch::mcpRelay) ? "열지 못함" : "꺼짐", *why};
  }
  const std::optional<RemoteDoorFile::State> state = RemoteDoorFile::load();
  if (!state) return {"여는 중", phrase("%@에 이 Mac의 문을 여는 중이에요", service)};
  if (!state->url) {
    const RowText why = state->problem ? RowText(*state->problem) : "까닭 모름";
    return {"열지 못함", phrase("%@에 문을 열지 못했어요: %@. 다시 해 보는 중이에요", service, why.phrase)};
  }
  const PlimCore::RelayLineWatch& line = host.remoteDoor.line;
  return {*state->url,
          line.isOut()
              ? RowText(RelayDoor::unreached(host.policy, line.why().value_or("")))
              : "Claude는 설정 > 커넥터 > 사용자 지정 커넥터 추가, ChatGPT는 개발자 모드의 새 앱(인증 OAuth)에 "
                "붙여 넣어요",
          RowChoice{std::string(HostOption::copy), "복사",
                    "Claude나 ChatGPT의 커넥터에 이 주소를 붙여 넣고, 폰에 뜨는 카드에서 허락해요"}};
}

std::vector<HostOption> addressRows(const Host& host, Lang lang) {
  const Address now = addressShown(host);
  HostOption row = RowPlace{"remoteDoor.address", PlimProtocol::OptionPages::agent, "이 Mac의 주소", "AI 연결"}.row(
      lang, say(now.value.phrase, lang));
  row.change = HostOption::Change::elsewhere;
  row.how = say(now.how.phrase, lang);
  if (now.action) row.action = now.action->in(lang);
  return {std::move(row)};
}

/// What the client of an agent on this computer needs.
std::vector<HostOption> localRows(const Host& host, Lang lang) {
  const uint16_t port = host.launch.mcpPort;
  const auto closed = host.closedDoors.find(port);
  const bool isOpen = port != 0 && closed == host.closedDoors.end();
  HostOption row =
      RowPlace{"localDoor.address", PlimProtocol::OptionPages::agent, "이 Mac 에이전트가 쓸 주소", "AI 연결"}.row(
          lang, isOpen ? "http://" + doorText(port, lang) + "/mcp"
                       : say(port == 0 ? phrase("꺼짐") : phrase("열지 못함"), lang));
  row.change = HostOption::Change::elsewhere;
  if (isOpen) {
    const std::string token = (PlimCore::PlimFolder::path() / "mcp-token").string();
    row.how = say(phrase("에이전트 프로그램의 MCP 서버 설정에 이 주소와, %@에 있는 토큰을 넣어요", token), lang);
  } else if (port != 0) {
    row.how = say(closed->second, lang);
    row.waits = true;
  }
  return {std::move(row)};
}

void copyAddress(Host& host, const PlimProtocol::ChangeOption&, const std::string&) {
  const std::optional<std::string> url = RemoteDoorFile::load().value_or(RemoteDoorFile::State()).url;
  if (url) host.work.start([&clipboard = *host.desktop.clipboard, url = *url] { clipboard.setText(url); });
}

}  // namespace

std::optional<PlimWords::Phrase> missingOutsideDoor(const Host& host) {
  const std::string missing = RelayDoor::missingService(host.policy);
  if (missing.empty()) return std::nullopt;
  return phrase("services.json에 %@ 대신 쓸 서비스가 없어요", missing);
}

std::optional<PlimWords::Phrase> whyNoOutsideDoor(const Host& host) {
  if (const std::optional<PlimWords::Phrase> missing = missingOutsideDoor(host)) return missing;
  if (host.launch.on(PlimCore::LaunchSwitch::mcpRelay)) return std::nullopt;
  return phrase("연결 > AI가 밖에서 들어오기를 켜고 plim를 다시 시작해요");
}

HostOptionEntries remoteDoorOptions() {
  return {{.id = "localDoor.address", .rows = localRows},
          {.id = "remoteDoor.address", .rows = addressRows, .pick = copyAddress}};
}

}  // namespace plim_host
