#include "PlimProtocol/Messages/OptionPages.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"

namespace plim_host {

HostOptionEntries connectionOptions() {
  using PlimCore::LaunchSwitch;
  constexpr const char* page = PlimProtocol::OptionPages::connection;
  return {launchEntry({"flag.rendezvous", page, "밖에서 폰으로 연결"}, LaunchSwitch::rendezvous,
                      "집 밖에서도 폰이 plim.example로 이 Mac을 찾아요"),
          launchEntry({"flag.mapPort", page, "공유기 포트 열기"}, LaunchSwitch::mapPort,
                      "공유기가 허락하면(NAT-PMP) 밖에서 더 빨리 붙어요")};
}

}  // namespace plim_host
