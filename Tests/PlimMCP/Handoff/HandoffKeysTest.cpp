#include "PlimMCP/Handoff/HandoffKeys.h"

#include <gtest/gtest.h>

#include "Fakes/FakeClock.h"
#include "Fakes/MemoryRecords.h"

namespace PlimMCP {

TEST(HandoffKeysTest, KnowTheHoldersOfLiveKeys) {
  const FakeClock clock(1.7e9);
  MemoryRecords<HandoffKey> store;
  const HandoffKeys keys(clock, store);
  EXPECT_FALSE(keys.any());

  const HandoffKeys::Issued made = *keys.issue("Mail", {"ABCDE12345.mail"});
  EXPECT_EQ(made.id.size(), 6u);
  EXPECT_EQ(made.key.size(), 68u);
  const HandoffKey stored = store.all.at(0);
  EXPECT_EQ(stored, (HandoffKey{made.id, "Mail", {"ABCDE12345.mail"}, 1.7e9, tokenHash(made.key)}));
  EXPECT_EQ(keys.holder(made.key), stored);
  EXPECT_EQ(stored.who(), "Mail (handoff key " + made.id + ")");
  for (const std::string& stranger : {std::string(), stored.hash, made.key + "0"}) {
    EXPECT_FALSE(keys.holder(stranger)) << stranger;
  }

  EXPECT_TRUE(keys.cut(made.id));
  EXPECT_FALSE(keys.holder(made.key));
  EXPECT_FALSE(keys.any());
  store.broken = true;
  EXPECT_FALSE(keys.issue("Mail", {}));  // a key that is not stored would open nothing
}

}  // namespace PlimMCP
