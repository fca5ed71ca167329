#include "PlimHost/Person/OwnLanguage.h"

#include "Desktop/Session/Session.h"

namespace plim_host {

PlimWords::Lang ownLanguage() {
  const std::vector<std::string> languages = Desktop::languages();
  return PlimWords::langHere(languages.empty() ? std::nullopt : std::optional(languages.front()), Desktop::showsKorean);
}

}  // namespace plim_host
