#include "plim-host/Options/VaultDialogs.h"

#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/SwitchStore.h"
#include "PlimCore/Vault/VaultValue.h"
#include "PlimFill/Fill/AutoFillList.h"
#include "PlimHost/Launch/LaunchFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/VaultDesk/KeepForm.h"
#include "PlimHost/VaultDesk/VaultBrowser.h"
#include "PlimHost/VaultDesk/VaultWindows.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Loop/NotesRead.h"
#include "plim-host/Options/VaultReads.h"

namespace plim_host {
namespace {

using PlimCore::SecretRef;
using PlimWords::Lang;
using PlimWords::phrase;
using PlimWords::phraseOf;

void confirm(const OwnScreen& screen, const PlimWords::Phrase& reason, Lang lang) {
  if (const auto refusal = screen.confirm(say(reason, lang))) throw OptionRefused(phrase("%@", *refusal));
}

/// Missing when the item has no such part.
std::optional<std::string> partOf(PlimCore::SecretFilter& filter, SecretRef::Kind kind, const std::string& item) {
  try {
    return PlimFill::AutoFillList::personPart(filter, {kind, item});
  } catch (const std::exception&) {
    return std::nullopt;
  }
}

std::string valueOf(PlimCore::SecretFilter& filter, const std::string& item) {
  std::optional<std::string> value = partOf(filter, SecretRef::Kind::named, item);
  if (!value) throw OptionRefused(phrase("'%@' 값을 읽지 못했어요", item));
  return *std::move(value);
}

/// With the passwords before the present one, the newest first.
RevealedItem revealed(const std::string& item, const std::string& value, const std::vector<std::string>& earlier,
                      PlimCore::SecretFilter& filter, double clears, Lang lang) {
  auto text = [&](const char* korean) { return say(phraseOf(korean), lang); };
  RevealedItem shown{
      .window = text("plim 금고의 값"),
      .name = item,
      .said = say(phrase("복사한 값은 %@초 뒤 클립보드에서 지워져요. 에이전트에게는 보이지 않아요.", int64_t(clears)),
                  lang),
      .parts = {},
      .unheard =
          text("에이전트도 듣게 되니 화면을 읽는 프로그램에는 값을 알리지 않아요. 복사해서 쓸 곳에 붙여 넣으세요"),
      .copy = text("복사"),
      .copied = text("복사함"),
      .close = text("닫기"),
      .clears = clears};
  const std::optional<std::string> account = partOf(filter, SecretRef::Kind::account, item);
  if (account) shown.parts.push_back({text("아이디"), *account});
  shown.parts.push_back({text(account ? "암호" : "값"), value});
  if (const auto code = partOf(filter, SecretRef::Kind::oneTime, item))
    shown.parts.push_back({text("인증 코드"), *code});
  for (size_t at = 0; at < earlier.size(); at++) shown.parts.push_back({say(stepsBack(at), lang), earlier[at]});
  return shown;
}

}  // namespace

std::function<void()> showingValue(Host& host, const std::string& item, const std::string& who,
                                   const OptionAsker& asker) {
  if (asker.device || !host.ownScreen) {
    throw OptionRefused(phrase("값은 누른 기기에서만 보여요. iPhone에서는 금고 기기가 된 iPhone의 보기로 봐요"));
  }
  return [screen = *host.ownScreen, &filter = *host.filter, &vault = *host.vault.store, &gate = *host.vault.gate, item,
          who, lang = host.language, clears = host.policy.vaultCopyClear] {
    confirm(screen, phrase("plim 금고의 %@을(를) 보여 줘요", item), lang);
    if (!gate.isOpen()) gate.open();
    const std::string value = valueOf(filter, item);
    logLine("vault: " + item + " shown by " + who);
    const std::vector<std::string> earlier = PlimCore::VaultValue::of(vault.value(item).value_or("")).previous;
    screen.words().reveal(revealed(item, value, earlier, filter, clears, lang));
  };
}

std::function<void()> openingNote(Host& host, const std::string& item, const std::string& who,
                                  const OptionAsker& asker) {
  if (!host.ownScreen) return {};
  return [screen = *host.ownScreen, &filter = *host.filter, &gate = *host.vault.gate, post = host.post, item, who,
          lang = host.language, isHere = !asker.device] {
    // From elsewhere nobody knows who sits at this screen.
    if (!isHere || !gate.isOpen()) confirm(screen, phrase("plim 금고의 %@을(를) 보여 줘요", item), lang);
    if (!gate.isOpen()) gate.open();
    const std::string text = valueOf(filter, item);
    logLine("vault: note " + item + " opened by " + who);
    const auto read = std::make_shared<NotesRead>();
    read->add(item, text);
    screen.words().ask(
        KeepForm::ofNote(item, text, lang, [post, read](const PlimProtocol::KeepValue& note, const Reply& reply) {
          post({"note", [=](Host& host) { keepValue(host, note, OwnScreen::who, reply, read); }});
        }));
  };
}

std::function<void()> passingLock(Host& host, const std::string& item, const OptionAsker& asker,
                                  std::function<void()> work) {
  return [screen = asker.device ? std::nullopt : host.ownScreen, &filter = *host.filter, &gate = *host.vault.gate, item,
          lang = host.language, work = std::move(work)] {
    if (!gate.isOpen()) {
      if (!screen) throw OptionRefused(phrase("금고가 잠겨 있어요. Face ID로 연 다음 다시 골라 주세요"));
      confirm(*screen, phrase("plim 금고를 열어요"), lang);
      gate.open();
    }
    valueOf(filter, item);
    work();
  };
}

}  // namespace plim_host
