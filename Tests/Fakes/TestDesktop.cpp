#include "Fakes/TestDesktop.h"

#include "PlimCore/Outline/AXOutline.h"
#include "PlimCore/Outline/ElementID.h"

void TestDesktop::bringToFront(TestApp& app) {
  Desktop::Window window = app.window();
  EXPECT_TRUE(eventually([&] {
    windows->raise(window.number);
    auto front = apps->front();
    auto application = accessibility->application(app.pid());
    return front && front->pid == app.pid() && input->keyboard().window && application &&
           accessibility->focusedWindow(*application).value.has_value();
  }));
}

std::string TestDesktop::activeTitle() {
  return windows->window(input->keyboard().window).value_or(Desktop::Window()).title.value_or("");
}

PlimCore::AXSnapshot TestDesktop::readIfPossible(const plim_host::AXReader::Scope& scope) {
  try {
    return reader.read(scope);
  } catch (const PlimCore::AgentError&) {
    return {};
  }
}

std::string TestDesktop::id(TestApp& app, std::string_view role, std::string_view label) {
  std::string found;
  const uint32_t window = app.window().number;
  EXPECT_TRUE(eventually([&] {
    PlimCore::AXSnapshot snapshot = readIfPossible({.window = window});
    if (const PlimCore::AXNode* node = find(snapshot.root, role, label)) {
      found = PlimCore::ElementID{snapshot.id, node->handle}.text();
    }
    return !found.empty();
  })) << role
      << " " << label;
  return found;
}

const PlimCore::AXNode* TestDesktop::find(const PlimCore::AXNode& node, std::string_view role, std::string_view label) {
  if (node.role == role && (label.empty() || node.label == label)) return &node;
  for (const PlimCore::AXNode& child : node.children) {
    if (auto* found = find(child, role, label)) return found;
  }
  return nullptr;
}

std::string TestDesktop::value(const std::string& id) {
  auto now = reader.properties(id);
  return now ? now->value.value_or("") : "gone";
}

std::string TestDesktop::outline(const PlimCore::AXSnapshot& snapshot) {
  auto rows = PlimCore::AXOutline::rows(snapshot.root, {policy, filter, snapshot.place()});
  return PlimCore::AXOutline::text(rows, PlimCore::OutlineView::all);
}

void TestDesktop::keys(std::vector<std::string> combos) {
  combos.insert(combos.begin(), "key");
  TestApp("xdotool", std::move(combos)).process().wait();
}

void TestDesktop::clickAt(Desktop::Point point) {
  for (bool down : {true, false}) input->button(point, Desktop::Button::left, down, 1);
}
