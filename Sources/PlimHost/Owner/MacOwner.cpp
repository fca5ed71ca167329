#include "PlimHost/Owner/MacOwner.h"

#include "Base/Threads/Monitor.h"

namespace plim_host {

BASE_FIELDS(OwnerQuestion) {
  field("title", it.title);
  field("reason", it.reason);
  field("password", it.password);
  field("yes", it.yes);
  field("no", it.no);
  field("problem", it.problem);
}

using Outcome = System::OwnerCheck::Outcome;
using PlimWords::phrase;
using PlimWords::whyOf;

/// A slip is no refusal: the person gets another try.
Outcome MacOwner::check(const std::string& reason) const {
  constexpr int most = 3;
  const OwnerTurns::Turn turn(turns_);
  if (!turn.came()) return Outcome::cancelled;
  OwnerQuestion question{say(phrase("plim 본인 확인"), lang_), reason, say(phrase("이 컴퓨터의 로그인 암호"), lang_),
                         say(phrase("확인"), lang_), say(phrase("취소"), lang_)};
  for (int tries = 1;; tries++) {
    bool isAsked = false;
    const Outcome outcome = check_.ask([&]() -> std::optional<std::string> {
      isAsked = true;
      return typed(question);
    });
    if (outcome == Outcome::noPassword) {
      throw PlimWords::SpokenError(
          phrase("이 컴퓨터의 계정에 쓸 수 있는 로그인 암호가 없어요. 암호를 정한 뒤 다시 해 주세요"));
    }
    if (outcome != Outcome::refused || !isAsked || tries == most) return outcome;
    question.problem = say(phrase("그 암호가 아니에요. 다시 넣어 주세요"), lang_);
  }
}

std::optional<std::string> MacOwner::typed(const OwnerQuestion& question) const {
  const auto answer = std::make_shared<Base::Answer<std::optional<std::string>>>();
  windows_.askPassword(question, [answer](std::optional<std::string> given) { answer->settle(std::move(given)); });
  const auto given = answer->wait();
  if (!given) windows_.closePassword();
  return given.value_or(std::nullopt);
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
