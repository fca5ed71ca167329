#include <fmt/format.h>

#include <algorithm>

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/SwitchStore.h"
#include "PlimHost/Launch/LaunchFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Settings/Guards.h"
#include "PlimHost/Vault/VaultFile.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimVault/Shared/E2EStore.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Loop/VaultCheck.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"
#include "plim-host/Options/VaultJoins.h"
#include "plim-host/Options/VaultReads.h"
#include "plim-host/Options/VaultTalks.h"

/// The vault that devices share: who is in it, and the words by which one gets in.
namespace plim_host {
namespace {

using PlimProtocol::ChangeOption;
using PlimProtocol::HostOption;
using PlimVault::E2EStore;
using PlimWords::Lang;
using PlimWords::phrase;
using PlimWords::whyOf;
using Work = std::function<void()>;

constexpr const char* givesUp = "giveUp";

HostOption stateRow(const std::string& id, RowText title, const PlimWords::Phrase& state, Lang lang) {
  HostOption row = RowPlace{id, PlimProtocol::OptionPages::vault, std::move(title)}.row(lang, say(state, lang));
  row.change = HostOption::Change::elsewhere;
  return row;
}

/// Whether this machine is in a shared vault; missing while that is not known.
const E2EStore::Here* hereOf(const Host& host) {
  const auto& here = host.vaultShown.snapshot->here;
  return here ? here->read() : nullptr;
}
const PlimWords::Phrase* whyNotHere(const Host& host) {
  const auto& here = host.vaultShown.snapshot->here;
  return here ? here->failed() : nullptr;
}

/// Whether this machine could come into a shared vault, in which it is not yet.
bool mayComeIn(const Host& host, const E2EStore::Here& here) {
  return !here.inVault && Base::isSetUp(host.policy.serviceURL);
}

/// Opens a window on this machine's screen, where there is one.
void addButton(HostOption& row, const Host& host, const RowChoice& button, Lang lang) {
  if (host.ownScreen) row.action = button.in(lang);
}

/// By the ids of the buttons.
void openWindow(Host& host, const ChangeOption& change, const std::string& who) {
  if (!host.ownScreen || !host.vault.shared) return;
  const char* window = change.id == "vaultCode" ? "recovery code" : "join";
  logLine(fmt::format("vault: {} window ({}) asked by {}", window, change.value, who));
  if (change.value == "show") showRecoveryCode(host, who);
  if (change.value == "recover") typeRecoveryCode(host, who);
  if (change.value == "add") typeJoinCode(host, who);
  if (change.value == "ask") showJoinCode(host, who);
}

// The recovery code.

std::vector<HostOption> recoveryRows(const Host& host, Lang lang) {
  constexpr const char* id = "vaultCode";
  if (auto* why = whyNotHere(host)) return {stateRow(id, "복구 코드", phrase("읽지 못했어요: %@", *why), lang)};
  const E2EStore::Here* here = hereOf(host);
  if (!here) return {};
  if (here->codeWaits) {
    HostOption row = stateRow(id, "복구 코드", phrase("아직 적지 않았어요"), lang);
    row.waits = true;
    addButton(
        row, host,
        {"show", "Mac에서 보기",
         "Mac 화면에만 24단어가 떠요. 폰과 에이전트에는 보이지 않아요. 종이에 적고 세 단어를 다시 넣으면 이 Mac은 "
         "코드를 잊어요. 모든 기기를 잃어도 이 코드로 금고를 되찾아요"},
        lang);
    return {row};
  }
  if (mayComeIn(host, *here)) {
    HostOption row = stateRow(id, "복구 코드로 가져오기", phrase("이 Mac은 plim 금고에 없어요"), lang);
    addButton(
        row, host,
        {"recover", "Mac에서 입력",
         "다른 Mac에서 만든 plim 금고를 그 24단어로 가져와요. Mac 화면에서 입력해요. 가져오면 그 금고에 있던 다른 "
         "기기는 모두 빠져요"},
        lang);
    return {row};
  }
  if (!here->inVault) return {};
  HostOption row = stateRow(id, "복구 코드", phrase("적어 두었어요"), lang);
  row.how = say(phrase("plim 금고를 만들 때 적은 24단어예요. plim는 사본을 갖고 있지 않아요"), lang);
  return {row};
}

/// A row into which words are typed.
HostOption wordsRow(const std::string& id, RowText title, const PlimWords::Phrase& how, Lang lang) {
  HostOption row = RowPlace{id, PlimProtocol::OptionPages::vault, std::move(title)}.row(lang, "");
  row.input = HostOption::Input::text;
  row.how = say(how, lang);
  return row;
}

std::vector<HostOption> recoveryWordsRows(const Host& host, Lang lang) {
  const E2EStore::Here* here = hereOf(host);
  if (!here || !mayComeIn(host, *here)) return {};
  return {
      wordsRow("vaultCodeWords", "복구 코드 24단어 넣기",
               phrase("다른 Mac에서 만든 plim 금고를 이 24단어로 가져와요. 넣으면 바로 가져오고, 그 금고에 있던 다른 "
                      "기기는 모두 빠져요"),
               lang)};
}

// Getting in.

std::vector<HostOption> joinRows(const Host& host, Lang lang) {
  constexpr const char* id = "vaultJoin";
  if (auto* why = whyNotHere(host)) return {stateRow(id, "다른 Mac 더하기", phrase("읽지 못했어요: %@", *why), lang)};
  const E2EStore::Here* here = hereOf(host);
  if (!here) return {};
  if (here->inVault) {
    HostOption row = stateRow(id, "다른 Mac 더하기", phrase("새 Mac의 8단어로"), lang);
    addButton(row, host,
              {"add", "Mac에서 입력",
               "새 Mac의 금고 위치에서 '이 Mac을 금고에 넣기'를 누르면 8단어가 떠요. 그 단어를 이 Mac에 넣고 폰에서 "
               "허용하면, 그 Mac도 금고의 값을 모두 읽고 써요"},
              lang);
    return {row};
  }
  if (!mayComeIn(host, *here)) return {};
  HostOption row = stateRow(id, "이 Mac을 금고에 넣기", phrase("이 Mac은 plim 금고에 없어요"), lang);
  addButton(
      row, host,
      {"ask", "Mac에서 코드 보기",
       "이 Mac 화면에 8단어가 떠요. 금고에 있는 Mac의 '다른 Mac 더하기'에 그 단어를 넣고 폰에서 허용하면 들어가요. "
       "코드는 10분 동안만 쓸 수 있어요"},
      lang);
  return {row};
}

std::vector<HostOption> joinWordsRows(const Host& host, Lang lang) {
  const E2EStore::Here* here = hereOf(host);
  if (!here || !here->inVault) return {};
  return {wordsRow("vaultJoinWords", "새 Mac의 8단어 넣기",
                   phrase("새 Mac의 금고 위치에서 '이 Mac을 금고에 넣기'를 누르면 8단어가 떠요. 그 단어를 여기에 넣고 "
                          "Return을 누르면, 폰에서 허용할지 물어요"),
                   lang)};
}

// Who is in it.

std::string seatID(const E2EStore::Seat& seat) {
  return "vaultDevice." + Base::hex(std::string_view(seat.key.signing.bytes).substr(0, 8));
}

HostOption seatRow(const E2EStore::Seat& seat, Lang lang) {
  if (seat.thisMac) return stateRow(seatID(seat), seat.name, phrase("이 Mac"), lang);
  if (seat.recovery) {
    HostOption row = stateRow(seatID(seat), "복구 코드", phrase("종이에 적은 24단어"), lang);
    row.how = say(phrase("모든 기기를 잃었을 때 금고를 되찾는 길이라 뺄 수 없어요"), lang);
    return row;
  }
  HostOption row = stateRow(seatID(seat), seat.name, phrase("금고의 기기"), lang);
  row.action =
      RowChoice{"remove", "빼기",
                "이 기기를 금고에서 빼고 금고 열쇠를 새로 만들어요. 빠진 기기는 그 뒤에 넣은 값을 읽지 못해요. "
                "이미 읽은 값은 그 기기에 남을 수 있으니, 잃어버린 기기라면 중요한 값은 바꿔 주세요"}
          .in(lang);
  row.action->confirm =
      say(phrase("%@을(를) 금고에서 뺄까요? 다시 넣으려면 그 기기에서 참가 코드로 들어와야 해요", seat.name), lang);
  return row;
}

std::vector<HostOption> seatRows(const Host& host, Lang lang) {
  const auto& seats = host.vaultShown.snapshot->seats;
  if (!seats) return {};
  if (auto* why = seats->failed()) {
    return {stateRow("vaultDevice", "금고의 기기", phrase("읽지 못했어요: %@", *why), lang)};
  }
  std::vector<HostOption> rows;
  if (auto* all = seats->read()) {
    for (const E2EStore::Seat& seat : *all) rows.push_back(seatRow(seat, lang));
  }
  return rows;
}

Work removeSeat(Host& host, const ChangeOption& change, const std::string& who) {
  const auto& seats = host.vaultShown.snapshot->seats;
  const auto* all = seats ? seats->read() : nullptr;
  if (!all || change.value != "remove") return {};
  const auto found = std::ranges::find(*all, change.id, seatID);
  if (found == all->end()) return {};
  return [shared = host.vault.shared, seat = *found, who] {
    try {
      shared->remove(seat.key);
    } catch (const std::exception& error) {
      throw OptionRefused(phrase("빼지 못했어요: %@", whyOf(error)));
    }
    logLine("vault: removed device " + seat.name + " by " + who + ", new vault key");
  };
}

/// Also out of a vault that cannot be read any more, as when another device put this one out or the server lost it.
std::vector<HostOption> leaveRows(const Host& host, Lang lang) {
  const E2EStore::Here* here = hereOf(host);
  if (!here || !here->inVault) return {};
  HostOption row = stateRow("vaultLeave", "plim 금고에서 나가기", phrase("이 Mac"), lang);
  const auto& seats = host.vaultShown.snapshot->seats;
  if (const PlimWords::Phrase* why = seats ? seats->failed() : nullptr) {
    row.value = say(phrase("읽지 못했어요: %@", *why), lang);
    row.action =
        RowChoice{givesUp, "나가기",
                  "이 컴퓨터는 다른 금고를 만들거나 다른 금고에 들어갈 수 있어요. 이 금고의 열쇠는 남으니, 다시 "
                  "읽게 되면 돌아올 수 있어요"}
            .in(lang);
    row.action->confirm = say(phrase("지금 읽지 못하는 plim 금고에서 나갈까요?"), lang);
    return {row};
  }
  row.action =
      RowChoice{"leave", "나가기", "이 Mac은 그 금고의 값을 더는 읽지 못해요. 다른 기기에는 그대로 있어요"}.in(lang);
  row.action->confirm = say(phrase("이 Mac을 plim 금고에서 뺄까요? 다시 들어오려면 참가 코드가 있어야 해요"), lang);
  return {row};
}

/// The last device may go once nothing is lost by it: the vault in use lies elsewhere, with what it held, and the words
/// by which the shared one is taken back are on paper. So may one that cannot read the vault, if the person said so.
void leave(E2EStore& shared, PlimCore::SwitchStore& store, bool isGivenUp) {
  const PlimVault::VaultRefusal lastDevice(PlimVault::VaultRefusal::Undroppable::lastDevice);
  try {
    shared.leave();
    // Whatever is kept next would make another shared vault.
    if (store.current().id == VaultFile::shared) {
      store.move(VaultFile::here, false, [] { VaultFile::write("place", VaultFile::here); });
    }
    return;
  } catch (const PlimVault::VaultRefusal& refusal) {
    if (refusal != lastDevice && !isGivenUp) throw;
  } catch (const std::exception&) {
    if (!isGivenUp || shared.here().codeWaits) throw;
  }
  if (store.current().id == VaultFile::shared) {
    throw OptionRefused(isGivenUp ? phrase("먼저 '이 컴퓨터에서 이어 쓰기'로 금고를 옮겨 주세요")
                                  : phrase("금고에 남는 기기가 없어요. 복구 코드를 적어 두고 금고 위치를 이 Mac으로 "
                                           "바꾸면 나갈 수 있어요"));
  }
  shared.abandon();
}

/// Back into the vault that was given up.
std::vector<HostOption> takeUpRows(const Host& host, Lang lang) {
  const E2EStore::Here* here = hereOf(host);
  if (!here || here->inVault || !here->givenUp) return {};
  HostOption row = stateRow("vaultTakeUp", "전에 쓰던 plim 금고", phrase("이 컴퓨터에 열쇠가 있어요"), lang);
  row.action = RowChoice{"takeUp", "다시 들어가기", "서버에 그 금고가 있으면 참가 코드 없이 다시 읽고 써요"}.in(lang);
  return {row};
}

// What the server shows and this machine saw go.

std::string doubtID(const PlimVault::VaultMemory::Member& member) {
  return "vaultDoubt." + Base::hex(std::string_view(member.key.signing.bytes).substr(0, 8));
}

std::string namesOf(const std::vector<std::string>& names, Lang lang) {
  constexpr size_t most = 12;
  std::vector<std::string> some(names.begin(), names.begin() + ptrdiff_t(std::min(names.size(), most)));
  if (names.size() > most) some.push_back(say(phrase("그 밖에 %@개", names.size() - most), lang));
  return some.empty() ? say(phrase("없어요"), lang) : Base::joined(some, ", ");
}

/// Who belongs to the vault afterwards is the same with either answer.
void tellOfMembers(HostOption& row, const PlimVault::VaultDoubt::About& doubt, Lang lang) {
  std::string& detail = *row.action->detail;
  if (!doubt.backIn.empty()) {
    detail += ". " + say(phrase("다시 들어오는 기기: %@", namesOf(doubt.backIn, lang)), lang);
  }
  if (!doubt.out.empty()) detail += ". " + say(phrase("금고에서 빠지는 기기: %@", namesOf(doubt.out, lang)), lang);
}

constexpr const char* asOnServer = "vaultDoubt.server";

/// The other answer where this machine could bring back what it knows.
HostOption asOnServerRow(const PlimVault::VaultDoubt::About& doubt, Lang lang) {
  HostOption row =
      stateRow(asOnServer, "서버에 있는 대로 쓰기",
               phrase("다른 기기가 이미 되돌려 놓았거나, 되돌아올 항목을 그사이 일부러 지웠을 때 쓰세요"), lang);
  row.action = RowChoice{"accept", "그대로 쓰기",
                         phrase("이 컴퓨터가 마지막으로 본 대로 돌아오지 않는 항목: %@. 지웠지만 다시 있는 항목: %@",
                                namesOf(doubt.back, lang), namesOf(doubt.again, lang))}
                   .in(lang);
  tellOfMembers(row, doubt, lang);
  row.action->confirm = say(phrase("금고를 서버가 보여 주는 예전 상태로 되돌릴까요?"), lang);
  return row;
}

HostOption earlierRow(const PlimVault::VaultDoubt::About& doubt, Lang lang) {
  HostOption row = stateRow("vaultDoubt", "plim 금고가 예전 상태로 돌아갔어요",
                            phrase("서버를 백업에서 되살렸거나, 누가 예전 값을 다시 보여 주는 거예요"), lang);
  row.waits = true;
  const PlimWords::Phrase onlyMembers = phrase("항목은 그대로이고, 기기 목록만 예전 것이에요");
  if (doubt.isKnown) {
    const bool isOfItems = !doubt.back.empty() || !doubt.again.empty();
    row.action = RowChoice{"accept", "되돌려 놓기",
                           isOfItems ? phrase("서버의 금고를 이 컴퓨터가 마지막으로 본 대로 되돌려 놓아요. 돌아오는 "
                                              "항목: %@. 다시 지우는 항목: %@",
                                              namesOf(doubt.back, lang), namesOf(doubt.again, lang))
                                     : onlyMembers}
                     .in(lang);
    tellOfMembers(row, doubt, lang);
    row.action->confirm = say(phrase("서버의 금고를 이 컴퓨터가 마지막으로 본 상태로 되돌릴까요?"), lang);
    return row;
  }
  row.action =
      RowChoice{"accept", "예전 상태 쓰기",
                doubt.older.empty() && doubt.lost.empty()
                    ? onlyMembers
                    : phrase("예전 것으로 돌아가거나 다시 나타나는 항목: %@. 사라지는 항목: %@. 백업에서 되살린 적이 "
                             "없다면 쓰지 말고, 금고를 이 컴퓨터로 옮겨 이어 쓰세요",
                             namesOf(doubt.older, lang), namesOf(doubt.lost, lang))}
          .in(lang);
  tellOfMembers(row, doubt, lang);
  row.action->confirm = say(phrase("금고를 서버가 보여 주는 예전 상태로 되돌릴까요?"), lang);
  return row;
}

/// Of the whole list: whoever had a hand in it may be any of those who are new.
HostOption strangeRow(const PlimVault::VaultDoubt::About& doubt, Lang lang) {
  std::vector<std::string> names;
  for (const auto& member : doubt.members) names.push_back(member.name);
  std::vector<RowChoice> choices = {
      {"accept", "그대로 두기", "모두 내 기기예요. 금고의 값을 모두 읽고 써요. 금고 열쇠는 새로 만들어요"}};
  if (!names.empty()) {
    choices.push_back({"refuse", "빼기",
                       "모르는 기기가 있어요. 새로 들어온 기기를 모두 빼고 금고 열쇠를 새로 만들어요. 내 기기는 참가 "
                       "코드로 다시 들어오면 돼요"});
  }
  const RowPlace place{"vaultDoubt", PlimProtocol::OptionPages::vault,
                       phrase("금고의 기기 목록이 이상하게 바뀌었어요. 새로 들어온 기기: %@", namesOf(names, lang))};
  HostOption row = place.row(lang, "", choices);
  row.waits = true;
  return row;
}

std::vector<HostOption> doubtRows(const Host& host, Lang lang) {
  const auto& doubt = host.vaultShown.snapshot->doubt;
  if (!doubt) return {};
  if (doubt->kind == PlimVault::VaultDoubt::Kind::earlier) {
    std::vector<HostOption> rows = {earlierRow(*doubt, lang)};
    if (!doubt->back.empty() || !doubt->again.empty()) rows.push_back(asOnServerRow(*doubt, lang));
    return rows;
  }
  if (doubt->kind == PlimVault::VaultDoubt::Kind::strange) return {strangeRow(*doubt, lang)};
  std::vector<HostOption> rows;
  for (const auto& member : doubt->members) {
    const RowPlace place{doubtID(member), PlimProtocol::OptionPages::vault,
                         phrase("%@이(가) 금고에 다시 들어와 있어요", member.name)};
    rows.push_back(place.row(lang, "",
                             {{"accept", "그대로 두기", "다시 넣은 기기가 맞아요. 금고의 값을 모두 읽고 써요"},
                              {"refuse", "빼기", "금고에서 뺀 기기예요. 다시 빼고 금고 열쇠를 새로 만들어요"}}));
    rows.back().waits = true;
  }
  return rows;
}

/// Nothing of the shared vault lies on this machine after a start, so that the secret filter does not know its values.
std::vector<HostOption> unknownRows(const Host& host, Lang lang) {
  const VaultSnapshot& now = *host.vaultShown.snapshot;
  if (!isVaultShared(host) || !now.names.failed() || now.copied > 0 || !host.vault.digests->isEmpty()) return {};
  HostOption row =
      stateRow("vaultUnknown", "plim 금고의 값이 아직 에이전트에게 가려지지 않아요",
               phrase("컴퓨터를 켠 뒤로 금고를 읽지 못했어요. 읽을 때까지 금고의 값을 화면에 띄워 두지 마세요"), lang);
  row.waits = true;
  return {row};
}

/// The person spoke of what the rows showed, which may be one of several members.
Work answerDoubt(Host& host, const ChangeOption& change, const std::string& who, const OptionAsker& asker) {
  if (!host.vault.shared || !host.vaultShown.snapshot->doubt) return {};
  PlimVault::VaultDoubt::About all = *host.vaultShown.snapshot->doubt, read = all;
  if (all.kind == PlimVault::VaultDoubt::Kind::returned) {
    std::erase_if(read.members, [&](const auto& each) { return doubtID(each) != change.id; });
  }
  if (change.id == asOnServer) read.isKnown = false;
  const bool isAccepted = change.value == "accept";
  return [shared = host.vault.shared, all, read, isAccepted, id = change.id, who, device = keyOf(host, asker)] {
    isAccepted ? shared->accept(all, read) : shared->refuse(all, read);
    for (const auto& member : read.members) {
      if (isAccepted) Guards::noteMember(member.key, device);
    }
    logLine("vault: " + id + (isAccepted ? " accepted by " : " refused by ") + who);
  };
}

HostOptionEntry entry(std::string id, HostOptionEntry::Rows rows, const OptionPick& pick) {
  const auto where = [pick](Host& host, const ChangeOption& change, const std::string& who, const OptionAsker& asker) {
    return host.vault.shared ? pick(host, change, who, asker) : Work();
  };
  return {.id = std::move(id), .rows = std::move(rows), .pick = where, .many = true};
}

}  // namespace

HostOptionEntries sharedVaultOptions() {
  auto recoverLater = [](Host& host, const ChangeOption& change, const std::string& who) -> Work {
    return [shared = host.vault.shared, words = change.value, who] { throw OptionDone(recover(*shared, words, who)); };
  };
  auto admitLater = [](Host& host, const ChangeOption& change, const std::string& who) -> Work {
    return [shared = host.vault.shared, &confirmer = host.confirmer, &policy = host.policy, words = change.value, who] {
      admit(*shared, joinerOf(*shared, words), who,
            [&](const PlimVault::JoinAsk& ask) { return isJoinApproved(confirmer, policy, ask); });
    };
  };
  return {{.id = "vaultUnknown", .rows = unknownRows},
          {.id = "vaultDoubt", .rows = doubtRows, .pick = answerDoubt, .many = true},
          {.id = "vaultCode", .rows = recoveryRows, .pick = openWindow},
          entry("vaultCodeWords", recoveryWordsRows, recoverLater),
          {.id = "vaultJoin", .rows = joinRows, .pick = openWindow},
          entry("vaultJoinWords", joinWordsRows, admitLater)};
}

HostOptionEntries vaultDeviceOptions() {
  auto leaveLater = [](Host& host, const ChangeOption& change, const std::string& who) -> Work {
    return [shared = host.vault.shared, &store = *host.vault.store, isGivenUp = change.value == givesUp, who] {
      leave(*shared, store, isGivenUp);
      logLine("vault: this machine left the shared vault, asked by " + who);
    };
  };
  auto takeUpLater = [](Host& host, const ChangeOption&, const std::string& who) -> Work {
    return [shared = host.vault.shared, who] {
      shared->takeUp();
      logLine("vault: this machine is back in the shared vault that it gave up, asked by " + who);
    };
  };
  return {entry("vaultDevice", seatRows, removeSeat), entry("vaultLeave", leaveRows, leaveLater),
          entry("vaultTakeUp", takeUpRows, takeUpLater)};
}

}  // namespace plim_host
