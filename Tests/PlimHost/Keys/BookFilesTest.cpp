#include <gtest/gtest.h>

#include <filesystem>

#include "Fakes/Said.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Keys/AgentKeyFile.h"
#include "PlimHost/Keys/GrantFile.h"
#include "PlimHost/Keys/HandoffKeyFile.h"
#include "PlimHost/Keys/HandoffOperationFile.h"

namespace plim_host {
namespace {

using PlimMCP::AgentKeys::Key;

class AgentKeyFileTest : public testing::Test {
 protected:
  void SetUp() override { TearDown(); }
  void TearDown() override { std::filesystem::remove(keys.file.path()); }

  std::string lines;
  AgentKeyFile keys{PlimCore::PlimFolder::path(), [this](const std::string& line) { lines += line + "\n"; }};
};

TEST_F(AgentKeyFileTest, ListsAndCutsOffKeys) {
  Said said = say(AgentKeyFile::command, {});
  EXPECT_EQ(said.out,
            "No agent has a key. An agent gets one when you approve its card (POST /agent-keys on the local door).\n");
  EXPECT_EQ(said.status, 0);
  keys.change([](std::vector<Key>& all) {
    all = {Key{.id = "a1", .agent = "Ann", .made = 1.7e9}.reaching({{"Work", "Home"}, {}, true}),
           Key{.id = "b2", .agent = "Ben", .made = 1.7e9}, Key{.id = "c3", .agent = "Cem", .made = 1.7e9}};
  });
  said = say(AgentKeyFile::command, {});
  EXPECT_TRUE(said.holds("a1  Ann  made ")) << said.out;
  EXPECT_TRUE(said.holds("2023")) << said.out;
  EXPECT_TRUE(said.holds(", collections: Work, Home; every name\nb2  Ben")) << said.out;
  EXPECT_TRUE(said.out.ends_with(", nothing\n")) << said.out;

  said = say(AgentKeyFile::command, {"revoke", "zz"});
  EXPECT_EQ(said.err, "No agent key is called \"zz\". plim-host agent-keys lists them.\n");
  EXPECT_EQ(said.status, 2);
  said = say(AgentKeyFile::command, {"revoke", "b2"});
  EXPECT_EQ(said.out, "Cut off 1 agent key. A running plim-host refuses them from the next request.\n");
  said = say(AgentKeyFile::command, {"revoke", "all"});
  EXPECT_EQ(said.out, "Cut off 2 agent keys. A running plim-host refuses them from the next request.\n");
  EXPECT_EQ(Base::readFile(keys.file.path()), "[]");
  for (const std::vector<std::string>& wrong : {std::vector<std::string>{"revoke"}, {"list"}}) {
    said = say(AgentKeyFile::command, wrong);
    EXPECT_EQ(said.err, "usage: plim-host agent-keys [revoke <id|all>]\n");
    EXPECT_EQ(said.status, 2);
  }
}

/// A key that could not be cut off still works: that must not look like success.
TEST_F(AgentKeyFileTest, FailsWhenTheKeysCannotBeWritten) {
  keys.change([](std::vector<Key>& all) { all = {Key{.id = "a1"}}; });
  const Base::Path blocked = keys.file.path().string() + ".new";
  std::filesystem::create_directory(blocked);
  Said said = say(AgentKeyFile::command, {"revoke", "a1"});
  std::filesystem::remove(blocked);
  EXPECT_EQ(said.status, 2);
  EXPECT_TRUE(said.holds("; not changed")) << said.out;
  EXPECT_FALSE(said.holds("Cut off")) << said.out;
  EXPECT_EQ(keys.load().size(), 1u);

  Base::writeFile(keys.file.path(), "[{");
  said = say(AgentKeyFile::command, {"revoke", "all"});
  EXPECT_EQ(said.status, 2);
  EXPECT_EQ(Base::readFile(keys.file.path()), "[{");
  EXPECT_TRUE(keys.load().empty());
  EXPECT_NE(lines.find("nothing in it counts until it is fixed"), std::string::npos) << lines;
}

/// A newer build would let its key in again.
TEST_F(AgentKeyFileTest, CutsOffAlsoWhatItCannotRead) {
  const std::string newer = R"({"id":"n1","agent":["Nia"]})";
  Base::writeFile(keys.file.path(), "[" + newer + "]");
  keys.change([](std::vector<Key>& all) { all.push_back({.id = "a1"}); });
  EXPECT_FALSE(say(AgentKeyFile::command, {}).holds("n1")) << "it lets nobody in here";
  say(AgentKeyFile::command, {"revoke", "a1"});
  EXPECT_TRUE(Base::JSON::parse(*Base::readFile(keys.file.path())) == Base::JSON::parse("[" + newer + "]"));
  EXPECT_TRUE(say(AgentKeyFile::command, {"revoke", "all"}).holds("Cut off 1 agent key."));
  EXPECT_EQ(Base::readFile(keys.file.path()), "[]");
}

TEST_F(AgentKeyFileTest, FailsCheckedWithoutAFile) {
  auto add = [](std::vector<Key>& all) { all.push_back({.id = "a1"}); };
  EXPECT_THROW(keys.readChecked(), Base::FileError);
  EXPECT_THROW(keys.changeChecked(false, add), Base::FileError);
  EXPECT_FALSE(std::filesystem::exists(keys.file.path()));
  keys.changeChecked(true, add);
  EXPECT_THROW(keys.changeChecked(false,
                                  [](std::vector<Key>& all) {
                                    all.clear();
                                    throw std::runtime_error("no");
                                  }),
               std::runtime_error);
  EXPECT_EQ(keys.readChecked().size(), 1u);
}

TEST(GrantFileTest, ListsAndCutsOffSignIns) {
  GrantFile grants(PlimCore::PlimFolder::path(), [](const std::string&) {});
  grants.change([](std::vector<PlimMCP::Grants::Grant>& all) {
    all = {{.id = "a1",
            .asker = "agent.example",
            .made = 1.5e9,
            .access = "h",
            .accessUntil = 1.6e9,
            .refresh = "r",
            .refreshUntil = 1.7e9}};
  });
  const Said listed = say(GrantFile::command, {});
  const std::string& line = listed.out;
  EXPECT_TRUE(line.starts_with("a1  agent.example  signed in ")) << line;
  EXPECT_LT(line.find("2017"), line.find(", token until "));
  EXPECT_LT(line.find("2020"), line.find(", renewable until "));
  EXPECT_TRUE(listed.holds("2023")) << line;
  EXPECT_EQ(say(GrantFile::command, {"revoke", "all"}).out,
            "Cut off 1 sign-in. A running plim-host refuses their tokens from the next request.\n");
  EXPECT_EQ(say(GrantFile::command, {}).out,
            "No sign-in has a token. A connector (Claude, ChatGPT) gets one when you approve it on your phone.\n");
  std::filesystem::remove(grants.file.path());
}

TEST(HandoffKeyFileTest, ListsAndCutsOffKeys) {
  EXPECT_EQ(say(HandoffKeyFile::command, {}).out,
            "No program has a handoff key. One gets it when you approve its card (POST /handoff-keys on the local "
            "door).\n");
  HandoffKeyFile keys(PlimCore::PlimFolder::path(), [](const std::string&) {});
  keys.change([](std::vector<PlimMCP::HandoffKey>& all) {
    all = {{"a1", "Mail", {"T.a", "T.b"}, 1.7e9, "h"}, {"b2", "Notes", {}, 1.7e9, "i"}};
  });
  const Said listed = say(HandoffKeyFile::command, {});
  EXPECT_TRUE(listed.out.starts_with("a1  Mail  made ")) << listed.out;
  EXPECT_TRUE(listed.holds(", keychain groups: T.a, T.b\nb2  Notes")) << listed.out;
  EXPECT_TRUE(listed.out.ends_with(", keychain groups: \n")) << listed.out;
  EXPECT_EQ(say(HandoffKeyFile::command, {"revoke", "c3"}).err,
            "No handoff key is called \"c3\". plim-host handoff-keys lists them.\n");
  EXPECT_EQ(say(HandoffKeyFile::command, {"revoke", "a1"}).out,
            "Cut off 1 handoff key. A running plim-host refuses them from the next request.\n");
  std::filesystem::remove(keys.file.path());
}

TEST(HandoffOperationFileTest, BeginsTheJournalOnce) {
  const Base::Path folder = PlimCore::PlimFolder::path() / "handoff-operations";
  std::filesystem::remove_all(folder);
  for (const std::vector<std::string>& wrong : {std::vector<std::string>{}, {"initialize", "now"}, {"start"}}) {
    const Said said = say(HandoffOperationFile::command, wrong);
    EXPECT_EQ(said.err, "usage: plim-host handoff-operations initialize\n");
    EXPECT_EQ(said.status, 2);
  }
  EXPECT_FALSE(std::filesystem::exists(folder));
  Said said = say(HandoffOperationFile::command, {"initialize"});
  EXPECT_EQ(said.out, "Installed a new handoff journal identity. No key issued.\n");
  EXPECT_EQ(said.status, 0);
  said = say(HandoffOperationFile::command, {"initialize"});
  EXPECT_EQ(said.err, "Handoff journal not initialized; existing or incomplete files are preserved.\n");
  EXPECT_EQ(said.status, 1);
  std::filesystem::remove_all(folder);
}

}  // namespace
}  // namespace plim_host
