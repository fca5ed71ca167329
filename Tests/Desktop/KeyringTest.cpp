#include "Desktop/Keyring/Keyring.h"

#include <future>

#include "Desktop/Input/Input.h"
#include "Desktop/Windows/Windows.h"
#include "Fakes/TestKeyring.h"

using namespace Desktop;

namespace {

const Keyring::Attributes mail = {{"service", "mail"}, {"account", "ann"}, {"group", "ABCDE12345.mail"}};

void lock() {
  EXPECT_TRUE(TestKeyring::run(
      "gdbus", {"call", "--session", "--dest", "org.freedesktop.secrets", "--object-path", "/org/freedesktop/secrets",
                "--method", "org.freedesktop.Secret.Service.Lock", "['/org/freedesktop/secrets/aliases/default']"}));
}

TEST(Keyring, SharesSecretsWithOtherPrograms) {
  const TestKeyring service;
  const auto keyring = makeKeyring();
  EXPECT_FALSE(keyring->has(mail));
  EXPECT_EQ(keyring->find(mail), std::nullopt);
  keyring->remove(mail);

  const std::string bytes("pass\0word\xff\n", 11);
  EXPECT_TRUE(keyring->put(mail, "mail / ann", bytes, false));
  const std::optional<Keyring::Item> first = keyring->find(mail);
  ASSERT_TRUE(first);
  EXPECT_EQ(first->value, bytes);
  EXPECT_FALSE(keyring->put(mail, "mail / ann", "other", false));
  EXPECT_EQ(keyring->find(mail), first);
  EXPECT_TRUE(keyring->put(mail, "mail / ann", "new", true));
  EXPECT_EQ(keyring->find(mail)->value, "new");
  EXPECT_FALSE(keyring->has({{"service", "mail"}, {"account", "bob"}, {"group", "ABCDE12345.mail"}}));

  // Another program finds it, and leaves what we find.
  const std::vector<std::string> words = {"service", "mail", "account", "ann", "group", "ABCDE12345.mail"};
  auto tool = [&](const std::string& what) {
    std::vector<std::string> arguments = {what};
    arguments.insert(arguments.end(), words.begin(), words.end());
    return TestKeyring::run("secret-tool", arguments);
  };
  EXPECT_TRUE(tool("lookup"));
  EXPECT_TRUE(tool("clear"));
  EXPECT_FALSE(keyring->has(mail));
}

TEST(Keyring, IsOpenedByThePerson) {
  const TestKeyring service;
  const auto keyring = makeKeyring();
  EXPECT_TRUE(keyring->put(mail, "mail / ann", "new", true));
  lock();
  auto found = std::async(std::launch::async, [&] { return keyring->find(mail); });
  const auto windows = makeWindows();
  const auto input = makeInput();
  EXPECT_TRUE(eventually([&] {
    const std::optional<Window> now = windows->active();
    if (now && now->title.value_or("").starts_with("Unlock")) input->type("test\n");
    return found.wait_for(std::chrono::seconds(1)) == std::future_status::ready;
  }));
  EXPECT_EQ(found.get()->value, "new");
  keyring->remove(mail);
}

TEST(Keyring, TellsWhenItCannotBeUsed) {
  const auto keyring = makeKeyring();
  {
    const TestKeyring service;
    EXPECT_TRUE(keyring->put(mail, "mail / ann", "new", true));
    lock();
    EXPECT_THROW(makeKeyring(5)->find(mail), KeyringError) << "nobody opens it";
  }
  const TestKeyring service;
  EXPECT_EQ(keyring->find(mail)->value, "new") << "the service came again";
}

}  // namespace
