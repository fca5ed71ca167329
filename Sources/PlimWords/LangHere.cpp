#include "PlimWords/LangHere.h"

#include "Base/Text/Text.h"

namespace PlimWords {

Lang langHere(const std::vector<std::string>& tags, const std::function<bool()>& showsKorean) {
  for (const std::string& each : tags) {
    const std::string language = Base::lower(each.substr(0, each.find_first_of("-_")));
    if (language == "en" || (language == "ko" && showsKorean())) return langOfTag(language);
  }
  return Lang::en;
}

}  // namespace PlimWords
