#include "System/Keychain/KeychainKeys.h"

#include <gtest/gtest.h>

#include <random>

#include "Base/Random.h"
#include "Base/Text/Coding.h"

namespace System {
namespace {

/// A keyring on a disk of its own, which writes when it likes to.
struct Keyring : KeychainKeys::Safe {
  std::optional<std::string> find(const std::string& id) override {
    if (isLocked) throw std::runtime_error("locked");
    const auto found = items.find(id);
    return found == items.end() ? std::nullopt : std::optional(found->second);
  }
  void add(const std::string& id, const std::string& text) override {
    if (isLocked) throw std::runtime_error("locked");
    items[id] = text;
  }
  std::map<std::string, std::string> items, onDisk;
  bool isLocked = false;
};

struct KeychainKeysTest : testing::Test {
  KeychainKeysTest() {
    Base::makeFolders(folder);
    keys->add(id, key);
  }
  ~KeychainKeysTest() override { std::filesystem::remove_all(folder); }

  /// The program starts anew, and with `boots` the computer.
  void start(bool boots = false) {
    starts += boots;
    keys = std::make_unique<KeychainKeys>(folder, "start " + std::to_string(starts), keyring, cost);
  }
  /// What a program gets; empty when it has to wait.
  std::string given() {
    try {
      return keys->key(id);
    } catch (const std::runtime_error&) {
      return "";
    }
  }
  bool isOpenFile() const { return Base::readFile(file) == key; }

  static constexpr char cost = 4;
  const Base::Path folder = Base::temporaryFolder() / ("keys-" + Base::randomUUID());
  const std::string id = Base::randomBytes(16), key = Base::randomBytes(32);
  const Base::Path file = folder / (Base::hex(id) + ".key");
  const std::shared_ptr<Keyring> keyring = std::make_shared<Keyring>();
  int starts = 1;
  std::unique_ptr<KeychainKeys> keys = std::make_unique<KeychainKeys>(folder, "start 1", keyring, cost);
};

TEST_F(KeychainKeysTest, GoToTheKeyringOnceThatLasts) {
  EXPECT_FALSE(keys->share()) << "nobody asked for one";
  EXPECT_EQ(given(), key);
  EXPECT_FALSE(keys->share());
  EXPECT_TRUE(keys->share());
  EXPECT_TRUE(keys->open("old", true));
  EXPECT_TRUE(isOpenFile()) << "a power cut could still undo what the keyring has";
  start();
  given();
  keys->open("old", true);
  EXPECT_TRUE(isOpenFile());
  start(true);
  given();
  keys->open("a code", false);
  EXPECT_TRUE(isOpenFile()) << "it is another one the next time";
  keys->open("old", true);
  EXPECT_FALSE(isOpenFile());
  EXPECT_EQ(given(), key);

  // The keyring is locked, as after an automatic login: the password opens the file.
  keyring->isLocked = true;
  start(true);
  EXPECT_FALSE(keys->waits());
  EXPECT_EQ(given(), "");
  EXPECT_TRUE(keys->waits());
  EXPECT_FALSE(keys->open("new", true));
  EXPECT_EQ(given(), "");
  EXPECT_TRUE(keys->open("old", false));
  EXPECT_FALSE(keys->waits());
  EXPECT_EQ(given(), key);
  EXPECT_TRUE(keys->open("new", true)) << "the password was changed";

  // On a new computer, from a backup.
  keyring->isLocked = false;
  keyring->items.clear();
  start(true);
  EXPECT_EQ(given(), "");
  EXPECT_TRUE(keys->open("new", true));
  EXPECT_EQ(given(), key);
  start();
  EXPECT_EQ(given(), key) << "the new keyring has it too";
}

TEST_F(KeychainKeysTest, TakeNoOtherKeyFromTheKeyring) {
  given();
  keys->share();
  start(true);
  given();
  keys->open("old", true);
  keyring->items[id] = Base::hex(Base::randomBytes(32)) + " start 1";
  start();
  EXPECT_EQ(given(), "");
  EXPECT_FALSE(keys->open("new", true));
  EXPECT_TRUE(keys->open("old", true));
  EXPECT_EQ(given(), key);
}

/// Only the keychain came along to a new computer, or somebody tidied up.
TEST_F(KeychainKeysTest, ComeBackWithThePasswordWhereTheirFileIsGone) {
  given();
  keys->share();
  std::filesystem::remove(file);
  EXPECT_EQ(given(), key);
  EXPECT_TRUE(keys->open("a code", false));
  EXPECT_FALSE(std::filesystem::exists(file));
  EXPECT_TRUE(keys->open("old", true));
  keyring->items.clear();
  start(true);
  EXPECT_EQ(given(), "");
  EXPECT_TRUE(keys->open("old", true));
  EXPECT_EQ(given(), key);
}

/// Whatever happens in whichever order, the file opens as it is or with the present password, or one from before.
TEST_F(KeychainKeysTest, LoseNothingInAnyOrder) {
  std::mt19937 random(4);
  const auto oneIn = [&](unsigned count) { return random() % count == 0; };
  std::string password = "0", last = password;
  int sealings = 0, changes = 0;
  for (int step = 0; step < 2000; step++) {
    const bool wasOpen = isOpenFile();
    if (oneIn(4)) {
      if (oneIn(2)) keyring->items = keyring->onDisk;  // a power cut
      keyring->onDisk = keyring->items;
      keyring->isLocked = oneIn(3);
      start(true);
    } else if (oneIn(6)) {
      keyring->isLocked = !keyring->isLocked;
    } else if (oneIn(12)) {
      keyring->items.clear();
      keyring->onDisk.clear();
    } else if (oneIn(6)) {
      password = std::to_string(++changes);
    } else if (given(); oneIn(2)) {
      keys->share();
    } else if (!keys->open(password, true)) {
      ASSERT_FALSE(wasOpen);
      ASSERT_TRUE(keys->open(last, false)) << step;
      ASSERT_TRUE(keys->open(password, true)) << step;
      last = password;
    } else {
      ASSERT_EQ(given(), key) << step;
      last = password;
    }
    sealings += wasOpen && !isOpenFile();
    if (const std::string now = given(); !now.empty()) ASSERT_EQ(now, key) << step;
  }
  EXPECT_EQ(sealings, 1) << "an open file stays away";
  EXPECT_GT(changes, 3);
}

}  // namespace
}  // namespace System
