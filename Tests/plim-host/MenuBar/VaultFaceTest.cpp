#include "plim-host/MenuBar/VaultFace.h"

#include <gmock/gmock.h>

#include "Fakes/FakeHost.h"
#include "Fakes/FakeVaultScreen.h"
#include "PlimCore/Files/PlimFolder.h"
#include "plim-host/Loop/VaultCheck.h"
#include "plim-host/OwnWindows/MenuWindows.h"

using namespace plim_host;
using PlimMCP::AgentKeys::Key;

namespace {

struct VaultFaceTest : FakeHost {
  ~VaultFaceTest() override {
    host.work.end();
    std::filesystem::remove_all(PlimCore::PlimFolder::path());
  }

  void handle(Event event) {
    event.handle(host);
    for (const auto& face : host.faces) face(host);
  }
  void handleNext() { handle(events.take().value()); }
  VaultPane pane() const { return std::get<VaultPane>(screen.vault->detail({ShelfPick::Keys{}}, {"k1"})); }
  /// The rows of a kind, over all sections.
  template <class Row>
  std::vector<Row> rows() const {
    std::vector<Row> found;
    const VaultPane shown = pane();
    for (const VaultPane::Section& section : shown.sections) {
      for (const VaultPane::Row& row : section.rows) {
        if (auto* one = std::get_if<Row>(&row)) found.push_back(*one);
      }
    }
    return found;
  }
  PlimMCP::AgentKeys::Reach reach() { return keys.load().at(0).reach; }

  Outcome last;
  const Reply reply = [this](const Outcome& outcome) { last = outcome; };
  FakeVaultScreen screen;
  Base::Mailbox<std::optional<std::string>> owner;  ///< what becomes of each question to them
  AgentKeyFile keys{PlimCore::PlimFolder::path(), [](const std::string&) {}};
  VaultFace face = [this] {
    host.ownScreen = {[&]() -> VaultWindows& { return screen; },
                      [&](const std::string&) { return owner.take().value(); }};
    host.vaultShown.snapshot = std::make_shared<VaultSnapshot>(VaultSnapshot{
        .names = {std::vector{PlimCore::KeptSecret::value("deploy"), PlimCore::KeptSecret::value("staging")}}});
    keys.changeChecked(true, [](std::vector<Key>& keys) {
      keys = {Key{.id = "k1", .agent = "Agent"}.reaching({.collections = {}, .items = {"staging"}, .names = false})};
    });
    return VaultFace(host);
  }();
};

TEST_F(VaultFaceTest, ChangeOneThingOfAKeyAtATime) {
  handle({"open", host.ownScreen->commands.at(MenuCommand::vault)});
  ASSERT_EQ(rows<VaultPane::Menu>().at(0).entries.size(), 1u);
  rows<VaultPane::Menu>()[0].entries[0].run(reply);
  handleNext();  // it waits for the owner
  rows<VaultPane::Entry>().at(0).remove.run(reply);
  handleNext();
  EXPECT_EQ(reach().items, std::vector<std::string>());
  owner.put(std::nullopt);
  handleNext();
  EXPECT_EQ(reach().items, std::vector<std::string>{"deploy"}) << "what was taken away meanwhile stays away";

  rows<VaultPane::Switch>().back().flip(true, reply);
  handleNext();
  owner.put("no owner");
  handleNext();
  EXPECT_EQ(last, (Outcome{false, "no owner"}));
  EXPECT_FALSE(reach().names);
}

TEST_F(VaultFaceTest, SayThatAKeyWasNotCutOff) {
  handle({"open", host.ownScreen->commands.at(MenuCommand::vault)});
  const VaultCommand cut = rows<VaultCommand>().at(0);
  EXPECT_TRUE(cut.question);
  const Base::Path file = PlimCore::PlimFolder::path() / "mcp-agent-keys.json";
  const std::string before = Base::readFile(file).value();
  Base::writeFile(file, "damaged");
  cut.run(reply);
  handleNext();
  EXPECT_EQ(Base::readFile(file), "damaged");
  Base::writeFile(file, before);
  handle({"open", host.ownScreen->commands.at(MenuCommand::vault)});
  EXPECT_FALSE(last.isDone) << "the key goes on working, and the person has to know";
  cut.run(reply);
  handleNext();
  EXPECT_TRUE(keys.load().empty());
}

}  // namespace
