#include "PlimCore/Settings/Policy.h"

#include <gtest/gtest.h>

namespace PlimCore {
namespace {

TEST(Policy, IsComparedByEveryField) {
  Policy policy;
  EXPECT_EQ(policy, Policy::standard());
  policy.identityPassword += "2";
  EXPECT_NE(policy, Policy::standard());
  policy = Policy::standard();
  policy.bitratePresetsKbps[0]++;
  EXPECT_NE(policy, Policy::standard());
}

TEST(Policy, HoldsTogether) {
  const Policy& policy = Policy::standard();
  EXPECT_EQ(policy.qualities.at(1), (Policy::Quality{policy.hostCaptureScale, policy.hostBitrateKbps}));
  EXPECT_EQ(policy.vaultLockIdle, static_cast<double>(policy.vaultLockIdleChoices.at(1)));
  EXPECT_TRUE(policy.vaultMadeLengths.contains(policy.vaultMadeLength));
  EXPECT_FALSE(policy.vaultMadeLengths.contains(65));
  std::set<int> ports = {policy.mcpRelayDoorPort, policy.mcpRelayPort, policy.quicLoopbackPort, 4433, 4434};
  EXPECT_EQ(ports.size(), 5u) << "each needs a port of its own, apart from the host's two";
}

}  // namespace
}  // namespace PlimCore
