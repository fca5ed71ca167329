#include <benchmark/benchmark.h>

#include <random>

#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "PlimCore/Filter/RuleFilter.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/MemoryStore.h"

namespace PlimCore {
namespace {

/// Lines as agents read them: prose, logs, code, paths and addresses, with numbers that change.
std::string ordinaryText(size_t size) {
  constexpr std::string_view lines[] = {
      "The meeting moved to half past two, and the agenda is on the wiki page of the project.\n",
      "2025-03-04T10:12:44.#Z INFO  request # GET /v1/orders/# 200 in 12 ms, user # signed in\n",
      "    const response = await fetch(`${base}/orders/${order.id}`, { headers, signal });\n",
      "  - button \"Save changes\" [s4.e#]\n",
      "-rw-r--r-- 1 ann ann # Mar  4 10:12 src/components/checkout/PaymentMethodList.test.tsx\n",
      "| shop-frontend | https://shop.example.com/de/products/#?color=blue&size=m | ok |\n",
      "회의는 오후 두 시 반이고, 자료는 위키의 프로젝트 페이지에 있어요.\n",
      "static std::unique_ptr<Connection> makeConnection(const Settings& settings, std::string_view name);\n",
      "\n",
  };
  std::mt19937 random(7);
  std::string text;
  while (text.size() < size) {
    for (char c : lines[random() % std::size(lines)]) c == '#' ? text += std::to_string(random() % 100000) : text += c;
  }
  text.resize(size);
  return text;
}

RuleFilter filterWith(size_t vaultValues, const SecretRulesFile& rules = {}) {
  RuleFilter::Parts parts;
  parts.store = std::make_shared<MemoryStore>();
  parts.seen = std::make_shared<SeenSecrets>(256);
  parts.digests = std::make_shared<VaultDigests>(4, 8);
  for (size_t i = 0; i < vaultValues; i++) {
    parts.digests->set(std::to_string(i), {Base::base64URL(Base::randomBytes(6 + i % 20))});
  }
  return RuleFilter(Policy(), rules, parts);
}

void hide(benchmark::State& state, const RuleFilter& filter, const std::string& text) {
  for (auto _ : state) benchmark::DoNotOptimize(filter.hide(text, TextSource::result));
  state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * text.size()));
}

void hideMegabyte(benchmark::State& state) {
  hide(state, filterWith(static_cast<size_t>(state.range(0))), ordinaryText(1'000'000));
}
BENCHMARK(hideMegabyte)->Arg(0)->Arg(500)->Unit(benchmark::kMillisecond);

void hideMegabyteWithOwnPatterns(benchmark::State& state) {
  hide(state, filterWith(500, {.patterns = {{{"staff", "EMP-[0-9]{6}"}, {"host", "[a-z]+\\.corp\\.example"}}}}),
       ordinaryText(1'000'000));
}
BENCHMARK(hideMegabyteWithOwnPatterns)->Unit(benchmark::kMillisecond);

void hideLabel(benchmark::State& state) { hide(state, filterWith(500), "Save changes to the document"); }
BENCHMARK(hideLabel);

}  // namespace
}  // namespace PlimCore
