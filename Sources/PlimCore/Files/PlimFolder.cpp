#include "PlimCore/Files/PlimFolder.h"

namespace PlimCore::PlimFolder {

const Base::Path& path() {
  static const Base::Path folder = Base::homeFolder() / "Library/Application Support/plim";
  return folder;
}

}  // namespace PlimCore::PlimFolder
