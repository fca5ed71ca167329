#include "PlimMCP/Approval/PhoneCard.h"

#include "Base/UnlessEmpty.h"

namespace PlimMCP {

std::optional<int64_t> PhoneCard::doing() const {
  if (primary) return primary;
  if (auto_) return static_cast<int64_t>(auto_->button);
  auto yes = answers.find(PlimCore::PromptAnswer::yes);
  return yes == answers.end() ? std::nullopt : std::optional(yes->second);
}

std::optional<std::map<std::string, int64_t>> PhoneCard::wireAnswers() const {
  return Base::unlessEmpty(PlimCore::wire(answers));
}

}  // namespace PlimMCP
