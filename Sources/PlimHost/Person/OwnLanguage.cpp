#include "PlimHost/Person/OwnLanguage.h"

#include "Desktop/Session/Session.h"
#include "PlimWords/LangHere.h"

namespace plim_host {

PlimWords::Lang ownLanguage() { return PlimWords::langHere(Desktop::languages(), Desktop::showsKorean); }

}  // namespace plim_host
