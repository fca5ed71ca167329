#include "PlimHost/Trails/TrailsFile.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"

namespace plim_host {

HostOptionEntries trailOptions() {
  return {settingEntry(
      {"trails.run", PlimProtocol::OptionPages::agent, "화면 작업 다시 하기"},
      fieldSetting(
          TrailsFile::file, &TrailsFile::Settings::run,
          {{"off", "끄기", "에이전트가 남긴 화면 작업은 보관만 하고 다시 하지 않아요"},
           {"on", "켜기",
            "에이전트가 남긴 화면 작업을 한 번에 다시 해요. 단계마다 평소처럼 허락을 묻고, 화면이 다르면 누르기 "
            "전에 멈춰요"}}))};
}

}  // namespace plim_host
