#include "PlimCore/Vault/SwitchStore.h"
#include "PlimProtocol/Messages/Keeping.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"
#include "plim-host/Start/LaunchFile.h"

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

std::vector<HostOption> macRows(const Host&, Lang lang) {
  const RowPlace place{"macAutoFill", PlimProtocol::OptionPages::vault, "Safari에서 plim 비밀번호 쓰기",
                       "Mac 자동 채우기"};
  return {standing(place, phrase("이 plim.app에는 자동 채우기가 들어 있지 않아요. 새 plim.app을 받으면 생겨요"), lang)};
}

std::vector<HostOption> phoneRows(const Host& host, Lang lang) {
  const RowPlace place{JoinVault::rowID, PlimProtocol::OptionPages::vault, "iPhone에서 쓰기"};
  const std::string& where = host.vault.store->current().id;
  if (where == "icloud") {
    const auto state = phrase(
        "같은 Apple 계정의 iPhone이 iCloud 키체인으로 이 금고를 읽어요. iPhone 설정에서 자동 완성에 plim를 켜면 "
        "채워요");
    return {standing(place, state, lang)};
  }
  if (where != "plim") {
    const auto state = phrase("이 Mac에만 있는 금고는 iPhone에서 읽을 수 없어요. 금고 위치를 바꾸면 돼요");
    return {standing(place, state, lang)};
  }
  const auto& here = host.vaultShown.snapshot.here;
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
  throw OptionRefused([](Lang lang) {
    return say(phrase("이 버튼은 iPhone의 plim 앱에서 눌러 주세요. 앱이 예전 것이면 새로 받아야 해요"), lang);
  });
}

}  // namespace

HostOptionEntries fillOptions() {
  return {{.id = "macAutoFill", .rows = macRows},
          {.id = JoinVault::rowID, .rows = phoneRows, .pick = refuseBarePress, .many = true}};
}

}  // namespace plim_host
