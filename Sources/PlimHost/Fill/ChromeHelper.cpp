#include "PlimHost/Fill/ChromeHelper.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <map>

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

using Files = std::map<std::string, std::string>;

/// Browsers go on with the worker that they know by its name, whatever is in the folder by now: another one gets
/// another. They take one of another name only with another version.
void nameWorker(Files& extension) {
  auto worker = extension.extract("worker.js");
  if (!worker) return;
  const std::string sum = Base::hex(System::sha256(worker.mapped()));
  const auto part = [&](size_t at) { return "." + std::to_string(std::stoi(sum.substr(at, 4), nullptr, 16)); };
  worker.key() = "worker-" + sum.substr(0, 16) + ".js";
  std::string& manifest = extension["manifest.json"];
  const Base::JSON parsed = Base::JSON::parse(manifest);
  Base::JSON::Object now = *parsed.object();
  now["background"] = Base::JSON::Object{{"service_worker", worker.key()}};
  now["version"] = parsed.textAt("version").value_or("1") + part(0) + part(4);
  manifest = Base::JSON(now).encoded();
  extension.insert(std::move(worker));
}

std::string manifest(const Base::Path& program) {
  return Base::JSON{{"allowed_origins", Base::JSON::Array{"chrome-extension://" + std::string(extension) + "/"}},
                    {"description", "plim passkeys"},
                    {"name", name},
                    {"path", program.string()},
                    {"type", "stdio"}}
      .encoded();
}

/// Leaves alone what is as it should be, so that whoever watches the folder hears nothing.
void copyExtension(const Base::Path& helpers) {
  namespace fs = std::filesystem;
  Files files;
  for (const auto& each : fs::directory_iterator(helpers / folderName)) {
    files[each.path().filename()] = Base::readFile(each.path()).value_or("");
  }
  nameWorker(files);
  const Base::Path copy = ChromeHelper::folder();
  if (fs::is_symlink(copy)) fs::remove(copy);
  Base::makeFolders(copy, 0700);
  for (const auto& each : fs::directory_iterator(copy)) {
    const bool isOurs =
        files.contains(each.path().filename()) && each.symlink_status().type() == fs::file_type::regular;
    if (!isOurs) fs::remove_all(each.path());
  }
  for (const auto& [name, bytes] : files) {
    if (Base::readFile(copy / name) != bytes) Base::writeFile(copy / name, bytes);
  }
}

}  // namespace

void putBack(const Base::Path& helpers) {
  try {
    copyExtension(helpers);
  } catch (const std::exception& error) {
    logLine("chrome: could not put back plim's extension: " + std::string(error.what()));
  }
}

void setUp(const Base::Path& helpers, const Base::Path& home) {
  const Base::Path program = helpers / "plim-chrome";
  if (!isProgram(program.c_str()) || !std::filesystem::exists(helpers / folderName)) return;
  try {
    copyExtension(helpers);
    std::vector<std::string> told;
    for (const Browser& each : browsers) {
      // One that was never opened has no folder yet, and reads this when it is.
      const Base::Path browser = home / ".config" / each.settings;
      if (!isProgram(each.program) && !std::filesystem::exists(browser)) continue;
      Base::makeFolders(browser / "NativeMessagingHosts", 0700);
      Base::writeFile(browser / "NativeMessagingHosts" / (std::string(name) + ".json"), manifest(program));
      told.emplace_back(each.title);
    }
    logLine("chrome: extension at " + folder().string() + "; helper for " +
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
