#include <benchmark/benchmark.h>

#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimFill/Fill/FillList.h"
#include "PlimFill/Health/VaultHealth.h"
#include "PlimFill/Import/ImportFile.h"
#include "PlimFill/Import/ImportPlan.h"
#include "PlimFill/Shelves/VaultSections.h"

namespace PlimFill {
namespace {

constexpr int most = 2000;  // items in a vault

/// Two logins at each.
std::string site(int i) { return "www.site-" + std::to_string(i / 2) + ".co.kr"; }

/// As many logins as a vault holds, all with one e-mail address.
std::vector<PlimCore::KeptSecret> fullVault() {
  std::vector<PlimCore::KeptSecret> items;
  for (int i = 0; i < most; i++) {
    items.push_back(PlimCore::KeptSecret::value("login-" + std::to_string(i)));
    PlimCore::VaultItem& item = items.back().item;
    item.kind = PlimCore::VaultKind::login("somebody@example.com");
    item.places = {PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of(site(i)), PlimCore::VaultSite::Match::site)};
  }
  return items;
}

void listForAPage(benchmark::State& state) {
  const auto items = fullVault();
  const PlimCore::PublicSuffixes& suffixes = PlimCore::PublicSuffixes::standard();
  for (auto _ : state) {
    benchmark::DoNotOptimize(FillList::of(items, {.sites = {"https://" + site(7)}}, {}, suffixes));
  }
}
BENCHMARK(listForAPage)->Unit(benchmark::kMillisecond);

void searchWhileTyping(benchmark::State& state) {
  const auto items = fullVault();
  const PlimCore::Policy policy;
  for (auto _ : state) {
    benchmark::DoNotOptimize(
        VaultShelf::sections(items, VaultShelf::View::all, state.range(0) ? "site-1" : "", policy, {}));
  }
}
BENCHMARK(searchWhileTyping)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void checkHealth(benchmark::State& state) {
  const auto items = fullVault();
  const PlimCore::Policy policy;
  std::map<std::string, std::string> values;
  for (const auto& each : items) values[each.name()] = "vK7#pQ2!xM9$" + each.name();
  for (auto _ : state) benchmark::DoNotOptimize(VaultHealth::check(items, values, {.policy = policy}));
}
BENCHMARK(checkHealth)->Unit(benchmark::kMillisecond);

void importAFullFile(benchmark::State& state) {
  const PlimCore::Policy policy;
  std::string file = "url,username,password\n";
  for (int i = 0; i < most; i++) file += site(i) + ",me-" + std::to_string(i) + ",password\n";
  for (auto _ : state) {
    PlimCore::MemoryStore store;
    const ImportRead read = ImportFile::read(file, policy);
    ImportPlan::of(read, store, policy).keep(store, PlimCore::VaultAgents::all, policy, 0);
    benchmark::DoNotOptimize(ImportPlan::of(read, store, policy));
  }
}
BENCHMARK(importAFullFile)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace PlimFill
