#include "Fakes/FakeRunner.h"

PlimMCP::Capture FakeObserver::capture(const PlimMCP::ShotSource& source,
                                       const std::optional<PlimCore::AXNode::Rect>& region, int64_t longEdge) {
  shots.push_back({source, region, longEdge});
  return shot;
}

PlimCore::AXSnapshot FakeObserver::outline(const OutlineWish& wish) {
  wishes.push_back(wish);
  return onOutline ? onOutline(wish) : snapshot;
}

std::optional<PlimCore::Glance> FakeObserver::glance(const std::optional<std::string>& target) {
  glances++;
  return onGlance ? onGlance(target) : std::nullopt;
}

std::optional<std::string> FakeObserver::applicationCalled(const std::string& name) {
  const auto known = ids.find(name);
  return known == ids.end() ? std::nullopt : std::optional(known->second);
}

std::optional<PlimMCP::TextRead> FakeObserver::readText(const std::string&, bool, const std::string&) {
  return onPixels ? onPixels() : std::nullopt;
}

PlimMCP::CoreRunner& FakeRunner::runner() {
  if (!runner_) runner_.emplace(services);
  return *runner_;
}

PlimMCP::ToolResult FakeRunner::call(const std::string& tool, std::string_view arguments) {
  return runner().run(tool, *Base::JSON::parse(arguments).object(), caller);
}

std::string FakeRunner::say(const std::string& tool, std::string_view arguments) {
  PlimMCP::ToolResult result = call(tool, arguments);
  if (!result.isError) return result.structured.encoded();
  return *(*result.structured["code"]).string() + ": " + *(*result.structured["message"]).string();
}

void FakeRunner::show(std::string id, std::optional<std::string> bundleID) {
  auto snapshot = std::make_shared<PlimCore::AXSnapshot>();
  snapshot->id = std::move(id);
  snapshot->bundleID = std::move(bundleID);
  runner().seen.read(std::move(snapshot), session.policy.agentSnapshotsKept);
}
