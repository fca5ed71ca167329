#include "PlimHost/Owner/MacOwner.h"

#include "Base/Threads/Monitor.h"
#include "System/Keychain/KeychainKeys.h"

namespace plim_host {

BASE_FIELDS(OwnerQuestion) {
  field("title", it.title);
  field("reason", it.reason);
  field("password", it.password);
  field("yes", it.yes);
  field("no", it.no);
  field("checking", it.checking);
  field("problem", it.problem);
}

using Outcome = System::OwnerCheck::Outcome;
using PlimWords::phrase;
using PlimWords::whyOf;

/// A slip is no refusal: the person gets another try, until they close the window.
Outcome MacOwner::check(const std::string& reason) const {
  const OwnerTurns::Turn turn(turns_);
  if (!turn.came()) return Outcome::cancelled;
  const std::shared_ptr<void> window(nullptr, [this](void*) { windows_.closePassword(); });
  OwnerQuestion question{.title = say(phrase("plim 본인 확인"), lang_),
                         .reason = reason,
                         .password = say(phrase("이 컴퓨터의 로그인 암호"), lang_),
                         .yes = say(phrase("확인"), lang_),
                         .no = say(phrase("취소"), lang_),
                         .checking = say(phrase("암호를 확인하고 있어요"), lang_)};
  while (true) {
    std::vector<std::string> answers;
    const Outcome outcome = check_.ask([&]() -> std::optional<std::string> {
      const std::optional<std::string> given = typed(question);
      answers.push_back(given.value_or(""));
      return given;
    });
    // One of several answers could be any, and a finger gives none.
    if (outcome == Outcome::confirmed) openKeys(answers.size() == 1 ? answers.front() : "", question);
    const bool mayHaveNone = outcome == Outcome::noPassword;
    if ((outcome != Outcome::refused && !mayHaveNone) || answers.empty()) return outcome;
    question.problem = say(mayHaveNone ? phrase("그 암호가 아니거나, 이 계정에 정해 둔 암호가 없어요")
                                       : phrase("그 암호가 아니에요. 다시 넣어 주세요"),
                           lang_);
  }
}

/// What the keychain was sealed with may be the password that the account had before. An empty one was not typed.
void MacOwner::openKeys(const std::string& password, OwnerQuestion question) const {
  System::KeychainKeys& keys = System::KeychainKeys::own();
  if (password.empty() && !keys.waits()) return;
  const bool keeps = check_.keeps(password);
  question.problem =
      say(password.empty() ? phrase("금고를 열려면 이 컴퓨터의 로그인 암호가 있어야 해요")
                           : phrase("금고는 예전 로그인 암호로 잠겨 있어요. 바꾸기 전의 암호를 넣어 주세요"),
          lang_);
  while (!keys.open(password, keeps)) {
    const std::optional<std::string> earlier = typed(question);
    if (!earlier) return;
    keys.open(*earlier, false);
    question.problem = say(phrase("그 암호가 아니에요. 다시 넣어 주세요"), lang_);
  }
}

std::optional<std::string> MacOwner::typed(const OwnerQuestion& question) const {
  const auto answer = std::make_shared<Base::Answer<std::optional<std::string>>>();
  windows_.askPassword(question, [answer](std::optional<std::string> given) { answer->settle(std::move(given)); });
  return answer->wait().value_or(std::nullopt);
}

std::optional<std::string> MacOwner::confirm(const std::string& reason) const {
  try {
    const Outcome outcome = check(reason);
    if (outcome == Outcome::confirmed) return std::nullopt;
    return say(outcome == Outcome::cancelled ? phrase("본인 확인을 취소해서 채우지 않았어요")
                                             : phrase("본인 확인을 하지 못했어요"),
               lang_);
  } catch (const std::exception& error) {
    return say(phrase("본인 확인을 하지 못했어요: %@", whyOf(error)), lang_);
  }
}

void MacOwner::ask(const PlimProtocol::HostOption::Choice& choice, std::function<void()> then,
                   std::function<void()> otherwise) {
  if (!choice.owner.value_or(false)) return then();
  ask(say(phrase("plim 금고를 열어요"), lang_), say(phrase("금고를 열지 못했어요"), lang_), std::move(then),
      std::move(otherwise));
}

void MacOwner::ask(const std::string& reason, const std::string& failure, std::function<void()> then,
                   std::function<void()> otherwise, std::stop_source asking) {
  asking_.start([=, this, then = std::move(then), otherwise = std::move(otherwise)]() mutable {
    const std::stop_callback ends(Base::currentStop(), [&] { asking.request_stop(); });
    const auto scope = Base::stoppingWith(asking.get_token());
    std::string why;
    try {
      const Outcome outcome = check(reason);
      if (outcome == Outcome::confirmed) return then();
      if (outcome == Outcome::refused) why = say(phrase("본인 확인을 하지 못했어요"), lang_);
    } catch (const std::exception& error) {
      why = say(whyOf(error), lang_);
    }
    if (!why.empty()) windows_.alert(failure, why);
    otherwise();
  });
}

}  // namespace plim_host
