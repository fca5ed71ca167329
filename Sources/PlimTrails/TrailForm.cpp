#include "PlimTrails/TrailForm.h"

#include <fmt/format.h>

#include <algorithm>
#include <string_view>

#include "Base/Text/Text.h"
#include "PlimTrails/TrailWords.h"

namespace PlimTrails {
namespace {

constexpr std::string_view written[] = {"AXTextField", "AXTextArea", "AXSearchField", "AXDateField",
                                        "AXSecureTextField"};
constexpr std::string_view choosing[] = {"AXComboBox", "AXPopUpButton", "AXCheckBox",   "AXRadioButton",
                                         "AXTab",      "AXSlider",      "AXIncrementor"};
constexpr std::string_view apart[] = {"AXTable", "AXList", "AXOutline", "AXRow", "AXCell", "AXToolbar"};

bool isOf(const auto& roles, std::string_view role) { return std::ranges::find(roles, role) != std::end(roles); }

void gather(const TrailNode& node, int64_t until, bool& isOver, std::vector<TrailField>& fields) {
  isOver = isOver || node.handle == until;
  if (!isOver && isOf(apart, node.role)) isOver = TrailWalk(node).find(until).has_value();
  if (isOver || isOf(apart, node.role)) return;
  if (node.role == TrailForm::heading && !node.label.empty()) {
    std::erase_if(fields, [](const TrailField& each) { return each.role == TrailForm::heading; });
    fields.push_back({node.role, "", node.label});
  }
  const bool isChoice = isOf(choosing, node.role);
  if (!node.label.empty() && (isChoice || isOf(written, node.role))) {
    const bool isCount = node.value && TrailWords::isCount(*node.value);
    fields.push_back({node.role, node.label, isChoice || isCount ? node.value : std::nullopt});
  }
  for (const TrailNode& child : node.children) gather(child, until, isOver, fields);
}

}  // namespace

std::string TrailForm::documentOf(std::string_view title) {
  std::string document(title);
  for (const char* mark : {"*", "●", "•"}) document = Base::replaced(document, mark, " ");
  return Base::joined(Base::words(document), " ");
}

std::vector<TrailField> TrailForm::before(const TrailNode& screen, int64_t element) {
  std::vector<TrailField> fields;
  bool isOver = false;
  gather(screen, element, isOver, fields);
  const TrailWalk walk(screen);
  const std::optional<size_t> at = walk.find(element);
  if (!at || walk[*at].role != "AXTextArea" || walk[*at].value.value_or("").empty()) return fields;
  const std::vector<const TrailNode*> around = walk.ancestors(*at);
  auto its = std::ranges::find(around, window, &TrailNode::role);
  if (its != around.end()) fields.push_back({(*its)->role, "", documentOf((*its)->label)});
  return fields;
}

std::optional<std::string> TrailForm::difference(const TrailNode& screen, int64_t element,
                                                 const TrailChoices& choices) {
  const std::vector<TrailField> fields = before(screen, element);
  for (const auto& [said, chosen] : choices) {
    auto isIt = [&](const TrailField& each) { return each.said() == said; };
    auto found = std::ranges::find_if(fields, isIt);
    if (found == fields.end() || !found->chosen || found->chosen == chosen) continue;
    if (std::ranges::count_if(fields, isIt) > 1) continue;
    return fmt::format("{} is \"{}\", and was \"{}\" in the kept run", said, *found->chosen, chosen);
  }
  return std::nullopt;
}

}  // namespace PlimTrails
