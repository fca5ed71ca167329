#include "PlimHost/Owner/MacOwner.h"

namespace plim_host {

using Outcome = System::OwnerCheck::Outcome;

std::optional<std::string> MacOwner::confirm(const std::string& reason) const {
  try {
    const Outcome outcome = check_.ask([&] { return windows_.password(reason); });
    if (outcome == Outcome::confirmed) return std::nullopt;
    return outcome == Outcome::cancelled ? "본인 확인을 취소해서 채우지 않았어요" : "본인 확인을 하지 못했어요";
  } catch (const std::exception& error) {
    return "본인 확인을 하지 못했어요: " + std::string(error.what());
  }
}

void MacOwner::ask(const PlimProtocol::HostOption::Choice& choice, std::function<void()> then) {
  if (!choice.owner.value_or(false)) return then();
  asking_.start([this, then = std::move(then)] {
    try {
      if (check_.ask([&] { return windows_.password("plim 금고를 열어요"); }) == Outcome::confirmed) then();
    } catch (const std::exception& error) {
      windows_.alert("금고를 열지 못했어요", error.what());
    }
  });
}

}  // namespace plim_host
