#include "Base/Files/PersonFolders.h"

#include <cstdlib>

namespace Base::PersonFolders {
namespace {

/// A path that is not whole does not count.
Path placeOf(const char* variable, const char* usual) {
  const char* given = std::getenv(variable);
  return given && *given == '/' ? Path(given) : homeFolder() / usual;
}

}  // namespace

Path config() { return placeOf("XDG_CONFIG_HOME", ".config"); }
Path data() { return placeOf("XDG_DATA_HOME", ".local/share"); }
Path state() { return placeOf("XDG_STATE_HOME", ".local/state"); }

}  // namespace Base::PersonFolders
