#include "PlimHost/Reader/SecretFrames.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <ranges>
#include <set>

#include "Base/Text/Text.h"
#include "Base/UnlessEmpty.h"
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

std::vector<AXNode::Rect> boxes(AXReader& reader, const Desktop::Tree::Node& node, const PlimCore::TextPlace& at) {
  const Desktop::Properties& it = node.properties;
  if (!it.frame) return {};
  if (it.concealed) return {rect(*it.frame)};
  const PlimCore::SecretFilter& filter = reader.services().filter;
  auto source = PlimCore::TextSource::element(it.role, at);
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

/// A window as the desktop shows it and as its program tells it.
struct ShownWindow {
  Desktop::Element element;
  std::optional<uint32_t> number;  ///< missing for one that the desktop does not show, or not as it is told
};

/// Looks through the windows of a part of the screen.
class Search {
 public:
  Search(AXReader& reader, const Desktop::Rectangle& area, std::optional<uint32_t> only)
      : reader_(reader), area_(area), only_(only), windows_(reader.services().windows.windows(!only)) {
    // Pictures leave ours out, and show what lies beneath.
    std::erase_if(windows_, [](const Desktop::Window& each) { return isOurs(each.pid); });
  }

  Covers covers() {
    const std::vector<ShownWindow> shown = windowsThere();
    Desktop::Tree tree = walk(shown);
    if (isWhole(tree)) {
      take(tree, shown);
      return std::move(covers_);
    }
    // One that hangs or is too full takes nothing from the others.
    for (const ShownWindow& each : shown) {
      tree = walk({each});
      if (isWhole(tree)) take(tree, {each});
      if (!isWhole(tree)) cover(each);
    }
    return std::move(covers_);
  }

 private:
  static bool isWhole(const Desktop::Tree& tree) { return !tree.cut && tree.answered; }

  /// Those of other programs. A program that does not tell its own is covered at once.
  std::vector<ShownWindow> windowsThere() {
    std::set<pid_t> owners;
    std::vector<ShownWindow> all;
    for (const Desktop::Window& window : only_ ? windows_ : Desktop::showingIn(area_, windows_)) {
      if (only_ && window.number != *only_) continue;
      if (window.pid <= 0 || !owners.insert(window.pid).second) continue;
      auto application = reader_.accessibility().application(window.pid);
      if (!application) covers_.silent.insert(window.pid);
      if (!application) continue;
      auto [code, its] = reader_.accessibility().windows(*application);
      if (code == Desktop::Code::noAnswer) coverAllOf(window.pid);
      const auto numbers = reader_.accessibility().windowNumbers(its);
      for (size_t i = 0; i < its.size(); i++) all.push_back({its[i], numbers[i]});
    }
    return all;
  }

  Desktop::Tree walk(const std::vector<ShownWindow>& shown) {
    std::vector<Desktop::Element> elements;
    for (const ShownWindow& each : shown) elements.push_back(each.element);
    const PlimCore::Policy& policy = reader_.policy();
    return reader_.accessibility().walk(elements, {.elements = static_cast<size_t>(policy.agentAXMaxNodes),
                                                   .meeting = area_,
                                                   .seconds = policy.agentShotVeilAXBudget});
  }

  /// Where the texts of a window stand, as the outline tells it.
  PlimCore::TextPlace placeOf(const Desktop::Tree::Node& window, const Desktop::Tree& tree) const {
    const auto behind = [&](const Desktop::Tree::Node& each) { return &each > &window; };
    PlimCore::TextPlace place{Base::unlessEmpty(reader_.owner(window.element).id), std::nullopt,
                              Base::unlessEmpty(window.properties.title)};
    for (const Desktop::Tree::Node& each : tree.nodes | std::views::filter(behind)) {
      if (each.level == 1) break;
      if (each.properties.role != "AXWebArea") continue;
      place.site = siteOf(reader_.accessibility().pageAddress(each.element).value);
      break;
    }
    return place;
  }

  void take(const Desktop::Tree& tree, const std::vector<ShownWindow>& shown) {
    PlimCore::TextPlace place;
    uint32_t window = 0;
    for (const Desktop::Tree::Node& each : tree.nodes) {
      if (each.level == 1) {
        place = placeOf(each, tree);
        const ShownWindow& its = *std::ranges::find(shown, each.element, &ShownWindow::element);
        window = its.number.value_or(0);
        covers_.moved |= hasMoved(each, window);
        // Where the window's places cannot be told, nobody knows where its secrets show.
        if (!each.properties.frame) cover(its);
      }
      if (isPersons(each)) {
        if (each.properties.frame) covers_.persons.push_back({rect(*each.properties.frame), window});
        continue;
      }
      for (const AXNode::Rect& box : boxes(reader_, each, place)) covers_.secrets.push_back({box, window});
    }
  }

  /// Whether it is told to lie elsewhere than it did when the windows were listed.
  bool hasMoved(const Desktop::Tree::Node& node, uint32_t number) const {
    constexpr double border = 48;  // a title bar or shadow on one side
    const auto window = std::ranges::find(windows_, number, &Desktop::Window::number);
    if (window == windows_.end() || !node.properties.frame) return false;
    const Desktop::Point its = node.properties.frame->center(), there = window->frame.center();
    return std::abs(its.x - there.x) > border || std::abs(its.y - there.y) > border;
  }

  /// What the person types into a prompt that only they answer is theirs.
  bool isPersons(const Desktop::Tree::Node& node) const {
    return PlimCore::PersonPrompt::isField(node.properties.role) &&
           reader_.policy().agentHandsOffApps.contains(reader_.owner(node.element).id);
  }

  void cover(const ShownWindow& shown) {
    if (!shown.number) return;
    const auto window = std::ranges::find(windows_, *shown.number, &Desktop::Window::number);
    if (window != windows_.end()) cover(*window);
  }
  void coverAllOf(pid_t pid) {
    for (const Desktop::Window& each : windows_) {
      if (each.pid == pid && (!only_ || each.number == *only_)) cover(each);
    }
  }
  void cover(const Desktop::Window& window) {
    const std::vector<Desktop::Window> alone = {window};
    for (const Desktop::Rectangle& each : Desktop::partsShowing(window, only_ ? alone : windows_)) {
      if (each.meets(area_)) covers_.unchecked.push_back(rect(each));
    }
  }

  AXReader& reader_;
  const Desktop::Rectangle area_;
  const std::optional<uint32_t> only_;
  std::vector<Desktop::Window> windows_;
  Covers covers_;
};

}  // namespace

Covers coversOf(AXReader& reader, const Desktop::Rectangle& area, std::optional<uint32_t> window) {
  return Search(reader, area, window).covers();
}

}  // namespace plim_host
