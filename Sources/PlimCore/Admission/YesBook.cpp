#include "PlimCore/Admission/YesBook.h"

#include <algorithm>

#include "Base/Time/Clock.h"
#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

bool StepQuestion::operator==(const StepQuestion& other) const {
  return action == other.action && by.asker() == other.by.asker() && at == other.at && leaving == other.leaving &&
         file == other.file;
}

void YesBook::keep(StepQuestion question, int64_t card, bool anywhere) {
  giveBack({std::move(question), clock_.now() + policy_.agentApprovalHold, card, anywhere});
}

void YesBook::giveBack(Yes yes) {
  Base::Monitor::Hold hold(monitor_);
  all_.push_back(std::move(yes));
}

std::optional<YesBook::Yes> YesBook::take(const StepQuestion& question) {
  Base::Monitor::Hold hold(monitor_);
  std::erase_if(all_, [now = clock_.now()](const Yes& each) { return each.until <= now; });
  auto found = std::ranges::find_if(all_, [&](const Yes& each) {
    StepQuestion there = each.to;
    if (each.anywhere) there.at = question.at;
    return there == question;
  });
  if (found == all_.end()) return std::nullopt;
  Yes yes = std::move(*found);
  all_.erase(found);
  if (log_) {
    const std::string which =
        yes.card ? "confirm " + std::to_string(*yes.card) + ": its yes, given after the call that asked had left,"
                 : "a yes whose action could not run is";
    log_(which + " used now by " + question.by.description() + " for " +
         std::string(Base::textOf(question.action.name())));
  }
  return yes;
}

void YesBook::clear() {
  Base::Monitor::Hold hold(monitor_);
  all_.clear();
}

}  // namespace PlimCore
