#include "PlimProtocol/Messages/Push.h"

#include <algorithm>
#include <set>

#include "Base/Text/ASCII.h"

namespace PlimProtocol {

using PlimWords::phrase;

bool PushToken::isWellFormed() const {
  const bool fits = token.size() >= 32 && token.size() <= 200;
  return fits &&
         std::ranges::all_of(token, [](char c) { return Base::ASCII::isHexDigit(c) && !Base::ASCII::isUpper(c); });
}

std::vector<PushRequest::Button> PushRequest::buttons(Kind kind, PlimWords::Lang lang) {
  const auto button = [&](const char* answer, const PlimWords::Phrase& title) {
    return Button{answer, PlimWords::say(title, lang)};
  };
  switch (kind) {
    case Kind::signIn:
      return {button("no", phrase("거절")), button("yes", phrase("승인"))};
    case Kind::confirm:
      return {button("no", phrase("거절")), button("yes", phrase("허용")), button("always", phrase("항상 허용"))};
    default:
      return {};
  }
}

std::string PushRequest::category(Kind kind) { return "plim." + std::string(Base::textOf(kind)); }

PushRequest::Kind PushRequest::forCard(const std::optional<std::map<std::string, int64_t>>& answers, int64_t buttons) {
  std::set<int64_t> reached, all;
  for (const Button& each : PushRequest::buttons(Kind::confirm, PlimWords::Lang::en)) {
    if (answers && answers->contains(each.answer)) reached.insert(answers->at(each.answer));
  }
  for (int64_t each = 0; each < buttons; each++) all.insert(each);
  return reached == all ? Kind::confirm : Kind::ask;
}

BASE_FIELDS(PushToken) {
  field("token", it.token);
  field("sandbox", it.sandbox);
}

BASE_FIELDS(PushRequest) {
  field("token", it.token);
  field("sandbox", it.sandbox);
  field("kind", it.kind);
  field("title", it.title);
  field("body", it.body);
  field("card", it.card);
  field("at", it.at);
  field("life", it.life);
}

}  // namespace PlimProtocol
