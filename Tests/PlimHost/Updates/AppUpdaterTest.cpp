#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <linux/fiemap.h>
#include <linux/fs.h>
#include <sys/ioctl.h>

#include <algorithm>

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Fakes/TestIdentity.h"
#include "Fakes/WebServer.h"
#include "PlimHost/Updates/AppPlace.h"
#include "PlimHost/Updates/AppSignature.h"
#include "PlimHost/Updates/AppUpdater.h"
#include "System/Crypto/Digest.h"
#include "System/Processes/Child.h"

namespace plim_host {
namespace {

namespace fs = std::filesystem;

constexpr mode_t runs = 0755;

/// False while the file system has yet to find room for some of the file's bytes: a power cut takes those. Some file
/// systems do not tell.
bool isOnDisk(const Base::Path& file) {
  constexpr unsigned most = 8;
  std::vector<std::byte> room(sizeof(fiemap) + most * sizeof(fiemap_extent));
  auto* map = new (room.data()) fiemap{.fm_length = FIEMAP_MAX_OFFSET, .fm_extent_count = most};
  const Base::Descriptor its(open(file.c_str(), O_RDONLY | O_CLOEXEC));
  if (ioctl(its.get(), FS_IOC_FIEMAP, map) < 0) return true;
  return std::none_of(map->fm_extents, map->fm_extents + map->fm_mapped_extents,
                      [](const fiemap_extent& each) { return (each.fe_flags & FIEMAP_EXTENT_DELALLOC) != 0; });
}

/// Releases made by the script that makes them for people, of programs that are only named so, but for one.
struct AppUpdaterTest : testing::Test {
  AppUpdaterTest() {
    fs::remove_all(folder);
    for (const char* each :
         {"plim-host", "plim", "plim-start", "plim-shell", "plim-keys", "plim-autofill", "plim-chrome"}) {
      Base::writeFile(folder / "programs" / each, each, runs);
    }
    Base::writeFile(folder / "programs/plim-host", program, runs);
    fs::copy_file(built, folder / "programs/plim-shell", fs::copy_options::overwrite_existing);
    Base::writeFile(folder / "programs/a library.so", "library");
    Base::writeFile(folder / "programs/openers/gio", "opens", runs);
    Base::writeFile(folder / "programs/chrome-extension/manifest.json", "{}");
  }

  /// Gives the archive's digest.
  std::string release(int number, const std::string& place) const {
    const System::Finished made =
        System::run(built.parent_path() / "../../../scripts/release",
                    {std::to_string(number), folder / place, folder / "programs"}, {.environment = environment()});
    EXPECT_TRUE(made.exit.good()) << made.errors;
    return std::string(Base::words(made.output).back());
  }
  System::Environment environment() const {
    System::Environment environment = System::ownEnvironment();
    environment["PLIM_RELEASE_KEY"] = folder / "key.pem";
    return environment;
  }
  /// The public half of the key that the script made.
  std::string key() const {
    const System::Finished made = System::run(
        "openssl", {"ec", "-in", folder / "key.pem", "-pubout", "-conv_form", "uncompressed", "-outform", "DER"});
    return Base::hex(std::string_view(made.output).substr(made.output.size() - 65));
  }
  std::string problem(const AppBundle& application) const {
    try {
      AppUpdater(web, key()).verify(application);
      return "";
    } catch (const AppUpdater::Failed& error) {
      return error.what();
    }
  }

  const std::string program = "#!/bin/true";
  const System::HTTPS::Client web;
  const Base::Path folder = Base::homeFolder() / "releases";
  const Base::Path built = fs::canonical("/proc/self/exe").parent_path() / "../bin/plim-shell";
};

TEST_F(AppUpdaterTest, TakesWhatIsSignedAsAWhole) {
  release(7, "new");
  const AppBundle application{folder / "new/plim.app"};
  EXPECT_EQ(application.build(), 7);
  ASSERT_EQ(problem(application), "");
  EXPECT_LT(fs::file_size(application.path / "Contents/Helpers/plim-shell"), fs::file_size(built))
      << "without what a debugger needs";

  const Base::Path host = application.path / "Contents/MacOS/plim-host", added = application.path / "Contents/more";
  Base::writeFile(added, "");
  EXPECT_EQ(problem(application), "plim.app is not signed as plim: Contents/more was added");
  fs::remove(added);
  fs::create_symlink("/bin/sh", added);
  EXPECT_EQ(problem(application), "plim.app is not signed as plim: Contents/more is no ordinary file");
  fs::remove(added);
  Base::writeFile(host, "#!/bin/True", runs);
  EXPECT_EQ(problem(application), "plim.app is not signed as plim: Contents/MacOS/plim-host was changed");
  fs::remove(host);
  EXPECT_EQ(problem(application), "plim.app is not signed as plim: Contents/MacOS/plim-host is missing");
  Base::writeFile(host, program, runs);
  EXPECT_EQ(problem(application), "");
  fs::create_directory_symlink(application.path, folder / "link.app");
  EXPECT_EQ(problem({folder / "link.app"}), "link.app is not signed as plim: it is a link");

  fs::remove(folder / "key.pem");
  release(8, "other");  // by another key
  EXPECT_EQ(problem(application), "plim.app is not signed as plim: its signature is not that of the releases");
  EXPECT_THROW(AppUpdater(web, "").verify(application), AppUpdater::Failed);
}

TEST_F(AppUpdaterTest, ChangesNoModesBehindALink) {
  const Base::Path own = folder / "own", letter = own / "letter";
  Base::writeFile(letter, "the person's");
  fs::permissions(own, fs::perms(0700));
  Base::makeFolders(folder / "new/plim.app");
  fs::create_directory_symlink(own, folder / "link.app");
  fs::create_symlink(letter, folder / "new/plim.app/letter");
  for (const Base::Path& each : {folder / "link.app", folder / "new/plim.app"}) {
    EXPECT_ANY_THROW(AppSignature::fitModes(each));
  }
  EXPECT_EQ(fs::status(own).permissions(), fs::perms(0700));
  EXPECT_EQ(fs::status(letter).permissions(), fs::perms(0600));
}

TEST_F(AppUpdaterTest, InstallsWhatTheFeedNamesAndNothingElse) {
  release(9, "new");
  // Whoever packs an archive does not decide who may write the program.
  System::run("/bin/sh", {"-c", "cd \"$1\" && chmod -R a+w plim.app && rm plim.zip && zip -qr plim.zip plim.app", "sh",
                          folder / "new"});
  const std::string digest = Base::hex(System::sha256(Base::readFile(folder / "new/plim.zip").value()));
  std::string feed;
  const TestIdentity identity;
  WebServer server(
      [&](const WebServer::Request& request) {
        if (request.path == "/latest.json") return WebServer::Answer{200, feed};
        return WebServer::Answer{200, Base::readFile(folder / "new/plim.zip").value()};
      },
      identity.identity());
  const System::HTTPS::Client secure(identity.certificate());
  const AppUpdater updater(secure, key());
  const std::string zip = server.address() + "/plim.zip";
  feed = R"({"build": 9, "more": 1, "zip": ")" + zip + R"(", "sha256": ")" + Base::upper(digest) + R"("})";
  PlimCore::MacUpdate::Release release = updater.latest(server.address() + "/latest.json", 10);

  const AppBundle ready = updater.prepare(release, folder / "update", 10);
  EXPECT_EQ(fs::status(ready.path / "Contents/MacOS/plim-host").permissions(), fs::perms(0755));
  EXPECT_EQ(fs::status(ready.path / "Contents/Info.json").permissions(), fs::perms(0644));
  const AppBundle target{folder / "Applications/plim.app"};
  Base::writeFile(target.path / "Contents/old", "old");
  updater.install(ready, target);
  EXPECT_EQ(target.build(), 9);
  EXPECT_FALSE(fs::exists(target.path / "Contents/old"));
  EXPECT_FALSE(fs::exists(target.path.string() + ".new"));
  for (const auto& each : fs::recursive_directory_iterator(target.path)) {
    if (each.is_regular_file()) EXPECT_TRUE(isOnDisk(each.path())) << each.path() << " goes with a power cut";
  }
  EXPECT_THAT([&] { updater.install(updater.prepare(release, folder / "update", 10), target); },
              testing::ThrowsMessage<AppUpdater::Failed>("build 9 is not newer than the installed one"));

  const AppBundle again = updater.prepare(release, folder / "update", 10);
  Base::writeFile(again.path / "Contents/MacOS/plim-host", "changed since", runs);
  EXPECT_THROW(updater.install(again, target), AppUpdater::Failed);
  EXPECT_THROW(updater.install(ready, {folder / "no/where"}), AppUpdater::Failed);
  EXPECT_EQ(target.build(), 9);

  release.build = 10;  // an old one handed out as new
  EXPECT_THROW(updater.prepare(release, folder / "update", 10), AppUpdater::Failed);
  release.sha256 = std::string(64, '0');
  EXPECT_THROW(updater.prepare(release, folder / "update", 10), AppUpdater::Failed);
  release.zip = "http://localhost/plim.zip";
  EXPECT_THROW(updater.prepare(release, folder / "update", 10), AppUpdater::Failed);

  Base::writeFile(folder / "programs/plim-host", "#!/no/longer/here", runs);
  AppUpdaterTest::release(10, "new");
  EXPECT_THROW(updater.install({folder / "new/plim.app"}, target), AppUpdater::Failed) << "it does not run here";
  EXPECT_EQ(target.build(), 9);
}

TEST(AppPlace, TellsWhatAToolComplainedOf) {
  try {
    AppPlace::tool("/bin/sh", {"-c", "echo no such thing; exit 1"});
    ADD_FAILURE();
  } catch (const AppPlace::Failed& error) {
    EXPECT_STREQ(error.what(), "sh: no such thing");
  }
  EXPECT_EQ(AppPlace::destination(), Base::homeFolder() / ".local/share/plim/plim.app");
}

}  // namespace
}  // namespace plim_host
