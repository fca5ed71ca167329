#include "PlimCore/Shared/BearerKey.h"

#include <algorithm>

#include "Base/Text/Text.h"

namespace PlimCore {

std::string BearerKey::Refusal::text() const {
  switch (why) {
    case Why::notHeaderText:
      return "the key has a character at " + std::to_string(position) +
             " that a header cannot carry (a space, a line break, a control or a non-ASCII character)";
    case Why::empty:
      return "the key is empty";
    case Why::trailingSpace:
      return "the key ends with a line break or a space";
    case Why::leadingSpace:
      return "the key starts with a line break or a space";
  }
  return {};
}

std::variant<BearerKey, BearerKey::Refusal> BearerKey::check(std::string_view text) {
  std::u32string points = Base::codePoints(text);
  if (points.empty()) return Refusal{Refusal::Why::empty};
  if (Base::isWhiteSpace(points.back())) return Refusal{Refusal::Why::trailingSpace};
  if (Base::isWhiteSpace(points.front())) return Refusal{Refusal::Why::leadingSpace};
  auto wrong = std::ranges::find_if(points, [](char32_t point) { return point < 33 || point > 126; });
  if (wrong != points.end()) return Refusal{Refusal::Why::notHeaderText, static_cast<size_t>(wrong - points.begin())};
  return BearerKey{std::string(text)};
}

Base::JSON recordToJSON(const BearerKey& key, const Base::JSONForm&) { return key.value; }

void recordFromJSON(BearerKey& key, const Base::JSON& json, const Base::JSONForm& form) {
  auto checked = BearerKey::check(Base::fromJSON<std::string>(json, form));
  if (const auto* refusal = std::get_if<BearerKey::Refusal>(&checked)) throw Base::JSONError(refusal->text());
  key = std::get<BearerKey>(std::move(checked));
}

}  // namespace PlimCore
