#include "PlimHost/Keys/HandoffKeyFile.h"

#include "Base/Text/Text.h"
#include "Base/Time/LocalDate.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Keys/BookCommand.h"
#include "PlimHost/Log/Log.h"

namespace plim_host {

int HandoffKeyFile::command(const std::vector<std::string>& arguments) {
  static constexpr BookCommand words = {
      .word = "handoff-keys",
      .one = "handoff key",
      .none =
          "No program has a handoff key. One gets it when you approve its card (POST /handoff-keys on the local "
          "door).",
      .unknown = "No handoff key is called ",
      .refused = ". A running plim-host refuses them from the next request."};
  HandoffKeyFile keys(PlimCore::PlimFolder::path(), logLine);
  return words.run<PlimMCP::HandoffKey>(arguments, keys, [](const PlimMCP::HandoffKey& key) {
    return key.id + "  " + key.label + "  made " + Base::localText({key.made}) +
           ", keychain groups: " + Base::joined(key.groups, ", ");
  });
}

}  // namespace plim_host
