#include "PlimHost/Fill/ChromeHelper.h"

#include <unistd.h>

#include <algorithm>

#include "Base/JSON/JSON.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Log/Log.h"
#include "System/Crypto/Digest.h"

namespace plim_host::ChromeHelper {
namespace {

constexpr Browser browsers[] = {
    {"Chromium", "org.chromium.Chromium", "chromium", "/usr/bin/chromium"},
    {"Chrome", "com.google.Chrome", "google-chrome", "/usr/bin/google-chrome-stable"},
    {"Chrome Beta", "com.google.Chrome.beta", "google-chrome-beta", "/usr/bin/google-chrome-beta"},
    {"Chrome Dev", "com.google.Chrome.canary", "google-chrome-unstable", "/usr/bin/google-chrome-unstable"}};
bool isProgram(const char* path) { return access(path, X_OK) == 0; }

constexpr const char *name = "app.plim.chrome", *folderName = "chrome-extension";

/// Browsers go on with the worker that they know by its name, whatever is in the folder by now: another one gets
/// another. They take one of another name only with another version.
void nameWorker(const Base::Path& extension) {
  const Base::Path worker = extension / "worker.js", manifest = extension / "manifest.json";
  const std::optional<std::string> code = Base::readFile(worker), text = Base::readFile(manifest);
  if (!code || !text) return;
  const std::string sum = Base::hex(System::sha256(*code)), newName = "worker-" + sum.substr(0, 16) + ".js";
  const auto part = [&](size_t at) { return "." + std::to_string(std::stoi(sum.substr(at, 4), nullptr, 16)); };
  const Base::JSON parsed = Base::JSON::parse(*text);
  Base::JSON::Object now = *parsed.object();
  now["background"] = Base::JSON::Object{{"service_worker", newName}};
  now["version"] = parsed.textAt("version").value_or("1") + part(0) + part(4);
  std::filesystem::rename(worker, extension / newName);
  Base::writeFile(manifest, Base::JSON(now).encoded());
}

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
    const Base::Path copy = folder();
    std::filesystem::remove_all(copy);
    std::filesystem::copy(source, copy, std::filesystem::copy_options::recursive);
    nameWorker(copy);
    std::vector<std::string> told;
    for (const Browser& each : browsers) {
      // One that was never opened has no folder yet, and reads this when it is.
      const Base::Path browser = home / ".config" / each.settings;
      if (!isProgram(each.program) && !std::filesystem::exists(browser)) continue;
      Base::makeFolders(browser / "NativeMessagingHosts", 0700);
      Base::writeFile(browser / "NativeMessagingHosts" / (std::string(name) + ".json"), manifest(program));
      told.emplace_back(each.title);
    }
    logLine("chrome: extension at " + copy.string() + "; helper for " +
            (told.empty() ? "no Chrome yet" : Base::joined(told, ", ")));
  } catch (const std::exception& error) {
    logLine("chrome: could not set up plim's extension: " + std::string(error.what()));
  }
}

Base::Path folder() { return PlimCore::PlimFolder::path() / folderName; }

const Browser* installed() {
  const auto found = std::ranges::find_if(browsers, isProgram, &Browser::program);
  return found == std::end(browsers) ? nullptr : found;
}

bool hasOther() { return isProgram("/usr/bin/firefox-esr") || isProgram("/usr/bin/firefox"); }

}  // namespace plim_host::ChromeHelper
