#include "PlimCore/Settings/Services.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Text/URL.h"
#include "PlimCore/Settings/Policy.h"

namespace PlimCore {
namespace {

struct ServicesTest : testing::Test {
  Policy over(const std::string& file) {
    return Base::fromJSON<Services>(Base::JSON::parse(file)).over(Policy::standard(), [&](const std::string& line) {
      log.push_back(line);
    });
  }
  std::vector<std::string> log;
};

TEST_F(ServicesTest, PointTheHostAtThem) {
  EXPECT_EQ(over("{}"), Policy::standard());
  const Policy policy = over(R"({"service": "https://vault.home.net:8443/", "relay": "relay.home.net:4000",
    "breaches": "http://127.0.0.1:99/range/", "monitor": "https://status.home.net",
    "redirects": ["http://localhost:6274/back"]})");
  EXPECT_TRUE(policy.mcpSignInRedirects.contains("http://localhost:6274/back"));
  EXPECT_GT(policy.mcpSignInRedirects.size(), 1u) << "beside those that are known";
  EXPECT_EQ(policy.serviceURL, "https://vault.home.net:8443");
  EXPECT_EQ(policy.serviceDomain, "vault.home.net");
  EXPECT_EQ(policy.mcpRelayHost + std::to_string(policy.mcpRelayPort), "relay.home.net4000");
  EXPECT_EQ(policy.breachRangeURL, "http://127.0.0.1:99/range/");
  EXPECT_EQ(policy.approvalObservationURL, "https://status.home.net/observations");
  EXPECT_EQ(policy.twoFactorURL, Policy::standard().twoFactorURL);
  EXPECT_TRUE(log.empty());
}

/// What the person named and cannot be used is not replaced by a service of somebody else.
TEST_F(ServicesTest, NeverFallBackToAnother) {
  const Policy policy = over(R"({"service": "http://vault.home.net", "breaches": "https://x.net/", "stun": "x.net",
    "twoFactor": "file:///etc/passwd"})");
  for (const std::string& each : {policy.serviceURL, policy.breachRangeURL, policy.stunHost, policy.twoFactorURL}) {
    EXPECT_FALSE(Base::isSetUp(each)) << each;
  }
  EXPECT_EQ(log.size(), 4u);
  const Policy none = Services::none(Policy::standard());
  for (const std::string& each : {none.noiseListURL, none.acmeDirectory, none.stunHost, none.mcpRelayHost}) {
    EXPECT_FALSE(Base::isSetUp(each)) << each;
  }
}

}  // namespace
}  // namespace PlimCore
