#include "PlimCore/Files/PlimFolder.h"

#include "Base/Files/PersonFolders.h"

namespace PlimCore::PlimFolder {

const Base::Path& path() {
  using namespace Base::PersonFolders;
  static const Base::Path folder = movedOr(Base::homeFolder() / "Library/Application Support/plim", config() / "plim");
  return folder;
}

}  // namespace PlimCore::PlimFolder
