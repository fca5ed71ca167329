#include <filesystem>

#include "Base/Threads/Monitor.h"
#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Input/Input.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Service/Launcher.h"
#include "PlimHost/Service/ServiceCommands.h"
#include "PlimHost/Settings/SettingFiles.h"
#include "PlimHost/Updates/AppBundle.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostDesktop.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"
#include "plim-host/Start/CommandLine.h"
#include "plim-host/Start/OwnHome.h"

namespace plim_host {
namespace {

using PlimProtocol::HostOption;
using PlimProtocol::OptionPages::mac;
using PlimWords::Lang;
using PlimWords::phrase;
using PlimWords::whyOf;

/// What the host needs of the desktop. `missing` tells what is wrong without it, and what helps.
HostOptionEntry permissionEntry(const char* id, const char* title, PlimWords::Phrase (*missing)(),
                                std::function<bool(const HostDesktop&)> has) {
  auto rows = [=](const Host& host, Lang lang) {
    const bool allowed = has(host.desktop);
    HostOption row = RowPlace{id, mac, title}.row(lang, say(allowed ? phrase("허용됨") : phrase("꺼짐"), lang));
    row.change = HostOption::Change::elsewhere;
    if (!allowed) {
      row.waits = true;
      row.how = say(missing(), lang);
    }
    return std::vector{std::move(row)};
  };
  return {.id = id, .rows = rows};
}

/// Only where something is wrong.
std::vector<HostOption> fileLockRows(const Host&, Lang lang) {
  static const bool hasLocks = homeHasLocks();  // a disk stays what it is
  if (hasLocks) return {};
  HostOption row = RowPlace{"files.locks", mac, "설정 저장"}.row(lang, say(phrase("꺼짐"), lang));
  row.change = HostOption::Change::elsewhere;
  row.waits = true;
  row.how = say(phrase("홈 폴더가 있는 디스크에서 파일을 잠글 수 없어 바꾼 것이 저장되지 않아요. 홈 폴더를 이 컴퓨터의 "
                       "디스크로 옮겨 주세요."),
                lang);
  return {std::move(row)};
}

/// The same for files that hold what the person chose.
std::vector<HostOption> damagedFileRows(const Host&, Lang lang) {
  std::vector<HostOption> rows;
  for (const auto& [key, file] : settingFiles()) {
    try {
      if (file.read) file.read();
    } catch (const std::exception& error) {
      const std::string name(key);
      HostOption row = RowPlace{"files.damaged." + name, mac, "설정 저장"}.row(lang, name);
      row.change = HostOption::Change::elsewhere;
      row.waits = true;
      row.how = say(phrase("%@을 읽을 수 없어서 거기서 고른 것이 지금은 쓰이지 않아요. 고치거나 지워 주세요: %@",
                           (PlimCore::PlimFolder::path() / name).string(), whyOf(error)),
                    lang);
      rows.push_back(std::move(row));
    }
  }
  return rows;
}

std::vector<HostOption> serviceRows(const Host&, Lang lang) {
  bool installed = std::filesystem::exists(ServiceCommands::agentFile());
  HostOption row =
      RowPlace{"service", mac, "로그인할 때 켜기"}.row(lang, say(installed ? phrase("켜짐") : phrase("꺼짐"), lang));
  row.change = HostOption::Change::elsewhere;
  const std::string program = Launcher::typed();
  row.how = installed ? say(phrase("끄면 plim도 함께 꺼져요: %@", program + " service uninstall"), lang)
            : AppBundle::own() ? program + " service install"
                               : "scripts/host-app.sh";
  return {std::move(row)};
}

std::vector<HostOption> restartRows(const Host& host, Lang lang) {
  size_t waiting = LaunchFile::waiting(host.launch.settings, host.launch.switches);
  HostOption row = RowPlace{HostOption::restartID, mac, "plim 다시 시작"}.row(
      lang, say(waiting > 0 ? phrase("%@개가 기다려요", waiting) : phrase("바뀐 것 없음"), lang));
  row.change = HostOption::Change::elsewhere;
  if (ServiceCommands::isThisProcess()) {
    row.how = say(phrase("다음 시작부터인 설정이 지금 적용돼요"), lang);
    row.action =
        RowChoice{"restart", "지금 다시 시작", "몇 초 동안 폰과 에이전트의 연결이 끊겼다가 다시 이어져요"}.in(lang);
  } else {
    row.how = say(phrase("터미널의 plim-host를 끄고 다시 실행해요"), lang);
  }
  return {std::move(row)};
}

void restart(Host& host, const PlimProtocol::ChangeOption&, const std::string& who) {
  logLine("restart asked by " + who);
  host.restart = ServiceCommands::restartSoon(host.policy);
}

}  // namespace

HostOptionEntries macOptions() {
  return {permissionEntry(
              "permission.screen", "화면 기록",
              [] { return phrase("에이전트와 폰이 이 화면을 보지 못해요. %@", screenAdvice()); },
              [](const HostDesktop& desktop) { return desktop.input->allowed(); }),
          permissionEntry(
              "permission.input", "손쉬운 사용 (입력)",
              [] { return phrase("에이전트와 폰이 프로그램을 읽지 못해요. %@", readingAdvice()); },
              [](const HostDesktop& desktop) { return desktop.accessibility->trusted(); }),
          {.id = "files.locks", .rows = fileLockRows},
          {.id = "files.damaged", .rows = damagedFileRows, .many = true},
          {.id = "service", .rows = serviceRows},
          switchEntry({"flag.menuBar", mac, "메뉴 막대 항목"},
                      {.which = PlimCore::LaunchSwitch::menuBar,
                       .whenOn =
                           [](const Host&) {
                             return "패널과 멈추기, 설정이 여기 있어요. 끄면 plim가 창 없이 돌고, 앱 메뉴에서 plim를 "
                                    "열면 다시 켜져요";
                           }}),
          {.id = HostOption::restartID, .rows = restartRows, .pick = restart}};
}

}  // namespace plim_host
