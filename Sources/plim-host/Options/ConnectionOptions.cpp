#include "Base/Text/URL.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"

namespace plim_host {
namespace {

using PlimCore::LaunchSwitch;
using PlimProtocol::OptionPages::connection;
using PlimWords::phrase;

std::optional<RowSwitch::Settled> unavailable(const std::optional<PlimWords::Phrase>& why) {
  if (!why) return std::nullopt;
  return RowSwitch::Settled{{"off", "내 서비스가 있어야 해요"}, *why};
}

}  // namespace

HostOptionEntries connectionOptions() {
  return {switchEntry({"flag.rendezvous", connection, "밖에서 폰으로 연결"},
                      {.which = LaunchSwitch::rendezvous,
                       .whenOn =
                           [](const Host& host) {
                             return phrase("집 밖에서도 폰이 %@로 이 Mac을 찾아요", host.policy.serviceDomain);
                           },
                       .settled =
                           [](const Host& host) {
                             return unavailable(Base::isSetUp(host.policy.serviceURL) ? std::nullopt
                                                                                      : std::optional(noService()));
                           }}),
          switchEntry({"flag.mcpRelay", connection, "AI가 밖에서 들어오기"},
                      {.which = LaunchSwitch::mcpRelay,
                       .whenOn =
                           [](const Host& host) {
                             return phrase("%@ 주소로 원격 에이전트가 들어와요. 암호는 이 Mac에서만 풀려요",
                                           host.policy.serviceDomain);
                           },
                       .settled = [](const Host& host) { return unavailable(missingOutsideDoor(host)); }}),
          switchEntry({"flag.mapPort", connection, "공유기 포트 열기"},
                      {.which = LaunchSwitch::mapPort,
                       .whenOn = [](const Host&) { return "공유기가 허락하면(NAT-PMP) 밖에서 더 빨리 붙어요"; }})};
}

}  // namespace plim_host
