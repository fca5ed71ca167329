#include "PlimHost/Door/DoorCertificate.h"

#include <gtest/gtest.h>

#include "System/Processes/Child.h"

namespace plim_host {
namespace {

struct DoorCertificateTest : testing::Test {
  ~DoorCertificateTest() override { std::filesystem::remove_all(folder); }

  /// A new chain for the request, which needs no authority here.
  std::string signedChain() const {
    certificate.request();
    const System::Finished made = System::run("/usr/bin/openssl", {"x509", "-req", "-inform", "DER", "-in",
                                                                   folder / "csr.der", "-signkey", folder / "key.pem"});
    EXPECT_TRUE(made.exit.good()) << made.errors;
    return made.output;
  }
  /// As a power cut leaves a file that was not flushed.
  void cut(const char* name) const { std::filesystem::resize_file(folder / name, 100); }

  const DoorCertificate certificate{"door.example.net"};
  const Base::Path folder = DoorCertificate::root() / "door.example.net";
};

TEST_F(DoorCertificateTest, OneThatWasWrittenInPartCountsAsNone) {
  certificate.install(signedChain());
  EXPECT_TRUE(certificate.isGood(0));
  cut("door.p12");
  EXPECT_FALSE(certificate.isGood(0));
  EXPECT_TRUE(certificate.isDue(0));
  EXPECT_THROW(certificate.identity(), DoorCertificate::Failed);

  cut("key.pem");  // a new one is made
  certificate.install(signedChain());
  EXPECT_TRUE(certificate.isGood(0));
}

TEST_F(DoorCertificateTest, TheOldOneStaysWhenTheNewOneDoesNotFit) {
  const std::string first = signedChain();
  certificate.install(first);
  cut("key.pem");
  signedChain();
  EXPECT_THROW(certificate.install(first), DoorCertificate::Failed);
  EXPECT_TRUE(certificate.isGood(0));
}

}  // namespace
}  // namespace plim_host
