#include "PlimCore/Records/StepResult.h"

#include <algorithm>

#include "PlimCore/Records/AgentCall.h"

namespace PlimCore {
namespace {

/// As the record of a call has it.
struct Noted {
  bool StepResult::*what;
  const char* name;
  const char* how;
};

constexpr Noted noted[] = {
    {&StepResult::behind, "behind", "ok"},        {&StepResult::typed, "keys", "sent"},
    {&StepResult::landed, "landed", "ok"},        {&StepResult::brokenLine, "broken_line", "text"},
    {&StepResult::hidden, "hidden", "ok"},        {&StepResult::opened, "opened", "ok"},
    {&StepResult::noDialog, "no_dialog", "menu"}, {&StepResult::stays, "stays", "ok"},
};

}  // namespace

const Base::Bound<std::shared_ptr<StepResult>> StepResult::current;

void StepResult::note(bool StepResult::*what) {
  if (const std::shared_ptr<StepResult>* running = current.get()) (**running).*what = true;
  const Noted& its = *std::ranges::find(noted, what, &Noted::what);
  CallSteps::note({its.name, its.how});
}

}  // namespace PlimCore
