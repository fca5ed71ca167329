#include "plim-host/Devices/ScreenUnlock.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <filesystem>

#include "Desktop/Session/Session.h"
#include "Fakes/Eventually.h"
#include "Fakes/FakeHost.h"
#include "Fakes/TestDesktop.h"
#include "PlimCore/Files/PlimFolder.h"
#include "System/Keychain/Keychain.h"
#include "System/Processes/Child.h"
#include "System/Processes/Programs.h"

using namespace plim_host;
using testing::HasSubstr;

namespace {

/// A real locker, which lets in who types one password.
struct ScreenUnlockTest : FakeHost {
  ScreenUnlockTest() {
    host.filter = &session.filter;
    host.input = &input;
    vault.store->keep("x", PlimCore::KeptSecret::value("login").item);
    Base::writeFile(PlimCore::PlimFolder::path() / "unlock.json", R"({"password": "login"})");
  }
  ~ScreenUnlockTest() override {
    std::filesystem::remove_all(PlimCore::PlimFolder::path());
    std::filesystem::remove_all(System::Keychain::standardFile().parent_path());
  }

  System::Child lock(const std::string& password) {
    const Base::Path check = Base::homeFolder() / "authproto_test";
    Base::writeFile(check,
                    "#!/bin/sh\nprintf 'P 9\\nPassword:\\n'\nread -r kind length\nread -r given\n[ \"$given\" = " +
                        password + " ]\n");
    std::filesystem::permissions(check, std::filesystem::perms::owner_all);
    System::Environment environment = System::ownEnvironment();
    environment["XSECURELOCK_AUTHPROTO"] = check;
    return System::Child({.program = "xsecurelock", .environment = std::move(environment)});
  }
  /// What the last card on the phones says of a try.
  std::string tried() {
    EXPECT_TRUE(eventually([&] { return desktop.session->locked(); }));
    lookAtLock(host);
    EXPECT_THAT(sent.back(), HasSubstr(R"("buttons":["잠금 풀기"])"));
    unlockChosen(host, "phone 1");
    EXPECT_THAT(sent.back(), HasSubstr("푸는 중이에요"));
    events.take()->handle(host);
    return sent.back();
  }
};

TEST_F(ScreenUnlockTest, TypesThePasswordIntoTheLocker) {
  const System::Child locker = lock("VALUE");  // which the filter puts in for each reference
  EXPECT_THAT(tried(), HasSubstr(R"(27 {"id":-2000000000})")) << "the card is gone";
  EXPECT_FALSE(desktop.session->locked());
}

/// Somebody woke the screen with keys, which are in the field now.
TEST_F(ScreenUnlockTest, TypesIntoAnEmptyField) {
  const System::Child locker = lock("VALUE");
  EXPECT_TRUE(eventually([&] { return desktop.session->isKeyboardTaken(); }));
  TestDesktop::keys({"x", "y"});
  EXPECT_THAT(tried(), HasSubstr(R"(27 {"id":-2000000000})"));
}

TEST_F(ScreenUnlockTest, TypesNothingThatAnAgentsProgramCouldRead) {
  const Base::Path shell = Base::homeFolder() / "plim-shell";  // by which an agent's programs are known
  std::filesystem::copy_file("/bin/sh", shell, std::filesystem::copy_options::overwrite_existing);
  const System::Child agents({.program = shell, .arguments = {"-c", "setpriv --pdeathsig KILL xev -root; true"}});
  EXPECT_TRUE(eventually([&] { return std::ranges::any_of(desktop.session->programs(), System::isInAgentShell); }));
  const System::Child locker = lock("VALUE");
  EXPECT_THAT(tried(), HasSubstr("에이전트가 실행한 프로그램이"));
  EXPECT_TRUE(desktop.session->locked());
}

TEST_F(ScreenUnlockTest, TellsWhenItDidNotOpen) {
  const System::Child locker = lock("another");
  EXPECT_THAT(tried(), HasSubstr("풀리지 않았어요"));
  EXPECT_TRUE(desktop.session->locked());
}

}  // namespace
