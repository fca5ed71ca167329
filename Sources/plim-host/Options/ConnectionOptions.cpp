#include "Base/Text/URL.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"

namespace plim_host {

using PlimCore::LaunchSwitch;
using PlimProtocol::OptionPages::connection;
using PlimWords::phrase;

HostOptionEntries connectionOptions() {
  return {switchEntry({"flag.rendezvous", connection, "밖에서 폰으로 연결"}, LaunchSwitch::rendezvous,
                      [](const Host& host) {
                        if (!Base::isSetUp(host.policy.serviceURL)) return noService();
                        return phrase("집 밖에서도 폰이 %@로 이 Mac을 찾아요", host.policy.serviceDomain);
                      }),
          switchEntry({"flag.mcpRelay", connection, "AI가 밖에서 들어오기"}, LaunchSwitch::mcpRelay,
                      [](const Host& host) {
                        if (!Base::isSetUp(host.policy.serviceURL)) return noService();
                        return phrase("%@ 주소로 원격 에이전트가 들어와요. 암호는 이 Mac에서만 풀려요",
                                      host.policy.serviceDomain);
                      }),
          switchEntry({"flag.mapPort", connection, "공유기 포트 열기"}, LaunchSwitch::mapPort,
                      [](const Host&) { return "공유기가 허락하면(NAT-PMP) 밖에서 더 빨리 붙어요"; })};
}

}  // namespace plim_host
