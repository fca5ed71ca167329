#include "PlimHost/Fill/ChromeHelper.h"

#include <unistd.h>

#include "Base/JSON/JSON.h"
#include "Base/Text/Text.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Log/Log.h"

namespace plim_host::ChromeHelper {
namespace {

constexpr const char* browsers[] = {"google-chrome", "google-chrome-beta", "google-chrome-unstable", "chromium"};
constexpr const char *name = "app.plim.chrome", *folderName = "chrome-extension";

std::string manifest(const Base::Path& program) {
  return Base::JSON{{"allowed_origins", Base::JSON::Array{"chrome-extension://" + std::string(extension) + "/"}},
                    {"description", "plim passkeys"},
                    {"name", name},
                    {"path", program.string()},
                    {"type", "stdio"}}
      .encoded();
}

}  // namespace

void setUp(const Base::Path& helpers, const Base::Path& home) {
  const Base::Path program = helpers / "plim-chrome", source = helpers / folderName;
  if (access(program.c_str(), X_OK) != 0 || !std::filesystem::exists(source)) return;
  try {
    const Base::Path copy = PlimCore::PlimFolder::path() / folderName;
    std::filesystem::remove_all(copy);
    std::filesystem::copy(source, copy, std::filesystem::copy_options::recursive);
    std::vector<std::string> told;
    for (const char* each : browsers) {
      const Base::Path browser = home / ".config" / each;
      if (!std::filesystem::exists(browser)) continue;
      Base::makeFolders(browser / "NativeMessagingHosts", 0700);
      Base::writeFile(browser / "NativeMessagingHosts" / (std::string(name) + ".json"), manifest(program));
      told.push_back(each);
    }
    logLine("chrome: extension at " + copy.string() + "; helper for " +
            (told.empty() ? "no Chrome yet" : Base::joined(told, ", ")));
  } catch (const std::exception& error) {
    logLine("chrome: could not set up plim's extension: " + std::string(error.what()));
  }
}

}  // namespace plim_host::ChromeHelper
