#include "PlimHost/Service/HostKey.h"

#include "Base/Files/NewFile.h"
#include "System/Crypto/Certificates.h"

namespace plim_host::HostKey {

bool ensure(const Base::Path& path, const std::string& password) {
  if (std::filesystem::exists(std::filesystem::symlink_status(path))) return false;
  Base::makeFolders(path.parent_path());
  Base::createFile(path, System::newIdentity("plim host", 3650, password));
  return true;
}

}  // namespace plim_host::HostKey
