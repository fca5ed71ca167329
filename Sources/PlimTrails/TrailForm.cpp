#include "PlimTrails/TrailForm.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>
#include <string_view>

#include "Base/Text/Text.h"
#include "PlimTrails/TrailRows.h"
#include "PlimTrails/TrailWords.h"

namespace PlimTrails {
namespace {

constexpr std::string_view written[] = {"AXTextField", "AXTextArea", "AXSearchField", "AXDateField",
                                        "AXSecureTextField"};
constexpr std::string_view choosing[] = {"AXComboBox", "AXPopUpButton", "AXCheckBox",   "AXRadioButton",
                                         "AXTab",      "AXSlider",      "AXIncrementor"};
constexpr std::string_view offered[] = {"AXComboBox", "AXPopUpButton", "AXCheckBox", "AXRadioButton", "AXSwitch"};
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

/// Whether a button with that label orders or pays. Others only open a form or a list, beside orders that grow in
/// number.
bool buys(std::string_view label) {
  constexpr std::string_view words[] = {"order",      "buy",       "pay",       "payment",  "purchase",
                                        "checkout",   "check out", "kaufen",    "bezahlen", "bestellen",
                                        "bestellung", "acheter",   "commander", "payer",    "comprar"};
  constexpr std::string_view parts[] = {"주문", "결제", "구매"};
  constexpr std::string_view opening[] = {"new",  "add",     "create", "edit", "view",     "show",  "track",
                                          "sort", "history", "status", "neue", "nouvelle", "nueva", "새"};
  const std::string said = Base::lower(label);
  const auto holds = [&](std::string_view word) { return TrailWords::holds(said, word); };
  const bool isPart = std::ranges::any_of(parts, [&](auto each) { return said.find(each) != said.npos; });
  return (isPart || std::ranges::any_of(words, holds)) && std::ranges::none_of(opening, holds);
}

/// Whether a text tells a price: a number with a currency or with two decimals.
bool tellsPrice(std::string_view text) {
  constexpr std::string_view currencies[] = {"€", "$", "£", "¥", "₩", "원"};
  const std::u32string signs = Base::codePoints(text);
  if (std::ranges::none_of(signs, Base::isNumber)) return false;
  if (std::ranges::any_of(currencies, [&](auto each) { return text.find(each) != text.npos; })) return true;
  return std::ranges::any_of(Base::words(text), [](std::string_view word) {
    const size_t point = word.find_first_of(".,");
    const bool isWhole = point != word.npos && Base::wholeNumber(word.substr(0, point));
    return isWhole && word.size() - point == 3 && Base::wholeNumber(word.substr(point + 1));
  });
}

/// The rows that tell a price, and the buttons and fields that stand there once more, as "Remove" does in a cart
/// without rows. Ways to ship are none, nor are links behind the button: they lead to what others bought.
size_t articlesAround(const TrailWalk& screen, size_t button) {
  size_t count = 0;
  std::set<std::string_view> controls;
  for (size_t i = 1; i < screen.size(); i++) {
    const TrailNode& node = screen[i];
    const bool isControl = node.role == "AXButton" || isOf(written, node.role) || isOf(choosing, node.role);
    if (i < button && isControl && !node.label.empty() && !controls.insert(node.label).second) count++;
    bool hasPrice = false, isOther = node.role != "AXRow";
    for (size_t in = i; !isOther && screen.isInside(in, i); in++) {
      hasPrice = hasPrice || tellsPrice(TrailRows::saidBy(screen[in]));
      isOther = screen[in].role == "AXRadioButton" || (i > button && screen[in].role == "AXLink");
    }
    if (hasPrice && !isOther) count++;
  }
  return count;
}

/// Those that can be chosen, in whatever lists they lie.
std::vector<TrailField> offeredOn(const TrailWalk& screen) {
  std::vector<TrailField> all;
  for (size_t i = 0; i < screen.size(); i++) {
    if (isOf(offered, screen[i].role)) all.push_back({screen[i].role, screen[i].label, screen[i].value});
  }
  return all;
}

}  // namespace

bool TrailForm::onlyAsks(const TrailNode& window) {
  constexpr std::string_view asking[] = {"AXWindow", "AXSheet",  "AXGroup",   "AXStaticText",
                                         "AXImage",  "AXButton", "AXCheckBox"};
  if (window.role != TrailForm::window) return false;
  const TrailWalk walk(window);
  bool hasButton = false, hasOther = false;
  for (size_t i = 0; i < walk.size(); i++) {
    hasButton = hasButton || walk[i].role == "AXButton";
    hasOther = hasOther || !isOf(asking, walk[i].role);
  }
  return hasButton && !hasOther;
}

std::optional<std::string> TrailForm::folderIn(const TrailNode& window) {
  constexpr std::string_view others[] = {"AXMenuBar", "AXWebArea"}, lists[] = {"AXTable", "AXOutline", "AXList"};
  const TrailWalk walk(window);
  std::optional<std::string> folder;
  bool hasList = false, hasName = false;
  for (size_t i = 0; i < walk.size(); i++) {
    const TrailNode& each = walk[i];
    if (isOf(others, each.role)) return std::nullopt;
    hasList = hasList || isOf(lists, each.role);
    hasName = hasName || each.role == "AXTextField";
    // One of the buttons that lead up from it, or a list with whole paths.
    const bool isStep = each.role == "AXButton" && each.value == "1" && !each.label.empty();
    const bool isPath = each.role == "AXPopUpButton" && each.value.value_or("").starts_with('/');
    if (!folder && (isStep || isPath)) folder = isStep ? each.label : *each.value;
  }
  return hasList && hasName ? folder : std::nullopt;
}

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
  const std::vector<const TrailNode*> around = at ? walk.ancestors(*at) : std::vector<const TrailNode*>();
  const bool isInList = std::ranges::any_of(around, [](const TrailNode* each) { return isOf(apart, each->role); });
  if (at && !isInList && walk[*at].role == "AXButton" && buys(walk[*at].label)) {
    fields.push_back({std::string(articles), "", std::to_string(articlesAround(walk, *at))});
  }
  const std::optional<std::string> shown = at && walk[*at].role == "AXButton" ? folderIn(screen) : std::nullopt;
  if (shown) fields.push_back({std::string(folder), "", shown});
  if (!at || walk[*at].role != "AXTextArea" || walk[*at].value.value_or("").empty()) return fields;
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
    if (said == articles) {
      if (Base::wholeNumber(*found->chosen) <= Base::wholeNumber(chosen)) continue;
      return "the page lists more articles than in the kept run";
    }
    return fmt::format("{} is \"{}\", and was \"{}\" in the kept run", said, *found->chosen, chosen);
  }
  return std::nullopt;
}

bool TrailForm::hasAny(const std::vector<TrailField>& fields, const TrailFields& names) {
  return std::ranges::any_of(fields, [&](const TrailField& each) { return names.contains(each.said()); });
}

std::optional<TrailOffer> TrailForm::offerAt(const TrailNode& screen, int64_t element) {
  const TrailWalk walk(screen);
  const std::optional<size_t> at = walk.find(element);
  if (!at || walk[*at].role != "AXButton") return std::nullopt;
  TrailOffer offer{.orders = buys(walk[*at].label), .choices = {}};
  bool hasPrice = offer.orders;
  for (size_t i = 0; i < walk.size() && !hasPrice; i++) hasPrice = tellsPrice(TrailRows::saidBy(walk[i]));
  if (!hasPrice) return std::nullopt;
  for (const TrailField& each : offeredOn(walk)) offer.choices.insert(each.said());
  return offer;
}

std::optional<std::string> TrailForm::added(const TrailNode& screen, const TrailFields& known,
                                            const TrailFields& touched) {
  for (const TrailField& each : offeredOn(TrailWalk(screen))) {
    const std::string value = each.chosen.value_or("");
    if (value.empty() || value == "0" || known.contains(each.said()) || touched.contains(each.said())) continue;
    return each.said() + (value == "1" ? " is on" : fmt::format(" is \"{}\"", value)) +
           ", and was not there in the kept run";
  }
  return std::nullopt;
}

}  // namespace PlimTrails
