#include "PlimHost/Secrets/ServiceKey.h"

#include <gtest/gtest.h>

#include "PlimCore/Secrets/SecretErrors.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimHost/Secrets/FileFilter.h"

using namespace plim_host;
using namespace PlimCore;

TEST(ServiceKeyTest, IsReadFromTheVaultEachTime) {
  const Policy policy;
  const auto vault = std::make_shared<MemoryStore>(std::map<std::string, std::string>{{"push", "k-1"}});
  const auto gate = std::make_shared<VaultGate>(true, 900, Base::bootClock());
  const FileFilter filter(policy, {.store = vault, .gate = gate});
  EXPECT_THROW(serviceKey(filter, "push"), VaultLocked);
  gate->open();
  EXPECT_EQ(serviceKey(filter, "push").value, "k-1");
  keepValue(*vault, "k-2 ", "push", {});
  try {
    serviceKey(filter, "push");
    ADD_FAILURE() << "a key with a space at its end";
  } catch (const BadServiceKey& error) {
    EXPECT_EQ(error.refusal.why, BearerKey::Refusal::Why::trailingSpace);
    EXPECT_EQ(std::string(error.what()).find("k-2"), std::string::npos);
  }
  EXPECT_THROW(serviceKey(filter, "none"), SecretUnknown);
}
