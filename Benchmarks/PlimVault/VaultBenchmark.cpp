#include <benchmark/benchmark.h>

#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "PlimCore/Vault/DigestingStore.h"
#include "PlimVault/Keychain/KeychainStore.h"

namespace PlimVault {
namespace {

using namespace PlimCore;

/// 2,000 logins in a keychain file, as large as a vault gets.
struct Vault {
  Vault() {
    std::vector<StoredItem> items;
    for (int number = 0; number < 2000; number++) {
      VaultItem item;
      item.name = "login-" + std::to_string(number);
      item.kind = VaultKind::login("ann@example.com");
      item.places = {VaultPlace::site(*WebOrigin::of("https://site" + std::to_string(number) + ".example.com"),
                                      VaultSite::Match::site)};
      item.collections = {"Work"};
      items.push_back({Base::base64URL(Base::randomBytes(15)), std::move(item)});
    }
    store.keepAll(items);
  }
  ~Vault() { std::filesystem::remove_all(folder); }

  const Base::Path folder = Base::temporaryFolder() / ("vault-" + Base::randomUUID());
  const std::shared_ptr<const System::Keychain> keychain = std::make_shared<System::Keychain>(folder / "a");
  const std::shared_ptr<VaultDigests> digests = std::make_shared<VaultDigests>(4, 8);
  DigestingStore store{std::make_shared<KeychainStore>(keychain), digests, "mac"};
};

Vault& vault() {
  static Vault vault;
  return vault;
}

void list(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(vault().store.items());
}
BENCHMARK(list)->Unit(benchmark::kMillisecond);

/// As after another program changed it.
void listAnew(benchmark::State& state) {
  for (auto _ : state) {
    KeychainStore store(std::make_shared<System::Keychain>(vault().keychain->file()));
    benchmark::DoNotOptimize(store.items());
  }
}
BENCHMARK(listAnew)->Unit(benchmark::kMillisecond);

void search(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(named(vault().store.items(), "login-1999"));
}
BENCHMARK(search)->Unit(benchmark::kMillisecond);

void readOneValue(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(vault().store.value("login-1999"));
}
BENCHMARK(readOneValue)->Unit(benchmark::kMillisecond);

void readAllValues(benchmark::State& state) {
  for (auto _ : state) vault().store.refresh();
}
BENCHMARK(readAllValues)->Unit(benchmark::kMillisecond);

void keepOneValue(benchmark::State& state) {
  for (auto _ : state) vault().store.keep(Base::randomUUID(), KeptSecret::value("new").item);
}
BENCHMARK(keepOneValue)->Unit(benchmark::kMillisecond);

/// A screen full of text against all values.
void checkText(benchmark::State& state) {
  std::string text;
  while (text.size() < 100'000) text += "The meeting moved to half past two, and the agenda is on the wiki page.\n";
  for (auto _ : state) benchmark::DoNotOptimize(vault().digests->ranges(text));
}
BENCHMARK(checkText)->Unit(benchmark::kMillisecond);

/// The same right after a change of the vault.
void checkTextAnew(benchmark::State& state) {
  int64_t number = 0;
  for (auto _ : state) {
    vault().digests->set("other", {"value " + std::to_string(number++)});
    benchmark::DoNotOptimize(vault().digests->ranges("The meeting moved to half past two."));
  }
}
BENCHMARK(checkTextAnew)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace PlimVault
