#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>

#include "Desktop/Apps/Apps.h"
#include "PlimCore/Vault/SwitchStore.h"
#include "PlimHost/Fill/ChromeHelper.h"
#include "PlimHost/Fill/CredentialIDs.h"
#include "PlimHost/Launch/LaunchFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Service/ServiceCommands.h"
#include "PlimHost/Vault/VaultFile.h"
#include "PlimProtocol/Messages/Keeping.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimWords/Phrase.h"
#include "System/Processes/Programs.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostDesktop.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Loop/VaultCheck.h"
#include "plim-host/Options/FillNews.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"
#include "plim-host/Options/VaultReads.h"

/// How the vault reaches password fields here and on an iPhone.
namespace plim_host {
namespace {

using PlimProtocol::HostOption;
using PlimProtocol::JoinVault;
using PlimWords::Lang;
using PlimWords::phrase;

HostOption standing(const RowPlace& place, const PlimWords::Phrase& state, Lang lang) {
  HostOption row = place.row(lang, say(state, lang));
  row.change = HostOption::Change::elsewhere;
  return row;
}

constexpr const char *macID = "macAutoFill", *idsID = "macAutoFill.ids", *byPhoneID = "macAutoFill.byPhone";
constexpr const char *turnsOn = "turnOn", *restarts = "restart", *phone = "phone", *on = "on";

RowPlace macPlace(const char* id, const char* title) {
  return {id, PlimProtocol::OptionPages::vault, title, "Mac 자동 채우기"};
}

HostOption offRow(const RowPlace& place, const PlimWords::Phrase& state, const RowChoice& button, Lang lang) {
  HostOption row = standing(place, state, lang);
  row.action = button.in(lang);
  return row;
}

/// How the person loads the extension, once.
PlimWords::Phrase loading(const ChromeHelper::Browser& browser) {
  return phrase(
      "%@의 확장 프로그램 화면(chrome://extensions)에서 '개발자 모드'를 켜고, '압축해제된 확장 프로그램을 "
      "로드합니다'를 "
      "눌러 이 폴더를 골라 주세요: %@",
      browser.title, ChromeHelper::folder().string());
}

constexpr const char* fillTitle = "브라우저에서 plim 비밀번호 쓰기";

HostOption macHead(const Host& host, Lang lang) {
  const RowPlace place = macPlace(macID, fillTitle);
  if (!ServiceCommands::isThisProcess()) {
    return standing(place, phrase("로그인할 때 켜기를 켠 plim만 자동 채우기에 답해요"), lang);
  }
  if (!host.fills) {
    return offRow(place, phrase("꺼짐"),
                  {restarts, "켜기", "plim가 몇 초 꺼졌다 켜지면 끝나요. 연결된 기기는 다시 붙어요"}, lang);
  }
  const ChromeHelper::Browser* browser = ChromeHelper::installed();
  if (!browser) {
    return standing(place,
                    ChromeHelper::hasOther() ? phrase("Chromium이 있어야 해요. 이 컴퓨터의 Firefox에서는 안 돼요")
                                             : phrase("Chromium이 있어야 해요"),
                    lang);
  }
  if (!host.fillsBrowser) {
    return offRow(place, phrase("%@에 확장 프로그램을 한 번 불러오면 돼요", browser->title),
                  {turnsOn, "켜기", loading(*browser)}, lang);
  }
  HostOption row = standing(place, phrase("켜짐: %@의 로그인 칸에서 plim 표시를 눌러 채워요", browser->title), lang);
  if (isVaultShared(host)) {
    row.action =
        RowChoice{phone, "iPhone에도 켜기", "iPhone에 알림이 가요. plim 설정 맨 위의 켜기를 누르면 끝나요"}.in(lang);
  }
  return row;
}

/// The host leads there; what browsers let nobody else do is said.
[[noreturn]] void turnOn(Host& host) {
  CredentialIDs::turnOn();
  refreshFillIDs(host);
  const ChromeHelper::Browser* browser = ChromeHelper::installed();
  if (!browser) throw OptionRefused(phrase("Chromium이 있어야 해요"));
  ChromeHelper::setUp(System::companion("plim-chrome").parent_path(), Base::homeFolder());
  host.work.start([&apps = *host.desktop.apps, app = browser->app] {
    if (const auto failure = apps.openAddress("chrome://extensions", app)) logLine("autofill: " + *failure);
  });
  throw OptionDone(loading(*browser));
}

std::vector<HostOption> macRows(const Host& host, Lang lang) {
  if (access(System::companion("plim-autofill").c_str(), X_OK) != 0) {
    const auto none = phrase("이 plim.app에는 자동 채우기가 들어 있지 않아요. 새 plim.app을 받으면 생겨요");
    return {standing(macPlace(macID, fillTitle), none, lang)};
  }
  return {
      macHead(host, lang),
      macPlace(idsID, "자동 완성 목록에 아이디 보이기")
          .row(lang, VaultFile::fillIDs(host.policy) ? on : "off",
               onOff("로그인과 패스키의 아이디가 암호 칸의 목록에 떠요. 고르면 plim가 Touch ID로 확인한 뒤 채워요",
                     "목록에 아무것도 올리지 않아요. 암호 칸의 plim 메뉴에서 골라요")),
      macPlace(byPhoneID, "Mac 앞에 없을 때 폰으로 패스키 승인")
          .row(lang, VaultFile::passkeyByPhone(host.policy) ? on : "off",
               onOff("Mac에서 패스키를 쓸 때 Touch ID에 몇 초 답이 없으면 폰에도 카드가 떠요. 폰의 Face ID로 승인해요",
                     "패스키는 Mac의 Touch ID로만 승인해요"))};
}

[[noreturn]] void askPhones(Host& host, const std::string& who) {
  const int64_t phones = host.notify(host, phrase("iPhone에서도 plim 비밀번호 쓰기"),
                                     phrase("plim를 열고 설정 맨 위의 켜기를 눌러 주세요"));
  if (phones == 0) {
    throw OptionRefused(phrase("알림을 받을 iPhone이 없어요. iPhone에서 plim를 한 번 열면 생겨요"));
  }
  logLine(fmt::format("autofill: asked {} iPhone(s) to turn it on, by {}", phones, who));
  throw OptionDone(phrase("iPhone %@대에 알림을 보냈어요", phones));
}

void pickMac(Host& host, const PlimProtocol::ChangeOption& change, const std::string& who) {
  if (change.id == byPhoneID) {
    VaultFile::write("passkeyByPhone", change.value);
    return logLine("autofill: passkeys by phone " + change.value + " by " + who);
  }
  if (change.id == idsID) {
    VaultFile::write("fillIDs", change.value);
    logLine("autofill: ids " + change.value + " by " + who);
    if (change.value == on) return refreshFillIDs(host);
    return CredentialIDs::clear();
  }
  if (change.value == turnsOn) turnOn(host);
  if (change.value == phone) askPhones(host, who);
  logLine("autofill: restart by " + who + ", to load AutoFill's line");
  host.work.start([] {
    try {
      ServiceCommands::restart(false);
    } catch (const std::exception& error) {
      logLine(std::string("autofill: not restarted: ") + error.what());
    }
  });
}

std::vector<HostOption> phoneRows(const Host& host, Lang lang) {
  const RowPlace place{JoinVault::rowID, PlimProtocol::OptionPages::vault, "iPhone에서 쓰기"};
  const std::string& where = host.vault.store->current().id;
  if (where != "plim") {
    const auto state = phrase("이 Mac에만 있는 금고는 iPhone에서 읽을 수 없어요. 금고 위치를 바꾸면 돼요");
    return {standing(place, state, lang)};
  }
  const auto& here = host.vaultShown.snapshot->here;
  if (!here || !here->read() || !here->read()->inVault) return {};
  HostOption row =
      standing(place, phrase("iPhone을 금고 기기로 더하면 Mac이 꺼져 있어도 iPhone이 금고를 읽어요"), lang);
  row.action = RowChoice{JoinVault::join, "이 iPhone 더하기",
                         "Face ID를 거쳐 이 iPhone이 plim 금고의 기기가 돼요. 금고의 기기 목록에서 언제든 뺄 수 있어요"}
                   .in(lang);
  return {row};
}

/// The app joins with words of its own; only an old one sends the bare press.
void refuseBarePress(Host&, const PlimProtocol::ChangeOption&, const std::string&) {
  throw OptionRefused(phrase("이 버튼은 iPhone의 plim 앱에서 눌러 주세요. 앱이 예전 것이면 새로 받아야 해요"));
}

}  // namespace

HostOptionEntries fillOptions() {
  return {{.id = JoinVault::rowID, .rows = phoneRows, .pick = refuseBarePress, .many = true},
          {.id = macID, .rows = macRows, .pick = pickMac, .many = true}};
}

}  // namespace plim_host
