#include "PlimCore/Person/PlimNeeds.h"

#include "Base/Text/Text.h"
#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

BASE_FIELDS(PlimNeed) {
  field("id", it.id);
  field("at", it.at);
  field("client", it.client);
  field("door", it.door);
  field("doing", it.doing);
  field("blocked", it.blocked);
  field("need", it.need);
  field("state", it.state);
  field("answer", it.answer);
  field("answeredAt", it.answeredAt);
}

NeedError NeedError::noSuchNeed(const std::string& id) {
  return NeedError("no need " + id + "; report_need without doing lists the ids");
}
NeedError NeedError::emptyAnswer() { return NeedError("answer is empty"); }

std::optional<std::string> NeedDraft::refusal(const CorePolicy& policy) const {
  for (const auto& [label, text] : {std::pair("doing", &doing), {"blocked", &blocked}, {"need", &need}}) {
    if (Base::trimmed(*text).empty()) return std::string(label) + " is empty";
    if (Base::characters(*text) > static_cast<size_t>(policy.needMaxChars)) {
      return label + (" is over " + std::to_string(policy.needMaxChars)) + " characters";
    }
  }
  return std::nullopt;
}

PlimNeeds::PlimNeeds(size_t kept, std::vector<PlimNeed> saved, Save save)
    : book_('n', kept, std::move(saved),
            [save = std::move(save)](const std::vector<PlimNeed>& all, const std::vector<PlimNeed>&) {
              if (save) save(all);
            }) {}

std::vector<PlimNeed> PlimNeeds::open() const {
  return book_.oldestFirst([](const PlimNeed& each) { return each.state == PlimNeed::State::open; });
}

PlimNeed PlimNeeds::add(NeedDraft draft, double at) {
  return book_.add({.at = at,
                    .client = std::move(draft.client),
                    .door = draft.door,
                    .doing = std::move(draft.doing),
                    .blocked = std::move(draft.blocked),
                    .need = std::move(draft.need)});
}

PlimNeed PlimNeeds::close(const std::string& id, std::string_view answer, double at) {
  std::string_view words = Base::trimmed(answer);
  if (words.empty()) throw NeedError::emptyAnswer();
  std::optional<PlimNeed> closed = book_.change(id, [&](PlimNeed& need) {
    need.state = PlimNeed::State::closed;
    need.answer = words;
    need.answeredAt = at;
  });
  if (!closed) throw NeedError::noSuchNeed(id);
  return *closed;
}

}  // namespace PlimCore
