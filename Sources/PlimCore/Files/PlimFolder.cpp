#include "PlimCore/Files/PlimFolder.h"

#include "Base/Files/PersonFolders.h"

namespace PlimCore::PlimFolder {

const Base::Path& path() {
  static const Base::Path folder = Base::PersonFolders::config() / "plim";
  return folder;
}

}  // namespace PlimCore::PlimFolder
