#include "plim-host/Devices/ScreenUnlock.h"

#include "Base/Threads/Within.h"
#include "Desktop/Input/Input.h"
#include "Desktop/Session/Session.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Person/PersonCardID.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Session/Interfaces.h"
#include "PlimCore/Vault/SwitchStore.h"
#include "PlimCore/Vault/VaultGate.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimWords/Phrase.h"
#include "System/Owner/OwnerCheck.h"
#include "plim-host/Devices/Cards.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostDesktop.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Loop/PlimCard.h"
#include "plim-host/Loop/UnlockState.h"

namespace plim_host {
namespace {

using PlimCore::Action;
using PlimWords::Lang;
using PlimWords::phrase;
using Result = UnlockState::Result;

constexpr uint16_t shiftKey = 56, backspaceKey = 51;
constexpr int mostTyped = 16;  // letters that somebody left in the field, as by waking the screen with keys
constexpr int64_t cardID = PlimCore::PersonCardID::unlockWire;

struct UnlockFile {
  std::string password;
};
BASE_JSON(UnlockFile);
BASE_FIELDS(UnlockFile) { field("password", it.password); }

PlimWords::Phrase said(Result result) {
  switch (result) {
    case Result::unlocked:
      return phrase("풀렸어요.");
    case Result::noSetting:
      return phrase("암호 설정이 없어요. Mac의 plim 폴더에 unlock.json이 있어야 해요.");
    case Result::noItem:
      return phrase("설정한 금고 항목을 읽지 못했어요. 다시 시도하지 않았어요.");
    case Result::notTyped:
      return phrase("암호를 넣지 못했어요. 다시 시도하지 않았어요.");
    case Result::overheard:
      return phrase(
          "에이전트가 실행한 프로그램이 화면을 쓰고 있어서 암호를 넣지 않았어요. 에이전트를 멈추고 다시 해 주세요.");
    case Result::refused:
      break;
  }
  return phrase("풀리지 않았어요. 암호가 맞지 않을 수 있어서 다시 시도하지 않았어요. Mac에서 직접 확인해 주세요.");
}

PlimProtocol::PromptShown card(const UnlockState& state, Lang lang) {
  PlimProtocol::PromptShown card{
      .id = cardID,
      .app = "plim",
      .text = say(phrase("Mac이 잠겨 있어요. 이 폰에서 확인하면 금고의 암호로 한 번만 잠금을 풀어 봐요."), lang)};
  if (state.busy) {
    card.note = say(phrase("푸는 중이에요…"), lang);
    return card;
  }
  card.buttons = {say(phrase("잠금 풀기"), lang)};
  if (state.result) card.note = say(said(*state.result), lang);
  card.opens = {0};
  card.primary = 0;
  return card;
}

void show(Host& host) {
  takeCard(host, cardID);
  putCard(host, {.id = cardID,
                 .make = [state = host.unlock](Lang lang) { return card(state, lang); },
                 .at = Base::monotonicClock().now(),
                 .vault = {0},
                 .locked = true});
}

void hide(Host& host) {
  host.unlock = {};
  takeCard(host, cardID);
}

/// What one try works with; it runs beside the host's loop.
struct Try {
  const PlimCore::Policy& policy;
  PlimCore::SecretFilter& filter;
  PlimCore::InputSink& input;
  Desktop::Session& session;
  Desktop::Input& keyboard;
  PlimCore::SecretStore& store;
  std::function<bool(pid_t)> isAgents;

  Result run() const {
    const std::optional<std::string> name = item();
    if (!name) return Result::noSetting;
    session.wakeDisplay();
    // Many lockers ask for the password only after a key, and drop that key.
    for (bool down : {true, false}) keyboard.key(shiftKey, down, 0);
    std::optional<Action> typing;
    try {
      if (!named(store.items(), *name)) return Result::noItem;
      typing = filter.resolve({Action::Type{"{{vault:" + *name + "}}"}}, PlimCore::SecretUse::person()).action;
    } catch (const std::exception&) {
      return Result::noItem;
    }
    Base::pause(Base::monotonicClock(), policy.unlockFieldWait);
    const std::string& password = typing->as<Action::Type>()->text;
    if (session.locked() && session.isAway()) return comeBack(password);
    // Any program of the screen can look like a locker, and read what is typed for another.
    if (session.locked() && isOverheard()) {
      return comeBack(password) == Result::unlocked ? Result::unlocked : Result::overheard;
    }
    // The password goes to the lock screen alone, never to whatever is in front behind it.
    try {
      // Escape would empty the field at once, and closes some locks.
      for (int letter = 0; letter < mostTyped && session.locked() && session.isKeyboardTaken(); letter++) {
        for (bool down : {true, false}) keyboard.key(backspaceKey, down, 0);
      }
      for (const Action& each : {*typing, Action{Action::Key{{.key = "return"}}}}) {
        if (!session.locked()) return Result::unlocked;
        if (!session.isKeyboardTaken()) return Result::notTyped;
        if (isOverheard()) return Result::overheard;
        input.perform(each);
      }
    } catch (const std::exception&) {
      return Result::notTyped;
    }
    return outcome();
  }

  bool isOverheard() const { return std::ranges::any_of(session.programs(), isAgents); }

  /// No key may go to the lock, so the machine itself is asked whether the password is right.
  Result comeBack(const std::string& password) const {
    try {
      const System::OwnerCheck check;
      if (check.ask([&] { return password; }) != System::OwnerCheck::Outcome::confirmed) return Result::refused;
    } catch (const std::exception&) {
      return Result::refused;
    }
    session.comeBack();
    return outcome();
  }

  /// Some lockers fade away for a while.
  Result outcome() const {
    const bool opens = Base::within(2 * policy.unlockSettleWait, 0.1, [&] { return !session.locked(); });
    return opens ? Result::unlocked : Result::refused;
  }

  static std::optional<std::string> item() {
    try {
      const std::optional<UnlockFile> file = PlimCore::PlimFolder::file<UnlockFile>("unlock.json").read();
      if (file && PlimCore::SecretRef::isName(file->password)) return file->password;
    } catch (const std::exception&) {
    }
    return std::nullopt;
  }
};

Event tried(Result result) {
  return {"unlocked", [result](Host& host) {
            logLine("unlock: " + std::string(Base::textOf(result)));
            if (!host.desktop.session->locked()) return hide(host);
            host.unlock = {.up = true, .result = result};
            show(host);
          }};
}

}  // namespace

void lookAtLock(Host& host) {
  const bool locked = host.desktop.session->locked();
  if (locked == host.unlock.up) return;
  if (!locked) return hide(host);
  host.unlock = {.up = true};
  show(host);
}

void unlockChosen(Host& host, const std::string& who) {
  if (!host.unlock.up || host.unlock.busy || !host.input) return;
  host.unlock = {.up = true, .busy = true};
  show(host);
  host.vault.gate->open();
  logLine("unlock: " + who + " asked to unlock the screen");
  host.work.start([post = host.post,
                   attempt = Try{host.policy, *host.filter, *host.input, *host.desktop.session, *host.desktop.input,
                                 *host.vault.store, host.reader.services().isAgents}] { post(tried(attempt.run())); });
}

}  // namespace plim_host
