#include "PlimHost/Keys/GrantFile.h"

#include "Base/Time/LocalDate.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Keys/BookCommand.h"
#include "PlimHost/Log/Log.h"

namespace plim_host {

int GrantFile::command(const std::vector<std::string>& arguments) {
  static constexpr BookCommand words = {
      .word = "tokens",
      .one = "sign-in",
      .none = "No sign-in has a token. A connector (Claude, ChatGPT) gets one when you approve it on your phone.",
      .unknown = "No sign-in is called ",
      .refused = ". A running plim-host refuses their tokens from the next request."};
  GrantFile grants(PlimCore::PlimFolder::path(), logLine);
  return words.run<PlimMCP::Grants::Grant>(arguments, grants, [](const PlimMCP::Grants::Grant& grant) {
    const std::string client = grant.client ? " (" + *grant.client + ")" : "";
    // The running host writes it down once an hour.
    const std::string used = grant.used ? ", last used within an hour of " + Base::localText({*grant.used}) : "";
    return grant.id + "  " + grant.asker + client + "  signed in " + Base::localText({grant.made}) + used +
           ", token until " + Base::localText({grant.accessUntil}) + ", renewable until " +
           Base::localText({grant.refreshUntil});
  });
}

}  // namespace plim_host
