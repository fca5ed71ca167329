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

  const HandoffKeys::Material made = keys.prepare("Mail", {"ABCDE12345.mail"});
  const std::string id = made.record.id;
  EXPECT_EQ(id.size(), 6u);
  EXPECT_EQ(made.value.size(), 68u);
  EXPECT_FALSE(keys.any());
  EXPECT_TRUE(keys.add(made.record));
  const HandoffKey stored = store.load().at(0);
  EXPECT_EQ(stored, (HandoffKey{id, "Mail", {"ABCDE12345.mail"}, 1.7e9, tokenHash(made.value)}));
  EXPECT_EQ(keys.holder(made.value), stored);
  EXPECT_EQ(stored.who(), "Mail (handoff key " + id + ")");
  for (const std::string& stranger : {std::string(), stored.hash, made.value + "0"}) {
    EXPECT_FALSE(keys.holder(stranger)) << stranger;
  }

  EXPECT_TRUE(keys.cut(id));
  EXPECT_FALSE(keys.holder(made.value));
  EXPECT_FALSE(keys.any());
  store.broken = true;
  EXPECT_FALSE(keys.add(made.record));  // a key that is not stored would open nothing
}

}  // namespace PlimMCP
