#include "PlimMCP/Approval/PhoneCard.h"

#include "Base/UnlessEmpty.h"

namespace PlimMCP {

std::optional<int64_t> PhoneCard::doing() const {
  if (primary) return primary;
  if (auto_) return static_cast<int64_t>(auto_->button);
  auto yes = answers.find(PlimCore::PromptAnswer::yes);
  return yes == answers.end() ? std::nullopt : std::optional(yes->second);
}

std::vector<int64_t> PhoneCard::typed() const {
  const std::optional<int64_t> first = doing();
  if (!takes || mayStayEmpty || !first) return {};
  std::vector<int64_t> all = {*first};
  // Behind it stands the one that also keeps the value.
  while (takes->input() && hasButton(all.back() + 1)) all.push_back(all.back() + 1);
  return all;
}

std::optional<std::map<std::string, int64_t>> PhoneCard::wireAnswers() const {
  return Base::unlessEmpty(PlimCore::wire(answers));
}

}  // namespace PlimMCP
