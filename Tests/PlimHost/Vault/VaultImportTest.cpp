#include "PlimHost/Vault/VaultImport.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Text/Text.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "System/Processes/Child.h"

namespace plim_host {
namespace {

struct VaultImportTest : testing::Test {
  std::string run(const std::string& bytes) {
    Base::writeFile(file, bytes);
    lines.clear();
    VaultImport::run(file, {vault, policy, [this] { return refusal; },
                            [this](const std::string& line) { lines.push_back(line); }, withoutNotes});
    return Base::joined(lines, "\n");
  }

  const Base::Path file = Base::Path(System::ownEnvironment()["HOME"]) / "passwords.csv";
  PlimCore::MemoryStore vault;
  PlimCore::Policy policy;
  std::optional<std::string> refusal;
  bool withoutNotes = false;
  std::vector<std::string> lines;
};

TEST_F(VaultImportTest, KeepsWhatTheOwnerSaw) {
  const std::string bytes = "url,username,password,type\na.com no!,me,pw,\nb.com,,,card\n";
  refusal = "no";
  EXPECT_ANY_THROW(run(bytes));
  EXPECT_TRUE(vault.items().empty());
  refusal.reset();
  EXPECT_EQ(run(bytes),
            "a.com (me): new\n  without the site no!\nentry 2 stays out: it is of the kind \"card\"\n"
            "1 new item, room for 2000\n1 item added, 0 changed. 2 things stayed out, as listed above. The file holds "
            "every password in the clear: remove it once you have what you need of that.");
  EXPECT_THAT(run("url,username,password,guid\na.com,me,other,\na.com,me,pw,7\n"),
              testing::StartsWith("a.com (me): kept with another password, which stays\na.com (me): kept already\n"
                                  "the column \"guid\" stays out\n0 new items"));
  EXPECT_EQ(vault.value("a.com"), "pw");
  refusal = "nobody is asked where nothing changes";
  EXPECT_THAT(run(bytes), testing::HasSubstr("\nThere is nothing to add. "));
}

TEST_F(VaultImportTest, TakesTheLoginsWhereThereIsNoRoomForTheirNotes) {
  policy.vaultItemsMax = 2;
  const std::string bytes = "title,url,username,password,notes\nMy bank,a.com,me,pw,one\nb,b.com,me,pw,two\n";
  EXPECT_THAT([&] { run(bytes); }, testing::ThrowsMessage<std::runtime_error>(testing::HasSubstr("--without-notes")));
  withoutNotes = true;
  EXPECT_THAT(run(bytes),
              testing::AllOf(testing::HasSubstr("\n1 title stayed out"), testing::HasSubstr("2 items added")));
  EXPECT_EQ(vault.items().size(), 2u);
}

TEST(VaultCommand, RefusesWhatIsNoImport) {
  const Base::Path file = Base::Path(System::ownEnvironment()["HOME"]) / "notes.txt";
  Base::writeFile(file, "Dear diary,\n");
  testing::internal::CaptureStderr();
  EXPECT_EQ(VaultImport::command({"import", file}), 1);
  EXPECT_EQ(VaultImport::command({"import", "/nowhere"}), 1);
  EXPECT_EQ(VaultImport::command({"export"}), 2);
  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              testing::StartsWith("There's no password or notes column. Check that it's a CSV file a password manager "
                                  "exported\n"));
}

}  // namespace
}  // namespace plim_host
