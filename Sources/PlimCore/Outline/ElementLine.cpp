#include "PlimCore/Outline/ElementLine.h"

#include "Base/Text/Text.h"
#include "PlimCore/Outline/Roles.h"
#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {
namespace {

void append(std::string& words, std::string_view more) {
  if (!words.empty()) words += ' ';
  words += more;
}

void gather(ElementLine::Inside& words, const AXNode& node, bool inCell) {
  constexpr size_t longest = 400;  // bytes
  for (const AXNode& child : node.children) {
    if (words.all.size() > longest) return;
    const RoleTraits traits = traitsOf(child.role);
    if (traits.secret) continue;
    const bool cell = child.role == "AXCell";
    const std::string_view own = ElementLine::words(child);
    if (!own.empty() && (traits.silent || cell)) {
      words.texts++;
      append(words.all, own);
      if (!cell && !inCell) append(words.outsideOfCells, own);
    } else if (!traits.control || cell) {
      gather(words, child, inCell || cell);
    }
  }
}

}  // namespace

ElementLine::Inside ElementLine::wordsInside(const AXNode& node) {
  Inside words;
  gather(words, node, false);
  return words;
}

ElementLine::ElementLine(const TextPlace& at, const CorePolicy& policy, const SecretFilter& filter)
    : policy_(policy),
      filter_(filter),
      newestIsLast_(at.app && policy.agentTailApps.contains(*at.app)),
      source_(TextSource::element({}, at)) {}

std::string_view ElementLine::words(const AXNode& node) {
  if (node.role != "AXStaticText") return Base::trimmed(node.label);
  constexpr std::string_view signs = "• ◦ ▪ ‣ · – - | / > › » . , ; :";
  const std::string_view whole = node.label.empty() && node.value ? *node.value : node.label;
  const std::string_view words = Base::trimmed(whole);
  if (node.asWritten && !words.empty()) return whole;
  return words.size() <= 3 && signs.find(words) != std::string_view::npos ? std::string_view() : words;
}

std::string ElementLine::cut(std::string_view text, const AXNode& node) const {
  source_.role = node.role;
  return AXOutline::cut(text, static_cast<size_t>(policy_.agentLabelChars), source_, filter_);
}

std::string ElementLine::cutValue(const AXNode& node) const {
  if (!newestIsLast_) return cut(*node.value, node);
  source_.role = node.role;
  const std::string hidden = filter_.hide(*node.value, source_);
  const std::string shown = Base::joined(Base::lines(Base::trimmed(hidden)), " ");
  const std::string_view end = Base::last(shown, static_cast<size_t>(policy_.agentLabelChars));
  return (end.size() < shown.size() ? "…" : "") + std::string(end);
}

std::string ElementLine::of(const AXNode& node, std::string_view words) const {
  std::string line = node.role;
  if (!words.empty()) {
    line.append(" \"").append(cut(words, node)).append("\"");
  } else if (node.identifier && !node.identifier->empty() && (traitsOf(node.role).control || !node.actions.empty())) {
    line.append(" #").append(cut(*node.identifier, node));
  }
  appendValue(line, node, words);
  if (!node.state.empty()) line.append(" ").append(node.state);
  if (node.enabled == false) line += " disabled";
  if (node.selected) line += " selected";
  if (node.focused) line += " focused";
  return line;
}

void ElementLine::appendValue(std::string& line, const AXNode& node, std::string_view words) const {
  if (!node.value || node.value->empty() || Base::trimmed(*node.value) == words) return;
  const std::string& value = *node.value;
  const RoleTraits traits = traitsOf(node.role);
  if (traits.secret) {
    line += " filled";
  } else if (node.role == "AXHeading") {
    line.append(" level ").append(cut(value, node));
  } else if (isToggle(node)) {
    line += value == "1" ? " on" : value == "0" ? " off" : " mixed";
  } else {
    line.append(" = \"").append(cutValue(node)).append("\"");
  }
}

std::string ElementLine::name(const AXNode& node) const {
  std::string_view own = words(node);
  return own.empty() ? node.role : node.role + " \"" + cut(own, node) + "\"";
}

}  // namespace PlimCore
