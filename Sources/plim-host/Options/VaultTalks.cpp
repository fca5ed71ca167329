#include "plim-host/Options/VaultTalks.h"

#include <algorithm>
#include <numeric>
#include <random>

#include "Base/Threads/Mailbox.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Launch/LaunchFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/VaultDesk/VaultWindows.h"
#include "PlimVault/Book/VaultCodes.h"
#include "PlimVault/Shared/E2EStore.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Options/VaultJoins.h"
#include "plim-host/Options/VaultReads.h"

namespace plim_host {
namespace {

using PlimVault::E2EStore;
using PlimVault::JoinCode;
using PlimVault::RecoveryCode;
using PlimWords::phrase;
using PlimWords::Phrase;
using PlimWords::whyOf;
using Answer = VaultWindows::Answer;

/// One talk in the window, on a thread of its own.
class Talk {
 public:
  using Answers = Base::Mailbox<std::optional<Answer>>;

  /// `title`: of its window, and of what the phone reads at its end.
  Talk(const Host& host, const char* title, std::string who)
      : who(std::move(who)),
        policy(host.policy),
        screen(*host.ownScreen),
        shared(*host.vault.shared),
        confirmer(host.confirmer),
        language(host.language),
        keep_(host.vault.shared),
        title_(title) {}

  std::string text(const Phrase& phrase) const { return say(phrase, language); }
  std::string text(const char* korean) const { return text(PlimWords::phraseOf(korean)); }
  VaultPage page(const Phrase& heading, const Phrase& said, const char* close) const {
    return {.window = text(title_), .heading = text(heading), .said = text(said), .close = close ? text(close) : ""};
  }
  /// For the words that only the person may see.
  VaultPage secretPage(const Phrase& heading, const Phrase& said, const char* close) const {
    VaultPage made = page(heading, said, close);
    made.foot = text("폰 화면과 에이전트에는 보이지 않아요");
    made.unheard =
        text("에이전트도 듣게 되니 화면을 읽는 프로그램에는 단어를 알리지 않아요. 믿는 사람에게 읽어 달라고 하세요");
    return made;
  }

  std::shared_ptr<Answers> show(const VaultPage& page) const {
    auto answers = std::make_shared<Answers>();
    screen.words().show(page, [answers](const std::optional<Answer>& answer) { answers->put(answer); });
    return answers;
  }
  /// Missing once the person closed the window.
  std::optional<Answer> ask(const VaultPage& page) const { return show(page)->take().value_or(std::nullopt); }
  void work(const Phrase& heading, const Phrase& said) const {
    VaultPage waiting = page(heading, said, nullptr);
    waiting.isBusy = true;
    show(waiting);
  }
  void end(const Phrase& said) const { show(page(PlimWords::phraseOf(title_), said, "닫기")); }

  const std::string who;
  const PlimCore::Policy& policy;
  const OwnScreen screen;
  E2EStore& shared;
  PlimMCP::PhoneConfirmer& confirmer;
  const PlimWords::Lang language;

 private:
  const std::shared_ptr<E2EStore> keep_;
  const char* const title_;
};

void start(Host& host, Talk talk, void (*script)(const Talk&)) {
  host.work.start([talk = std::move(talk), script, post = host.post] {
    try {
      script(talk);
    } catch (const std::exception& error) {
      logLine(std::string("vault window: ") + error.what());
    }
    post(vaultChanged());
  });
}

std::vector<size_t> somePlaces(size_t count) {
  std::vector<size_t> all(RecoveryCode::wordCount), some;
  std::iota(all.begin(), all.end(), size_t{0});
  std::ranges::sample(all, std::back_inserter(some), std::ptrdiff_t(count), std::random_device());
  return some;
}

/// Asks for some words of the paper, and forgets the code once they are right. False when the person wants to look
/// again; missing when they went away.
std::optional<bool> isForgotten(const Talk& talk, const RecoveryCode& code) {
  const std::vector<size_t> places = somePlaces(size_t(talk.policy.vaultRecoveryChecks));
  VaultPage check =
      talk.page(phrase("적은 단어 확인"),
                phrase("적은 종이를 보고 이 단어들을 넣어 주세요. 맞으면 이 Mac은 코드를 잊어요."), nullptr);
  for (const size_t place : places) check.fields.push_back(talk.text(phrase("%@번째", place + 1)));
  check.back = talk.text("단어 다시 보기");
  check.next = talk.text("확인");
  while (const std::optional<Answer> answer = talk.ask(check)) {
    if (!answer->next) return false;
    check.entries = answer->typed;
    size_t right = 0;
    while (right < places.size() && code.matches(answer->typed.at(right), places[right])) right++;
    if (right < places.size()) {
      check.problem = talk.text(phrase("%@번째 단어가 달라요. 적은 종이를 다시 봐 주세요.", places[right] + 1));
      continue;
    }
    try {
      talk.shared.codeWritten();
      return true;
    } catch (const std::exception& error) {
      check.problem = talk.text(phrase("코드를 지우지 못했어요: %@", whyOf(error)));
    }
  }
  return std::nullopt;
}

void showRecovery(const Talk& talk) {
  // The words open the whole vault, and a phone may have asked for them while nobody sits here.
  if (const auto refusal = talk.screen.confirm(talk.text(phrase("plim 금고의 복구 코드를 화면에 보여요")))) {
    return talk.end(phrase("%@", *refusal));
  }
  std::optional<RecoveryCode> code;
  try {
    code = talk.shared.codeToShow();
  } catch (const std::exception& error) {
    return talk.end(phrase("복구 코드를 읽지 못했어요: %@", whyOf(error)));
  }
  if (!code) return talk.end(phrase("이 Mac에는 보여 줄 복구 코드가 없어요. 이미 적어 두었어요."));
  VaultPage words = talk.secretPage(phrase("복구 코드"),
                                    phrase("모든 기기를 잃어도 이 24단어로 plim 금고를 되찾아요. 종이에 순서대로 적어 "
                                           "두세요. 사진이나 메모 앱에는 두지 마세요."),
                                    "나중에");
  words.words = code->words();
  words.next = talk.text("다 적었어요");
  while (talk.ask(words)) {
    const std::optional<bool> forgotten = isForgotten(talk, *code);
    if (!forgotten) return;
    if (!*forgotten) continue;
    logLine("vault: the recovery code is written down, asked by " + talk.who);
    return talk.end(phrase("이 Mac은 복구 코드를 잊었어요. 적은 종이는 금고 열쇠와 같아요. 안전한 곳에 두세요."));
  }
}

void typeRecovery(const Talk& talk) {
  VaultPage page = talk.page(phrase("복구 코드로 가져오기"),
                             phrase("plim 금고를 만들 때 적은 24단어를 순서대로 넣어 주세요. 단어마다 앞 네 글자만 "
                                    "넣어도 돼요. 가져오면 그 금고에 "
                                    "있던 다른 기기는 모두 빠지고, 이 Mac과 복구 코드만 남아요."),
                             "취소");
  page.typed = RecoveryCode::wordCount;
  page.next = talk.text("가져오기");
  while (const std::optional<Answer> answer = talk.ask(page)) {
    page.entries = answer->typed;
    talk.work(phrase("가져오는 중"),
              phrase("%@에서 금고를 읽고, 이 Mac의 열쇠로 다시 잠가요.", talk.policy.serviceDomain));
    try {
      return talk.end(recover(talk.shared, answer->typed.at(0), talk.who));
    } catch (const OptionRefused& refused) {
      page.problem = refused.why(talk.language);
    }
  }
}

/// The machine whose words the person typed; missing when they went away.
std::optional<Joiner> typedJoiner(const Talk& talk) {
  VaultPage page =
      talk.page(phrase("다른 Mac 더하기"),
                phrase("새 Mac의 금고에서 '이 Mac을 금고에 넣기'를 누르면 8단어가 떠요. 그 단어를 순서대로 "
                       "넣어 주세요. 앞 네 글자만 넣어도 돼요."),
                "취소");
  page.typed = JoinCode::wordCount;
  page.next = talk.text("다음");
  while (const std::optional<Answer> answer = talk.ask(page)) {
    page.entries = answer->typed;
    talk.work(phrase("plim 금고"), phrase("묻는 Mac을 읽는 중"));
    try {
      return joinerOf(talk.shared, answer->typed.at(0));
    } catch (const OptionRefused& refused) {
      page.problem = refused.why(talk.language);
    }
  }
  return std::nullopt;
}

void typeJoin(const Talk& talk) {
  const std::optional<Joiner> joiner = typedJoiner(talk);
  if (!joiner) return;
  const std::string& name = joiner->ask.name;
  VaultPage asked = talk.page(phrase("%@이(가) 들어오려고 해요", name),
                              phrase("더하면 그 Mac도 금고의 값을 모두 읽고 써요. 지금 옆에 있는 내 Mac이 맞을 때만 "
                                     "더해 주세요. 폰에서 한 번 더 허용을 받아요."),
                              "거절");
  asked.next = talk.text("더하기");
  if (!talk.ask(asked)) return;
  talk.work(phrase("plim 금고"), phrase("폰에서 허용을 기다리는 중"));
  try {
    admit(talk.shared, *joiner, talk.who, [&](const PlimVault::JoinAsk& ask) {
      const bool isApproved = isJoinApproved(talk.confirmer, talk.policy, ask);
      if (isApproved) talk.work(phrase("plim 금고"), phrase("금고 열쇠를 %@에 건네는 중", name));
      return isApproved;
    });
    talk.end(phrase("%@을(를) 금고에 더했어요. 그 Mac 화면에 들어왔다고 떠요.", name));
  } catch (const OptionRefused& refused) {
    talk.end(phrase("%@", refused.why(talk.language)));
  }
}

/// Asks again and again whether somebody let this machine in, until the time is up or the person goes away.
void waitForEntry(const Talk& talk, const JoinCode& code) {
  VaultPage page = talk.secretPage(phrase("이 Mac을 금고에 넣기"),
                                   phrase("금고에 있는 Mac에서 금고 > 다른 Mac 더하기를 누르고 이 8단어를 넣어 주세요. "
                                          "폰에서 허용하면 여기에 들어왔다고 떠요."),
                                   "취소");
  page.words = code.words();
  page.left = talk.text("뒤에 코드가 끝나요");
  const Base::Clock& clock = Base::monotonicClock();
  const double until = clock.now() + talk.policy.vaultJoinLife;
  std::shared_ptr<Talk::Answers> closed;
  auto say = [&](std::string problem) {
    if (closed && page.problem == problem) return;
    page.problem = std::move(problem);
    page.seconds = until - clock.now();
    closed = talk.show(page);
  };
  say("");
  Base::Monitor pause;
  while (!closed->takeNow() && !Base::currentStop().stop_requested()) {
    if (clock.now() >= until) {
      return talk.end(phrase("10분이 지나 코드가 끝났어요. 다시 하려면 창을 다시 열어 주세요."));
    }
    try {
      if (const std::optional<std::string> by = talk.shared.joined(code)) {
        return talk.end(
            phrase("금고에 들어왔어요. %@에서 넣어 줬어요. 금고 위치에서 plim 금고를 고르면 이 Mac이 그 값을 "
                   "써요.",
                   *by));
      }
      say("");
    } catch (const PlimVault::VaultRefusal& refusal) {
      return talk.end(phrase("들어온 답을 믿을 수 없어 멈췄어요: %@. 새 코드로 다시 해 주세요.", refusal.why));
    } catch (const std::exception& error) {
      say(talk.text(phrase("%@에 닿지 못했어요. 다시 보는 중이에요: %@", talk.policy.serviceDomain, whyOf(error))));
    }
    Base::Monitor::Hold hold(pause);
    hold.wait(clock, clock.now() + talk.policy.vaultJoinPoll, [] { return false; });
  }
}

void showJoin(const Talk& talk) {
  talk.work(phrase("plim 금고"), phrase("코드를 만드는 중"));
  std::optional<JoinCode> code;
  try {
    code = talk.shared.askToJoin();
  } catch (const std::exception& error) {
    return talk.end(phrase("코드를 올리지 못했어요: %@", whyOf(error)));
  }
  waitForEntry(talk, *code);
}

}  // namespace

void showRecoveryCode(Host& host, const std::string& who) { start(host, Talk(host, "복구 코드", who), showRecovery); }
void typeRecoveryCode(Host& host, const std::string& who) { start(host, Talk(host, "복구 코드", who), typeRecovery); }
void showJoinCode(Host& host, const std::string& who) { start(host, Talk(host, "plim 금고", who), showJoin); }
void typeJoinCode(Host& host, const std::string& who) { start(host, Talk(host, "plim 금고", who), typeJoin); }

}  // namespace plim_host
