#include "PlimCore/Person/PersonPrompt.h"

#include <utility>

#include "PlimCore/Outline/AXNode.h"

namespace PlimCore {
namespace {

void collect(const AXNode& node, PersonPrompt& prompt) {
  if (node.role == "AXStaticText") {
    const std::string& said = node.value ? *node.value : node.label;
    if (!said.empty()) prompt.text += (prompt.text.empty() ? "" : " ") + said;
  } else if (node.role == "AXButton") {
    if (!node.label.empty()) prompt.buttons.push_back(node.label);
  } else if (PersonPrompt::isField(node.role)) {
    prompt.field = true;
  }
  for (const AXNode& child : node.children) collect(child, prompt);
}

}  // namespace

bool PersonPrompt::isField(std::string_view role) {
  return role == "AXTextField" || role == "AXSecureTextField" || role == "AXTextArea";
}

std::vector<PersonPrompt> PersonPrompt::read(const AXNode& root, const std::string& app) {
  std::vector<PersonPrompt> prompts;
  for (const AXNode& window : root.children) {
    if (window.role != "AXWindow" && window.role != "AXSheet") continue;
    PersonPrompt& prompt = prompts.emplace_back(PersonPrompt{.app = app});
    for (const AXNode& child : window.children) collect(child, prompt);
  }
  return prompts;
}

AXNode PersonPrompt::withoutFieldValues(const AXNode& node) {
  AXNode plain = node;
  if (isField(plain.role)) plain.value.reset();
  for (AXNode& child : plain.children) child = withoutFieldValues(child);
  return plain;
}

}  // namespace PlimCore
