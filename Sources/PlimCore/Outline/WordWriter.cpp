#include <fmt/format.h>

#include <optional>

#include "Base/Text/Text.h"
#include "PlimCore/Outline/ElementLine.h"
#include "PlimCore/Outline/RowWriter.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {
namespace {

std::string_view regionName(std::string_view role) {
  if (role == "AXLandmarkNavigation") return "menu";
  if (role == "AXLandmarkBanner") return "header";
  if (role == "AXLandmarkContentInfo") return "footer";
  return "side bar";
}

/// The words alone. A page's pieces of text that stand in one line are one line here.
class WordWriter : public RowWriter {
 public:
  explicit WordWriter(const OutlineStyle& style)
      : RowWriter(style),
        source_(TextSource::element({}, style.at)),
        fromEnd_(style.at.app && style.policy.agentTailApps.contains(*style.at.app)) {}

 private:
  void element(const AXNode& node, RoleTraits traits, int, std::string_view said) override {
    std::string words(ElementLine::words(node));
    const bool valueSpeaks = traits.control && !isToggle(node) && !traits.secret;
    if (valueSpeaks && node.value && !node.value->empty() && *node.value != words) {
      takeBack(words);
      words += (words.empty() ? "" : ": ") + *node.value;
    }
    if (!words.empty() && !repeats(words, said)) addText(node, words);
    visitChildren(node, 0, words);
  }

  bool flows(std::string_view role) const override { return role == "AXStaticText" || role == "AXLink"; }

  void line(const AXNode& first, int, std::string text) override { addText(first, text); }

  void addText(const AXNode& node, std::string_view text) {
    if (full()) return add(node, 0, [] { return std::string(); });
    source_.role = node.role;
    std::string shown = style_.filter.hide(text, source_);
    auto most = static_cast<size_t>(style_.policy.agentTextChars);
    std::string_view kept = fromEnd_ ? Base::last(shown, most) : Base::first(shown, most);
    std::vector<std::string_view> lines = Base::lines(kept);
    std::erase_if(lines, [](std::string_view line) { return Base::trimmed(line).empty(); });
    addLines(node, lines, kept.size() < shown.size());
  }

  /// A long text shows its beginning, or its end where the newest stands last.
  void addLines(const AXNode& node, std::span<const std::string_view> lines, bool cut) {
    auto most = static_cast<size_t>(style_.policy.agentFoldLines);
    size_t left = style_.fold && lines.size() > most ? lines.size() - most : 0;
    auto note = [&] {
      if (!left && !cut) return;
      std::string count = left && !cut ? std::to_string(left) + " " : std::string();
      add(node, 0, [&] { return fmt::format("(… {}{} lines)", count, fromEnd_ ? "earlier" : "more"); });
    };
    if (fromEnd_) note();
    for (std::string_view line : fromEnd_ ? lines.subspan(left) : lines.first(lines.size() - left)) {
      add(node, 0, [&] { return std::string(line); });
    }
    if (!fromEnd_) note();
  }

  std::string folded(const AXNode& region, size_t lines) override {
    source_.role = region.role;
    std::string name =
        AXOutline::cut(region.label, static_cast<size_t>(style_.policy.agentLabelChars), source_, style_.filter);
    return fmt::format("({}{}{}: {} lines, shown with fold false)", regionName(region.role), name.empty() ? "" : " ",
                       name, lines);
  }

  std::string more(size_t lines) override {
    return fmt::format(" (… {} more lines; find, or root with an id from view all, reads them)", lines);
  }

  TextSource source_;
  const bool fromEnd_;
};

}  // namespace

std::vector<AXRow> writeWords(std::span<const AXNode* const> roots, const OutlineStyle& style) {
  return WordWriter(style).write(roots);
}

}  // namespace PlimCore
