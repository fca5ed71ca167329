#include "PlimHost/Fill/ChromeHelper.h"

#include <BuildSettings.h>
#include <unistd.h>

#include <algorithm>
#include <map>

#include "Base/JSON/JSON.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Base/Threads/Monitor.h"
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

/// What is in a folder, by the names of the files.
using Files = std::map<std::string, std::string>;

Files filesIn(const Base::Path& folder) {
  Files files;
  for (const auto& each : std::filesystem::directory_iterator(folder)) {
    files[each.path().filename()] = Base::readFile(each.path()).value_or("");
  }
  return files;
}

std::string sumOf(const Files& files) {
  std::string sums;
  for (const auto& [name, bytes] : files) sums += name + " " + Base::hex(System::sha256(bytes)) + "\n";
  return Base::hex(System::sha256(sums));
}

/// Browsers go on with the worker that they know by its name, whatever is in the folder by now: another one gets
/// another. They take one of another name only with another version.
Files namedAnew(Files files) {
  if (!files.contains("worker.js") || !files.contains("manifest.json")) return files;
  auto worker = files.extract("worker.js");
  const std::string sum = Base::hex(System::sha256(worker.mapped()));
  const auto part = [&](size_t at) { return "." + std::to_string(std::stoi(sum.substr(at, 4), nullptr, 16)); };
  worker.key() = "worker-" + sum.substr(0, 16) + ".js";
  std::string& manifest = files.at("manifest.json");
  const Base::JSON parsed = Base::JSON::parse(manifest);
  Base::JSON::Object now = *parsed.object();
  now["background"] = Base::JSON::Object{{"service_worker", worker.key()}};
  now["version"] = parsed.textAt("version").value_or("1") + part(0) + part(4);
  manifest = Base::JSON(now).encoded();
  files.insert(std::move(worker));
  return files;
}

/// As it was set up.
struct Own {
  Base::Monitor monitor;
  Files files GUARDED_BY(monitor);
} own;

std::string manifest(const Base::Path& program) {
  return Base::JSON{{"allowed_origins", Base::JSON::Array{"chrome-extension://" + std::string(extension) + "/"}},
                    {"description", "plim passkeys"},
                    {"name", name},
                    {"path", program.string()},
                    {"type", "stdio"}}
      .encoded();
}

}  // namespace

std::string sumOf(const Base::Path& folder) { return sumOf(filesIn(folder)); }
std::string builtSum() { return PLIM_EXTENSION_SUM; }

void setUp(const Base::Path& helpers, const Base::Path& home, const std::string& sum) {
  const Base::Path program = helpers / "plim-chrome", source = helpers / folderName;
  if (access(program.c_str(), X_OK) != 0 || !std::filesystem::exists(source)) return;
  try {
    Files files = filesIn(source);
    if (sumOf(files) != sum) {
      std::filesystem::remove_all(folder());
      return logLine("chrome: the extension in " + source.string() +
                     " was changed since plim was built, so browsers do not get it; install plim anew");
    }
    {
      Base::Monitor::Hold hold(own.monitor);
      own.files = namedAnew(std::move(files));
    }
    keep();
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

void keep() {
  Base::Monitor::Hold hold(own.monitor);
  if (own.files.empty()) return;
  const Base::Path copy = folder();
  if (!std::filesystem::is_directory(std::filesystem::symlink_status(copy))) std::filesystem::remove_all(copy);
  Base::makeFolders(copy, 0700);
  std::vector<Base::Path> there;
  for (const auto& each : std::filesystem::directory_iterator(copy)) there.push_back(each.path());
  for (const Base::Path& each : there) {
    const bool isPlain = std::filesystem::is_regular_file(std::filesystem::symlink_status(each));
    if (!isPlain || !own.files.contains(each.filename())) std::filesystem::remove_all(each);
  }
  for (const auto& [name, bytes] : own.files) {
    if (Base::readFile(copy / name) != bytes) Base::writeFile(copy / name, bytes);
  }
}

Base::Path folder() { return PlimCore::PlimFolder::path() / folderName; }

const Browser* installed() {
  const auto found = std::ranges::find_if(browsers, isProgram, &Browser::program);
  return found == std::end(browsers) ? nullptr : found;
}

bool hasOther() { return isProgram("/usr/bin/firefox-esr") || isProgram("/usr/bin/firefox"); }

}  // namespace plim_host::ChromeHelper
