#include "System/Keychain/Keychain.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "Base/Random.h"

/// A disk that cannot flush its folders.
static bool isWeak = false;
// In place of the system's own.
extern "C" int fsync(int file) {
  struct stat about = {};
  if (isWeak && fstat(file, &about) == 0 && S_ISDIR(about.st_mode)) {
    errno = EIO;
    return -1;
  }
  return static_cast<int>(syscall(SYS_fsync, file));
}

namespace System {
namespace {

using Draft = Keychain::Draft;

struct KeychainTest : testing::Test {
  KeychainTest() { std::filesystem::create_directories(folder); }
  ~KeychainTest() override { std::filesystem::remove_all(folder); }

  static void put(const Keychain& keychain, const std::string& account, const std::string& value) {
    keychain.change([&](Draft& draft) {
      draft.put({"test", account, {}, {"about " + account}, {}, {}, {}, {}}, value);
    });
  }
  /// By another object, which has read nothing yet.
  std::string value(const std::string& account) const {
    const Keychain fresh(file);
    const auto items = fresh.items();
    const KeychainItem* item = Keychain::find(*items, "test", account);
    return item ? fresh.value(*item) : "none";
  }
  static int status(const std::function<void()>& use) {
    try {
      use();
    } catch (const KeychainProblem& problem) {
      return problem.status;
    }
    return 0;
  }

  const Base::Path folder = Base::temporaryFolder() / ("keychain-" + Base::randomUUID());
  const Base::Path file = folder / "some.plim-keychain";
  const Keychain keychain{file};
};

/// Whoever is told that a value was not kept keeps it elsewhere too.
TEST_F(KeychainTest, HasKeptWhatStandsThere) {
  put(keychain, "a", "old");
  isWeak = true;
  EXPECT_EQ(status([&] { put(keychain, "a", "new"); }), 0);
  isWeak = false;
  EXPECT_EQ(value("a"), "new");
}

TEST_F(KeychainTest, KeepsSealedForTheUserAlone) {
  EXPECT_TRUE(keychain.items()->empty());
  put(keychain, "a", "hunter2");
  put(keychain, "b", "other");
  const KeychainItem before = *Keychain::find(*keychain.items(), "test", "a");
  put(keychain, "a", "hunter3");
  const KeychainItem after = *Keychain::find(*keychain.items(), "test", "a");
  EXPECT_EQ(value("a"), "hunter3");
  EXPECT_EQ(after.made, before.made);
  EXPECT_NE(after.revision, before.revision);
  EXPECT_EQ(after.sealed.bytes.find("hunter"), std::string::npos);
  const std::string bytes = Base::readFile(file).value();
  EXPECT_EQ(bytes.find("hunter"), std::string::npos);
  EXPECT_EQ(bytes.find("about"), std::string::npos);
  struct stat about;
  ASSERT_EQ(stat(file.c_str(), &about), 0);
  EXPECT_EQ(about.st_mode & 0777, 0600u);

  keychain.change([](Draft& draft) { draft.remove("test", "a"); });
  EXPECT_EQ(value("a"), "none");
  EXPECT_EQ(value("b"), "other");
}

TEST_F(KeychainTest, NeverWritesOverWhatItCannotRead) {
  put(keychain, "a", "hunter2");
  const std::string whole = Base::readFile(file).value();
  std::string damaged = whole;
  damaged[damaged.size() / 2] ^= 1;
  for (const std::string& bytes : {damaged, whole.substr(0, 40), std::string()}) {
    Base::writeFile(file, bytes);
    EXPECT_EQ(status([&] { keychain.items(); }), keychainDamaged);
    EXPECT_EQ(status([&] { put(keychain, "b", "new"); }), keychainDamaged);
    EXPECT_EQ(Base::readFile(file), bytes);
  }
  Base::writeFile(file, whole);
  EXPECT_EQ(value("a"), "hunter2");
  put(keychain, "b", "new");
  EXPECT_EQ(value("a"), "hunter2");
}

TEST_F(KeychainTest, IsLockedWithoutItsKey) {
  put(keychain, "a", "hunter2");
  const Base::Path keys = Keychain::standardFile().parent_path(), away = folder / "away";
  std::filesystem::rename(keys, away);
  EXPECT_EQ(status([&] { Keychain(file).items(); }), keychainLocked);
  EXPECT_EQ(status([&] { put(keychain, "b", "new"); }), keychainLocked);
  std::filesystem::remove_all(keys);
  std::filesystem::rename(away, keys);
  EXPECT_EQ(value("a"), "hunter2");
}

/// As while a backup is put back, or a program that syncs moves it.
TEST_F(KeychainTest, IsNotEmptyWhileItsFileIsAway) {
  const Keychain keychain(file);
  EXPECT_TRUE(keychain.items()->empty());
  put(keychain, "one", "1");
  const Base::Path away = folder / "away";
  std::filesystem::rename(file, away);
  EXPECT_EQ(status([&] { keychain.items(); }), keychainDamaged);
  EXPECT_EQ(status([&] { put(keychain, "two", "2"); }), keychainDamaged);
  EXPECT_FALSE(std::filesystem::exists(file));
  std::filesystem::rename(away, file);
  put(keychain, "two", "2");
  EXPECT_EQ(value("one") + value("two"), "12");
}

TEST_F(KeychainTest, AFullDiskLeavesTheOldValues) {
  put(keychain, "a", "hunter2");
  const auto before = std::signal(SIGXFSZ, SIG_IGN);
  rlimit limit, full{64, RLIM_INFINITY};
  getrlimit(RLIMIT_FSIZE, &limit);
  full.rlim_max = limit.rlim_max;
  setrlimit(RLIMIT_FSIZE, &full);
  const int answer = status([&] { put(keychain, "b", std::string(1000, 'x')); });
  setrlimit(RLIMIT_FSIZE, &limit);
  std::signal(SIGXFSZ, before);
  EXPECT_EQ(answer, keychainUnwritten);
  EXPECT_EQ(value("a"), "hunter2");
  EXPECT_EQ(value("b"), "none");
}

/// Two processes keep values as fast as they can until both are killed: what was answered as kept is there.
TEST_F(KeychainTest, LosesNothingWhenItsWritersAreKilled) {
  for (int round = 0; round < 5; round++) {
    int kept[2];
    ASSERT_EQ(pipe(kept), 0);
    std::vector<pid_t> writers;
    for (char writer : {'a', 'b'}) {
      const pid_t child = fork();
      if (child == 0) {
        for (int number = 0;; number++) {
          const std::string name = std::to_string(round) + writer + std::to_string(number) + "\n";
          put(Keychain(file), name, "value of " + name);
          if (write(kept[1], name.data(), name.size()) < 0) _exit(1);
        }
      }
      writers.push_back(child);
    }
    close(kept[1]);
    std::string told(1, '\0');
    while (std::ranges::count(told, '\n') < 20 + round) {
      char piece[256];
      const ssize_t count = read(kept[0], piece, sizeof piece);
      ASSERT_GT(count, 0);
      told.append(piece, static_cast<size_t>(count));
    }
    for (pid_t each : writers) kill(each, SIGKILL);
    for (pid_t each : writers) waitpid(each, nullptr, 0);
    char piece[4096];
    for (ssize_t count; (count = read(kept[0], piece, sizeof piece)) > 0;)
      told.append(piece, static_cast<size_t>(count));
    close(kept[0]);
    for (size_t at = 1, end; (end = told.find('\n', at)) != std::string::npos; at = end + 1) {
      const std::string name = told.substr(at, end + 1 - at);
      EXPECT_EQ(value(name), "value of " + name);
    }
  }
}

}  // namespace
}  // namespace System
