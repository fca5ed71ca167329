#include "PlimHost/Reader/SecretFrames.h"

#include <algorithm>
#include <iterator>
#include <set>

#include "Base/Text/Text.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Outline/ShotVeil.h"
#include "PlimCore/Person/PersonPrompt.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/Nodes.h"
#include "PlimHost/Windows/OwnProgram.h"

namespace plim_host {

using PlimCore::AXNode;

namespace {

/// The windows of other programs that show in the area, or those of the program that has `only`; missing when one does
/// not tell its own.
std::optional<std::vector<Desktop::Element>> windowsIn(AXReader& reader, const Desktop::Rectangle& area,
                                                       std::optional<uint32_t> only) {
  std::set<pid_t> owners;
  std::vector<Desktop::Element> all;
  std::vector<Desktop::Window> shown = reader.services().windows.windows(!only);
  // Pictures leave ours out, and show what lies beneath.
  std::erase_if(shown, [](const Desktop::Window& each) { return isOurs(each.pid); });
  if (!only) shown = Desktop::showingIn(area, shown);
  for (const Desktop::Window& window : shown) {
    if (only && window.number != *only) continue;
    if (window.pid <= 0 || !owners.insert(window.pid).second) continue;
    auto application = reader.accessibility().application(window.pid);
    if (!application) continue;
    auto [code, windows] = reader.accessibility().windows(*application);
    if (code == Desktop::Code::noAnswer) return std::nullopt;
    std::ranges::move(windows, std::back_inserter(all));
  }
  return all;
}

std::vector<AXNode::Rect> boxes(AXReader& reader, const Desktop::Tree::Node& node) {
  const Desktop::Properties& it = node.properties;
  const PlimCore::Policy& policy = reader.policy();
  if (!it.frame) return {};
  // What the person types into a prompt that only they answer is theirs.
  const bool isField = PlimCore::PersonPrompt::isField(it.role);
  if (isField && policy.agentHandsOffApps.contains(reader.owner(node.element).id)) return {rect(*it.frame)};
  const PlimCore::SecretFilter& filter = reader.services().filter;
  auto source = PlimCore::TextSource::element(it.role, {});
  std::vector<AXNode::Rect> all;
  if (!filter.spans(it.label(), source).empty()) all.push_back(rect(*it.frame));
  const std::string value = it.value.value_or("");
  auto frameOf = [&](Base::Range range) -> std::optional<AXNode::Rect> {
    auto length = [](std::string_view text) { return static_cast<int64_t>(Base::codePoints(text).size()); };
    Desktop::TextRange place{length(value.substr(0, range.from)), length(range.of(value))};
    auto frame = reader.accessibility().bounds(node.element, place).value;
    if (!frame || frame->empty()) return std::nullopt;
    // Qt leaves the field's margins out of the place. The value has one line, so its whole height can be covered.
    constexpr double margin = 4;
    return AXNode::Rect{frame->x - margin, it.frame->y, frame->width + 2 * margin, it.frame->height};
  };
  for (auto& each : PlimCore::ShotVeil::valueBoxes(filter.spans(value, source), value, rect(*it.frame), frameOf)) {
    all.push_back(each);
  }
  return all;
}

}  // namespace

std::optional<std::vector<AXNode::Rect>> secretFrames(AXReader& reader, const Desktop::Rectangle& area,
                                                      std::optional<uint32_t> window) {
  const PlimCore::Policy& policy = reader.policy();
  auto windows = windowsIn(reader, area, window);
  if (!windows) return std::nullopt;
  Desktop::Tree tree = reader.accessibility().walk(*windows, {.elements = static_cast<size_t>(policy.agentAXMaxNodes),
                                                              .meeting = area,
                                                              .seconds = policy.agentShotVeilAXBudget});
  if (tree.cut || !tree.answered) return std::nullopt;
  std::vector<AXNode::Rect> all;
  for (const Desktop::Tree::Node& each : tree.nodes) {
    for (AXNode::Rect& box : boxes(reader, each)) all.push_back(box);
  }
  return all;
}

}  // namespace plim_host
