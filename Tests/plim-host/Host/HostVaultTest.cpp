#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>

#include "Fakes/Eventually.h"
#include "Fakes/HostProgram.h"
#include "Fakes/MemoryVaultDevice.h"
#include "Fakes/VaultService.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Vault/VaultFile.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimVault/Book/CryptoSealer.h"
#include "PlimVault/Keychain/KeychainStore.h"
#include "PlimVault/Service/HTTPVaultServer.h"
#include "PlimVault/Shared/E2EStore.h"
#include "plim-host/Loop/HostVault.h"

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

/// No file takes more than a few bytes meanwhile.
bool onFullDisk(const std::function<bool()>& step) {
  const auto before = std::signal(SIGXFSZ, SIG_IGN);
  rlimit limit;
  getrlimit(RLIMIT_FSIZE, &limit);
  const rlimit full{64, limit.rlim_max};
  setrlimit(RLIMIT_FSIZE, &full);
  const bool result = step();
  setrlimit(RLIMIT_FSIZE, &limit);
  std::signal(SIGXFSZ, before);
  return result;
}

/// A password that is kept on one computer is hidden from agents on the others.
TEST(SharedHostVault, KnowsWhatOtherDevicesKeep) {
  PlimCore::Policy policy;
  policy.serviceURL = "https://localhost";
  VaultService service;
  plim_host::VaultFile::write("place", "plim");
  const auto open = [&] { return plim_host::HostVault(policy, service, {[](bool) {}, [] {}, [] {}}, 0.05); };
  const auto knows = [](const plim_host::HostVault& vault, const std::string& text) {
    return eventually([&] { return vault.digests->holds(text); });
  };
  {
    const plim_host::HostVault here = open();
    here.store->keep("quiet-tiger", PlimCore::KeptSecret::value("one").item);
    PlimVault::E2EStore other(
        {std::make_shared<PlimVault::HTTPVaultServer>(policy, service), std::make_shared<MemoryVaultDevice>(),
         std::make_shared<PlimVault::CryptoSealer>(System::P256Key::make(), System::P256Key::make()), "other", policy,
         Base::systemWallClock()});
    const PlimVault::JoinCode code = other.askToJoin();
    here.shared->add(here.shared->joinAsked(code), code);
    other.joined(code);
    other.keep("quiet-zebra", PlimCore::KeptSecret::value("two").item);
    EXPECT_TRUE(knows(here, "quiet-zebra"));
    const auto learns = [&](const std::string& text) {
      other.keep(text, PlimCore::KeptSecret::value(text).item);
      return bool(knows(here, text));
    };
    // The first may still come with what was there before.
    const bool isKnown = onFullDisk([&] { return learns("quiet-heron") && learns("quiet-otter"); });
    EXPECT_TRUE(isKnown);
  }
  service.meddling = [](const auto&, VaultService::Answer& answer) { answer = {503}; };
  EXPECT_TRUE(knows(open(), "quiet-zebra"));  // also after a start without the server
  std::filesystem::remove(System::Keychain::standardFile());
  std::filesystem::remove(plim_host::VaultFile::file().path());
}

TEST_F(HostVaultTest, ShowsWhatAnotherProgramKept) {
  host.meet(phone);
  PlimVault::KeychainStore(std::make_shared<System::Keychain>(System::Keychain::standardFile()))
      .keep("value", PlimCore::KeptSecret::value("imported").item);
  EXPECT_TRUE(shows("imported"));
}

}  // namespace
