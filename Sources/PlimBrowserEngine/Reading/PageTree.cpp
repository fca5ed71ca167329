#include "PlimBrowserEngine/Reading/PageTree.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <memory>

#include "Base/Text/Text.h"
#include "PlimBrowserEngine/Reading/Document.h"
#include "PlimBrowserEngine/Reading/PageRoles.h"

namespace PlimBrowserEngine {
namespace {

using PlimCore::AXNode;
using Rect = AXNode::Rect;

constexpr int deepest = 400;           // a page can nest without an end
constexpr size_t mostNodes = 200'000;  // of one page
constexpr size_t longestName = 400;    // bytes

/// White space as the page shows it: a single space.
std::string collapsed(std::string_view text) {
  std::string out;
  out.reserve(text.size());
  for (char each : text) {
    const bool blank = each == ' ' || each == '\n' || each == '\t' || each == '\r' || each == '\f';
    if (!blank) {
      out += each;
    } else if (!out.empty() && out.back() != ' ') {
      out += ' ';
    }
  }
  return out;
}

/// What elements hand on to those inside of them.
struct Surroundings {
  bool hidden = false;   ///< nothing of it can be seen
  bool scrolls = false;  ///< what lies beyond an edge can be scrolled into sight
  bool disabled = false;
  double x = 0, y = 0;  ///< of the document, on the page
  int depth = 0;
  std::shared_ptr<const std::string> address = {};  ///< of the document
};

double alphaOf(std::string_view color) {
  const size_t comma = color.rfind(',');
  if (!color.starts_with("rgba(") || comma == std::string_view::npos) return 1;
  const std::string number(Base::trimmed(color.substr(comma + 1, color.size() - comma - 2)));
  return std::strtod(number.c_str(), nullptr);
}

class Builder {
 public:
  Builder(const std::vector<PagePart>& parts, const PageNode& focused, std::set<PageNode>& secrets, PageTree& tree)
      : parts_(parts), focused_(focused), secrets_(secrets), tree_(tree) {
    for (const PagePart& part : parts) {
      std::vector<Document>& documents = documents_.emplace_back();
      const Base::JSON* strings = part.snapshot["strings"];
      const Base::JSON* all = part.snapshot["documents"];
      if (!strings || !strings->array() || !all || !all->array()) continue;
      documents.reserve(all->array()->size());
      for (const Base::JSON& each : *all->array()) documents.emplace_back(each, *strings->array());
    }
  }

  void build() {
    tree_.root.role = "AXWebArea";
    if (documents_.empty() || documents_.front().empty()) return;
    tree_.title = collapsed(documents_.front().front().title());
    tree_.root.label = tree_.title;
    const Document& page = documents_.front().front();
    if (page.elements().empty()) return;
    note(tree_.root, {parts_.front().session, page.at(0).number}, std::make_shared<std::string>(page.address()));
    document(0, 0, {}, tree_.root.children);
    number(tree_.root);
  }

 private:
  struct Place {
    size_t part;
    const Document& page;
  };

  void document(size_t part, int index, Surroundings around, std::vector<AXNode>& out) {
    std::vector<Document>& all = documents_[part];
    if (index < 0 || static_cast<size_t>(index) >= all.size() || around.depth > deepest) return;
    const Document& page = all[static_cast<size_t>(index)];
    around.x -= page.scrollX;
    around.y -= page.scrollY;
    around.scrolls = false;
    const bool inherits = page.address().starts_with("about:") && around.address;
    if (!inherits) around.address = std::make_shared<std::string>(page.address());
    if (!page.elements().empty()) children({part, page}, 0, around, out);
  }

  void children(const Place& at, int index, const Surroundings& around, std::vector<AXNode>& out) {
    for (int child : at.page.at(index).children) visit(at, child, around, out);
  }

  void visit(const Place& at, int index, Surroundings around, std::vector<AXNode>& out) {
    const Document::Element& it = at.page.at(index);
    if (++around.depth > deepest || found_.size() >= mostNodes) {
      tree_.truncated = true;
      return;
    }
    if (it.type == 3) return text(at, index, around, out);
    if (it.type != 1) return children(at, index, around, out);
    if (it.layout >= 0) around = inside(at, index, around);
    // What is not drawn has nothing to show, but an element without a box of its own may hold some that have one.
    if (it.layout < 0 && it.name != "OPTION" && it.children.empty()) return;
    element(at, index, around, out);
  }

  Surroundings inside(const Place& at, int index, Surroundings around) const {
    const Document& page = at.page;
    const Rect box = page.bounds(index);
    const std::string_view overflow = page.style(index, Document::overflow);
    const bool clips = !overflow.empty() && overflow != "visible";
    const bool sees = page.style(index, Document::opacity) != "0";
    // People see what stands in for a field that its page made transparent.
    if (!sees && page.at(index).name != "INPUT") around.hidden = true;
    if (clips && (box.width <= 1 || box.height <= 1)) around.hidden = true;
    if (overflow == "auto" || overflow == "scroll") around.scrolls = true;
    if (page.attribute(index, "disabled") || page.attribute(index, "aria-disabled") == "true") around.disabled = true;
    return around;
  }

  /// Whether a person can see it, now or after scrolling.
  bool shows(const Place& at, int index, const Surroundings& around) const {
    if (at.page.at(index).layout < 0 || around.hidden) return false;
    const std::string_view visibility = at.page.style(index, Document::visibility);
    if (visibility == "hidden" || visibility == "collapse") return false;
    const Rect box = at.page.bounds(index);
    return around.scrolls || (box.x + box.width > 0 && box.y + box.height > 0);
  }

  void text(const Place& at, int index, const Surroundings& around, std::vector<AXNode>& out) {
    if (!shows(at, index, around)) return;
    const Rect box = at.page.bounds(index);
    if (box.width <= 0 || box.height <= 0) return;
    const bool clear = alphaOf(at.page.style(index, Document::color)) == 0;
    const int parent = at.page.at(index).parent;
    const bool painted =
        parent >= 0 && at.page.at(parent).layout >= 0 && at.page.style(parent, Document::backgroundClip) == "text";
    if (clear && !painted) return;
    std::string words = collapsed(at.page.at(index).text);
    if (Base::trimmed(words).empty()) return;
    AXNode node{.role = "AXStaticText", .label = std::move(words)};
    place(node, at, index, around);
    out.push_back(std::move(node));
  }

  void place(AXNode& node, const Place& at, int index, const Surroundings& around) {
    const Rect box = at.page.bounds(index);
    node.frame = Rect{box.x + around.x, box.y + around.y, box.width, box.height};
    const PageNode name{parts_[at.part].session, at.page.at(index).number};
    node.focused = name == focused_;
    note(node, name, around.address);
  }

  void note(AXNode& node, PageNode name, const std::shared_ptr<const std::string>& address) {
    found_.push_back({std::move(name), address, 0});
    node.handle = static_cast<int64_t>(found_.size());
  }

  void element(const Place& at, int index, const Surroundings& around, std::vector<AXNode>& out) {
    const Document& page = at.page;
    const Document::Element& it = page.at(index);
    if (it.name == "IFRAME" || it.name == "FRAME") return frame(at, index, around, out);
    std::string_view role = pageRole(page, index);
    if (!role.empty() && !shows(at, index, around)) role = {};
    if (role.empty()) return plain(at, index, around, out);

    AXNode node{.role = std::string(role)};
    if (isSecret(at, index, role)) node.role = "AXSecureTextField";
    place(node, at, index, around);
    node.label = nameOf(at, index, node.role);
    if (auto id = page.attribute(index, "id"); id && !id->empty()) node.identifier = std::string(*id);
    node.enabled = !around.disabled;
    node.selected = page.attribute(index, "aria-selected") == "true" || page.attribute(index, "aria-current") == "page";
    node.value = valueOf(at, index, node.role);
    const bool holdsText = isTextField(node.role) || it.name == "SELECT" || it.name == "svg";
    if (!holdsText || (node.role == "AXComboBox" && !node.value)) children(at, index, around, node.children);
    if (it.name == "SELECT" && role == "AXList") options(at, index, around, node.children);
    // Its only words are its name.
    const bool isNamed = node.children.size() == 1 && node.children.front().role == "AXStaticText" &&
                         Base::trimmed(node.children.front().label) == node.label;
    if (isNamed) node.children.clear();
    out.push_back(std::move(node));
  }

  /// An element that only holds others: a line of text runs through it, but not through a block.
  void plain(const Place& at, int index, const Surroundings& around, std::vector<AXNode>& out) {
    const Document::Element& it = at.page.at(index);
    const bool drawn = it.layout >= 0;
    const std::string_view display = drawn ? at.page.style(index, Document::display) : "contents";
    if (display == "inline" || display == "contents") {
      const size_t before = out.size();
      children(at, index, around, out);
      if (drawn && out.size() == before) silentButton(at, index, around, out);
      return;
    }
    AXNode node{.role = "AXGroup"};
    children(at, index, around, node.children);
    if (node.children.empty()) return silentButton(at, index, around, out);
    if (node.children.size() == 1 && node.children.front().role != "AXStaticText") {
      out.push_back(std::move(node.children.front()));
      return;
    }
    place(node, at, index, around);
    out.push_back(std::move(node));
  }

  /// A sign that can be clicked, though its page calls it no button.
  void silentButton(const Place& at, int index, const Surroundings& around, std::vector<AXNode>& out) {
    constexpr double largest = 200;  // points
    const Rect box = at.page.bounds(index);
    if (!at.page.at(index).clickable || !shows(at, index, around)) return;
    if (box.width < 4 || box.height < 4 || box.width > largest || box.height > largest) return;
    AXNode node{.role = "AXButton", .label = nameOf(at, index, "AXButton"), .enabled = true};
    const auto id = at.page.attribute(index, "id");
    const auto looks = id ? id : at.page.attribute(index, "class");
    if (looks && !looks->empty()) node.identifier = std::string(*looks);
    place(node, at, index, around);
    out.push_back(std::move(node));
  }

  void frame(const Place& at, int index, Surroundings around, std::vector<AXNode>& out) {
    if (!shows(at, index, around)) return;
    const Rect box = at.page.bounds(index);
    if (box.width <= 1 || box.height <= 1) return;
    around.x += box.x;
    around.y += box.y;
    AXNode node{.role = "AXGroup"};
    if (auto title = at.page.attribute(index, "title")) node.label = collapsed(*title);
    const PageNode owner{parts_[at.part].session, at.page.at(index).number};
    if (const int inner = at.page.at(index).document; inner >= 0) {
      document(at.part, inner, around, node.children);
    } else {
      for (size_t part = 1; part < parts_.size(); part++) {
        if (parts_[part].owner == owner) document(part, 0, around, node.children);
      }
    }
    place(node, at, index, around);
    out.push_back(std::move(node));
  }

  void options(const Place& at, int index, const Surroundings& around, std::vector<AXNode>& out) {
    for (int child : at.page.at(index).children) {
      const Document::Element& it = at.page.at(child);
      if (it.name != "OPTION") {
        options(at, child, around, out);
        continue;
      }
      AXNode node{
          .role = "AXRow", .label = words(at, child, false), .enabled = !around.disabled, .selected = it.chosen};
      note(node, {parts_[at.part].session, it.number}, around.address);
      out.push_back(std::move(node));
    }
  }

  bool isSecret(const Place& at, int index, std::string_view role) {
    if (!isTextField(role)) return false;
    const PageNode name{parts_[at.part].session, at.page.at(index).number};
    const std::string_view veil = at.page.style(index, Document::textSecurity);
    const std::string_view fills = at.page.attribute(index, "autocomplete").value_or("");
    const bool secret = role == "AXSecureTextField" || (!veil.empty() && veil != "none") ||
                        fills.ends_with("current-password") || fills.ends_with("new-password");
    if (secret) secrets_.insert(name);
    return secret || secrets_.contains(name);
  }

  std::optional<std::string> valueOf(const Place& at, int index, std::string_view role) {
    const Document& page = at.page;
    const Document::Element& it = page.at(index);
    const std::string_view field = it.value.value_or("");
    if (role == "AXSecureTextField") return field.empty() ? "" : "•";
    if (role == "AXCheckBox" || role == "AXRadioButton" || role == "AXSwitch") {
      const std::optional<std::string_view> said = page.attribute(index, "aria-checked");
      if (it.name != "INPUT" && said == "mixed") return "2";
      return it.checked || (it.name != "INPUT" && said == "true") ? "1" : "0";
    }
    if (role == "AXButton") {
      if (auto pressed = page.attribute(index, "aria-pressed")) return *pressed == "true" ? "1" : "0";
      if (page.attribute(index, "type") == "file" && !field.empty()) return std::string(field);
      return std::nullopt;
    }
    if (role == "AXHeading") return level(page, index);
    if (it.name == "SELECT" && role != "AXList") return chosen(at, index);
    if (it.name == "INPUT" || it.name == "TEXTAREA") return std::string(field);
    if (isTextField(role)) return words(at, index, false);
    if (auto now = page.attribute(index, "aria-valuetext")) return std::string(*now);
    if (auto now = page.attribute(index, "aria-valuenow")) return std::string(*now);
    if (role == "AXProgressIndicator") {
      if (auto now = page.attribute(index, "value")) return std::string(*now);
    }
    return std::nullopt;
  }

  static std::string level(const Document& page, int index) {
    if (auto said = page.attribute(index, "aria-level")) return std::string(*said);
    const std::string_view name = page.at(index).name;
    return name.size() == 2 && name[0] == 'H' ? std::string(name.substr(1)) : "2";
  }

  std::string chosen(const Place& at, int index) {
    for (int child : at.page.at(index).children) {
      if (at.page.at(child).chosen) return words(at, child, false);
      if (std::string inside = chosen(at, child); !inside.empty()) return inside;
    }
    return {};
  }

  /// The words inside of an element, as far as a name needs them; `seen`: only those that a person can see.
  std::string words(const Place& at, int index, bool seen, int depth = 0) const {
    std::string all;
    if (depth > deepest) return all;
    for (int child : at.page.at(index).children) {
      if (all.size() > longestName) break;
      const Document::Element& it = at.page.at(child);
      std::string more;
      if (it.type == 3) {
        if (!seen || it.layout >= 0) more = collapsed(it.text);
      } else if (it.name == "IMG") {
        more = collapsed(at.page.attribute(child, "alt").value_or(""));
      } else if (it.name != "INPUT" && it.name != "SELECT" && it.name != "TEXTAREA" && it.name != "STYLE" &&
                 it.name != "SCRIPT" && !(seen && isHidden(at, child))) {
        more = words(at, child, seen, depth + 1);
        const bool block = it.layout >= 0 && at.page.style(child, Document::display) != "inline";
        if (block && !all.empty() && all.back() != ' ') all += ' ';
      }
      all += more;
    }
    return std::string(Base::trimmed(all));
  }

  bool isHidden(const Place& at, int index) const {
    return at.page.at(index).layout >= 0 && inside(at, index, {}).hidden;
  }

  std::string nameOf(const Place& at, int index, std::string_view role) const {
    const Document& page = at.page;
    auto said = [&](std::string_view key) { return collapsed(page.attribute(index, key).value_or("")); };
    if (auto ids = page.attribute(index, "aria-labelledby")) {
      std::string all;
      for (std::string_view id : Base::words(*ids)) {
        const int other = page.byID(id);
        if (other >= 0) all += (all.empty() ? "" : " ") + words(at, other, false);
      }
      if (!all.empty()) return all;
    }
    if (std::string label = said("aria-label"); !label.empty()) return label;
    const std::string_view name = page.at(index).name;
    if (name == "INPUT" || name == "TEXTAREA" || name == "SELECT") {
      if (std::string label = labelOf(at, index); !label.empty()) return label;
      const std::string type = Base::lower(page.attribute(index, "type").value_or(""));
      if (type == "image") return said("alt");
      if (type == "file") return "Choose file";
      if (role == "AXButton") return type == "submit" && said("value").empty() ? "Submit" : said("value");
    }
    if (name == "IMG") return said("alt");
    if (isNamedByContents(role)) {
      std::string inside = words(at, index, true);
      // Signs are often named for those who cannot see them alone.
      if (inside.empty()) inside = words(at, index, false);
      if (!inside.empty()) return inside;
    }
    if (std::string title = said("title"); !title.empty()) return title;
    if (std::string placeholder = said("placeholder"); !placeholder.empty()) return placeholder;
    return name == "CANVAS" ? "canvas" : "";
  }

  std::string labelOf(const Place& at, int index) const {
    if (auto id = at.page.attribute(index, "id")) {
      if (const int label = at.page.labelFor(*id); label >= 0) return words(at, label, true);
    }
    for (int up = at.page.at(index).parent, steps = 0; up >= 0 && steps < 8; up = at.page.at(up).parent, steps++) {
      if (at.page.at(up).name == "LABEL") return words(at, up, true);
    }
    return {};
  }

  /// Handles count the lines in reading order, without what was left out on the way.
  void number(AXNode& node) {
    tree_.elements.push_back(std::move(found_[static_cast<size_t>(node.handle - 1)]));
    tree_.elements.back().likeness = std::hash<std::string>()(node.role + "\n" + node.label);
    node.handle = static_cast<int64_t>(tree_.elements.size());
    for (AXNode& child : node.children) number(child);
  }

  const std::vector<PagePart>& parts_;
  const PageNode& focused_;
  std::set<PageNode>& secrets_;
  PageTree& tree_;
  std::vector<std::vector<Document>> documents_;  // of each part
  std::vector<PageElement> found_;
};

}  // namespace

Base::JSON::Array PageTree::styles() {
  return {"visibility", "opacity", "color", "overflow-x", "display", "background-clip", "-webkit-text-security"};
}

PageTree PageTree::read(const std::vector<PagePart>& parts, const PageNode& focused, std::set<PageNode>& secrets) {
  PageTree tree;
  Builder(parts, focused, secrets, tree).build();
  return tree;
}

}  // namespace PlimBrowserEngine
