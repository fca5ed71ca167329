#include <gtest/gtest.h>

#include "Fakes/HostProgram.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimVault/Keychain/KeychainStore.h"

namespace {

/// The program at work, its vault and a phone that shows it.
struct HostVaultTest : testing::Test {
  ~HostVaultTest() override { std::filesystem::remove(System::Keychain::standardFile()); }

  /// Waits until the phone shows the item.
  testing::AssertionResult shows(const std::string& name) {
    while (const auto options = phone.nextJSON<PlimProtocol::HostOptions>(PlimProtocol::MessageKind::hostOptions)) {
      if (options->row("vault." + name)) return testing::AssertionSuccess();
    }
    return testing::AssertionFailure() << host.log();
  }

  HostProgram host;
  Phone phone;
};

TEST_F(HostVaultTest, ShowsWhatAnotherProgramKept) {
  host.meet(phone);
  PlimVault::KeychainStore(std::make_shared<System::Keychain>(System::Keychain::standardFile()))
      .keep("value", PlimCore::KeptSecret::value("imported").item);
  EXPECT_TRUE(shows("imported"));
}

}  // namespace
