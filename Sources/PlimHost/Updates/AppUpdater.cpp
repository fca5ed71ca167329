#include "PlimHost/Updates/AppUpdater.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "PlimHost/Updates/AppPlace.h"
#include "System/Crypto/Digest.h"

namespace plim_host {
namespace {

namespace fs = std::filesystem;

using PlimCore::MacUpdate::Release;
using Failed = AppUpdater::Failed;

/// Whatever the work throws, in the words of this class.
template <class Work>
auto orFailed(const std::string& what, Work work) {
  try {
    return work();
  } catch (const std::exception& error) {
    throw Failed(what + ": " + error.what());
  }
}

void check(const System::HTTPS::Response& response, const std::string& url) {
  if (response.status != 200) throw Failed(url + ": HTTP " + std::to_string(response.status));
}

void move(const Base::Path& from, const Base::Path& to) {
  if (rename(from.c_str(), to.c_str()) == 0) return;
  if (errno != EXDEV) throw std::runtime_error(std::strerror(errno));
  AppPlace::tool("cp", {"-a", "--", from, to});
}

}  // namespace

Release AppUpdater::latest(const std::string& url, double timeout) const {
  const System::HTTPS::Response answer = orFailed(url, [&] {
    return web_.send(
        {.url = url, .headers = {{"Cache-Control", "no-cache"}}, .seconds = timeout, .followsRedirects = true});
  });
  check(answer, url);
  return orFailed(url, [&] { return Base::fromJSON<Release>(Base::JSON::parse(answer.body)); });
}

AppBundle AppUpdater::prepare(const Release& release, const Base::Path& folder, double limit) const {
  const std::optional<Base::URL> zip = Base::URL::parse(release.zip);
  if (!zip || zip->scheme != "https") throw Failed("not an https zip: " + release.zip);
  const Base::Path archive = folder / "plim.zip";
  orFailed(folder.string(), [&] {
    std::error_code none;
    fs::remove_all(folder, none);
    Base::makeFolders(folder, 0700);
  });
  check(orFailed(
            release.zip,
            [&] { return web_.download({.url = release.zip, .seconds = limit, .followsRedirects = true}, archive); }),
        release.zip);
  const std::string digest =
      orFailed(archive.string(), [&] { return Base::hex(System::sha256(Base::readFile(archive).value_or(""))); });
  if (digest != Base::lower(release.sha256)) {
    throw Failed("plim.zip: SHA-256 " + digest + ", latest.json says " + release.sha256);
  }
  try {
    AppPlace::tool("unzip", {"-q", archive, "-d", folder});
  } catch (const AppPlace::Failed& error) {
    throw Failed(error.what());
  }
  const AppBundle application{folder / "plim.app"};
  orFailed("plim.app", [&] { AppSignature::fitModes(application.path); });
  verify(application);
  if (application.build() != release.build) {
    throw Failed("plim.app is build " + application.info().PlimBuild.value_or("?") + ", latest.json says " +
                 std::to_string(release.build));
  }
  return application;
}

void AppUpdater::verify(const AppBundle& application) const {
  orFailed(application.path.filename().string() + " is not signed as plim",
           [&] { AppSignature::check(application.path, key_); });
}

void AppUpdater::install(const AppBundle& application, const AppBundle& target) const {
  // Beside its place, so that it takes that in one step; checked there, where nothing is moved any more.
  const AppBundle staged{target.path.string() + ".new"};
  auto removeStaged = [&] {
    std::error_code none;
    fs::remove_all(staged.path, none);
  };
  removeStaged();
  try {
    verify(application);
    if (application.build() <= target.build()) {
      throw Failed("build " + application.info().PlimBuild.value_or("?") + " is not newer than the installed one");
    }
    orFailed(target.path.string(), [&] { move(application.path, staged.path); });
    verify(staged);
    AppPlace::flush(staged.path);
    // It may have been built for another system than this one.
    orFailed("the new plim does not run here",
             [&] { AppPlace::tool(staged.path / "Contents/MacOS/plim-host", {"--help"}); });
    if (renameat2(AT_FDCWD, staged.path.c_str(), AT_FDCWD, target.path.c_str(), RENAME_EXCHANGE) < 0) {
      throw Failed(target.path.string() + ": " + std::strerror(errno));
    }
  } catch (...) {
    removeStaged();
    throw;
  }
  removeStaged();  // the old one by now
}

}  // namespace plim_host
