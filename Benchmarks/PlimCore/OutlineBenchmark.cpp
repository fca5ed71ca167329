#include <benchmark/benchmark.h>

#include "PlimCore/Filter/RuleFilter.h"
#include "PlimCore/Outline/AXOutline.h"
#include "PlimCore/Outline/OutlineDelta.h"
#include "PlimCore/Settings/Policy.h"

using namespace PlimCore;

namespace {

/// A window of about 2,000 elements: a table whose rows hold cells with their text.
AXNode window(const std::string& name) {
  int64_t handle = 0;
  auto make = [&](std::string role, std::string label) {
    AXNode node;
    node.handle = handle++;
    node.role = std::move(role);
    node.label = std::move(label);
    node.enabled = true;
    return node;
  };
  AXNode root = make("AXWindow", "Files");
  for (int i = 0; i < 285; i++) {
    AXNode row = make("AXRow", "");
    for (std::string text : {name + std::to_string(i), std::string("12 KB"), std::string("어제 오후 3:14")}) {
      AXNode cell = make("AXCell", "");
      cell.children.push_back(make("AXStaticText", std::move(text)));
      row.children.push_back(std::move(cell));
    }
    root.children.push_back(std::move(row));
  }
  return root;
}

Policy wide() {
  Policy policy;
  policy.agentOutlineMaxRows = 4000;
  return policy;
}

const Policy policy = wide();
const std::shared_ptr<RuleFilter> rules = RuleFilter::standard(Policy::standard());
const SecretFilter& filter = *rules;

void outlineText(benchmark::State& state) {
  const AXNode root = window("document ");
  const auto view = static_cast<OutlineView>(state.range(0));
  for (auto _ : state) {
    benchmark::DoNotOptimize(AXOutline::text(AXOutline::rows(root, {policy, filter, {}, view}), view));
  }
}
BENCHMARK(outlineText)->Arg(0)->Arg(1)->Arg(2)->Unit(benchmark::kMicrosecond);

void outlineWithinLimit(benchmark::State& state) {
  const AXNode root = window("document ");
  for (auto _ : state) {
    benchmark::DoNotOptimize(
        AXOutline::text(AXOutline::rows(root, {Policy::standard(), filter, {}}), OutlineView::all));
  }
}
BENCHMARK(outlineWithinLimit)->Unit(benchmark::kMicrosecond);

void outlineDelta(benchmark::State& state) {
  AXNode root = window("document ");
  const std::vector<AXRow> before = AXOutline::rows(root, {policy, filter, {}});
  root.children[10].children[0].children[0].label = "renamed";
  root.children[270].children[1].children[0].label = "13 KB";
  const std::vector<AXRow> after = AXOutline::rows(root, {policy, filter, {}});
  for (auto _ : state) {
    benchmark::DoNotOptimize(OutlineDelta::lines(before, after, OutlineView::all, policy));
  }
}
BENCHMARK(outlineDelta)->Unit(benchmark::kMicrosecond);

void findInOutline(benchmark::State& state) {
  const AXNode root = window("document ");
  for (auto _ : state) {
    benchmark::DoNotOptimize(AXOutline::find(root, {.text = "nowhere"}, 31, {}, filter));
  }
}
BENCHMARK(findInOutline)->Unit(benchmark::kMicrosecond);

}  // namespace
