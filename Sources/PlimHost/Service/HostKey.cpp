#include "PlimHost/Service/HostKey.h"

#include <fmt/format.h>

#include <cstdio>

#include "Base/Files/NewFile.h"
#include "PlimCore/Settings/Policy.h"
#include "System/Crypto/Certificates.h"

namespace plim_host::HostKey {

bool ensure(const Base::Path& path, const std::string& password) {
  if (std::filesystem::exists(std::filesystem::symlink_status(path))) return false;
  Base::makeFolders(path.parent_path());
  Base::createFile(path, System::newIdentity("plim host", 3650, password));
  return true;
}

int command(const std::vector<std::string>& arguments) {
  if (arguments.empty() || arguments.size() > 2) {
    fmt::print(stderr, "usage: plim-host identity FILE [PASSWORD]\n");
    return 2;
  }
  const std::string password = arguments.size() > 1 ? arguments[1] : PlimCore::Policy::standard().identityPassword;
  try {
    if (ensure(std::filesystem::absolute(arguments[0]), password)) return 0;
    fmt::print(stderr, "{} is there already, and stays as it is.\n", arguments[0]);
  } catch (const std::exception& error) {
    fmt::print(stderr, "{}\n", error.what());
  }
  return 1;
}

}  // namespace plim_host::HostKey
