#include "PlimCore/Secrets/SecretRules.h"

#include <algorithm>

#include "Base/Text/Text.h"

namespace PlimCore {

BASE_FIELDS(SecretPattern) {
  field("name", it.name);
  field("regex", it.regex);
}

BASE_FIELDS(KeyPage) {
  field("site", it.site);
  field("titleWords", it.titleWords);
}

BASE_FIELDS(SecretRulesFile) {
  field("patterns", it.patterns);
  field("level", it.level);
  field("keyPages", it.keyPages);
  field("reveal", it.reveal);
  field("shown", it.shown);
}

bool KeyPage::covers(const TextPlace& place) const {
  if (!place.site && !place.title) return false;
  const std::string host = Base::lower(place.site.value_or(""));
  if (!site.empty() && host != site && !host.ends_with("." + site)) return false;
  return titleWords.empty() || std::ranges::any_of(titleWords, [&](const std::string& word) {
           return Base::containsLoosely(place.title.value_or(""), word);
         });
}

const std::vector<KeyPage>& KeyPage::builtIn() {
  static const std::vector<KeyPage> pages = {
      {"",
       {"API key", "API token", "Access key", "Access token", "Personal access token", "Secret key", "Client secret",
        "Service account key", "App password", "Recovery code", "Signing secret", "API 키", "API 토큰", "액세스 키",
        "액세스 토큰", "비밀 키", "시크릿 키", "앱 비밀번호", "복구 코드"}}};
  return pages;
}

}  // namespace PlimCore
