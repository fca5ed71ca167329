#include "PlimBrowserEngine/Reading/PageTree.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <memory>
#include <unordered_map>

#include "Base/Text/ASCII.h"
#include "Base/Text/Text.h"
#include "PlimBrowserEngine/Reading/Document.h"
#include "PlimBrowserEngine/Reading/PageRoles.h"
#include "PlimBrowserEngine/Reading/TextFlow.h"
#include "PlimCore/Outline/Roles.h"

namespace PlimBrowserEngine {
namespace {

using PlimCore::AXNode;
using Rect = AXNode::Rect;

constexpr int deepest = 400;            // a page can nest without an end
constexpr size_t mostNodes = 200'000;   // of one page
constexpr size_t longestName = 400;     // bytes
constexpr size_t longestSaid = 4'000;   // bytes of a title, or of what a page calls an element
constexpr size_t mostText = 3'000'000;  // bytes of one page
constexpr std::string_view press = "AXPress";

/// The text, or whole words from its beginning: nobody knows half a secret for one.
std::string_view beginning(std::string_view text, size_t most) {
  if (text.size() <= most) return text;
  const size_t end = text.find_last_of(" \t\n", most);
  return text.substr(0, end == text.npos ? 0 : end);
}

bool flowsInLine(std::string_view display) {
  return display == "inline" || display == "contents" || display.starts_with("ruby");
}

/// A box in a line, which may stand close to the words beside it.
bool isBoxInLine(std::string_view display) { return display.starts_with("inline-"); }

/// All that texts say, line by line.
void appendLines(std::string& out, const std::vector<AXNode>& nodes) {
  for (const AXNode& each : nodes) {
    const bool speaks = each.role == "AXStaticText" || (each.role == "AXLink" && each.children.empty());
    if (!speaks) {
      appendLines(out, each.children);
    } else if (!each.label.empty()) {
      out.append(out.empty() ? "" : "\n").append(each.label);
    }
  }
}

bool holdsOnlyText(const std::vector<AXNode>& nodes) {
  return std::ranges::all_of(nodes, [](const AXNode& each) {
    return (each.role == "AXStaticText" || each.role == "AXGroup") && holdsOnlyText(each.children);
  });
}

bool holdsControl(const std::vector<AXNode>& nodes) {
  return std::ranges::any_of(
      nodes, [](const AXNode& each) { return PlimCore::traitsOf(each.role).control || holdsControl(each.children); });
}

double points(std::string_view length) { return std::strtod(std::string(length).c_str(), nullptr); }

/// What elements hand on to those inside of them.
struct Surroundings {
  bool hidden = false;   ///< nothing of it can be seen
  bool clear = false;    ///< nor this, but a field in it can be used
  bool scrolls = false;  ///< what lies beyond an edge can be scrolled into sight
  bool disabled = false;
  bool inert = false;   ///< it takes no input, as what lies behind a dialog
  double x = 0, y = 0;  ///< of the document, on the page
  double scale = 1;     ///< of its points there
  int depth = 0;
  std::shared_ptr<const PageDocument> document = {};
};

double alphaOf(std::string_view color) {
  const size_t comma = color.rfind(',');
  if (!color.starts_with("rgba(") || comma == std::string_view::npos) return 1;
  const std::string number(Base::trimmed(color.substr(comma + 1, color.size() - comma - 2)));
  return std::strtod(number.c_str(), nullptr);
}

class Builder {
 public:
  Builder(const std::vector<PagePart>& parts, const PageDocuments& shown, const PageNode& focused,
          std::set<PageNode>& secrets, const SaidRoles& said, bool wantsDrawn, PageTree& tree)
      : parts_(parts),
        shown_(shown),
        focused_(focused),
        secrets_(secrets),
        said_(said),
        wantsDrawn_(wantsDrawn),
        tree_(tree) {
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
    note(tree_.root, {0, page}, 0, {.document = shownIn(page)});
    tree_.root.children = document(0, 0, {});
    if (!asleep_.empty()) setBack(tree_.root.children);
    number(tree_.root);
    sign();
  }

 private:
  struct Place {
    size_t part;
    const Document& page;
  };

  std::shared_ptr<const PageDocument> shownIn(const Document& page) const {
    const auto found = shown_.find(page.frame());
    return found == shown_.end() ? nullptr : found->second;
  }

  std::vector<AXNode> document(size_t part, int index, Surroundings around) {
    std::vector<Document>& all = documents_[part];
    if (index < 0 || static_cast<size_t>(index) >= all.size() || around.depth > deepest) return {};
    const Document& page = all[static_cast<size_t>(index)];
    around.x -= page.scrollX * around.scale;
    around.y -= page.scrollY * around.scale;
    around.scrolls = false;
    around.document = shownIn(page);
    if (page.elements().empty()) return {};
    if (wantsDrawn_) addDrawn(page, around);
    const Place at{part, page};
    for (size_t i = 0; i < page.elements().size() && !around.inert; i++)
      around.inert = isModal(at, static_cast<int>(i));
    TextFlow out(found_);
    children(at, 0, around, out);
    return out.take();
  }

  void addDrawn(const Document& page, const Surroundings& around) {
    for (DrawnText& each : DrawnText::in(page)) {
      for (DrawnText::Piece& piece : each.pieces) piece.box = onPage(piece.box, around);
      tree_.drawn.push_back(std::move(each));
    }
  }

  static Rect onPage(const Rect& box, const Surroundings& around) {
    return {box.x * around.scale + around.x, box.y * around.scale + around.y, box.width * around.scale,
            box.height * around.scale};
  }

  /// Makes one region of what takes no input beside an open dialog.
  void setBack(std::vector<AXNode>& nodes) {
    if (std::ranges::none_of(nodes, [&](const AXNode& it) { return leadsToDialog(it); })) return;
    const auto isBack = [&](const AXNode& it) { return isAsleep(it) && !leadsToDialog(it); };
    const auto front = std::ranges::stable_partition(nodes, isBack).begin();
    std::for_each(front, nodes.end(), [&](AXNode& it) { setBack(it.children); });
    if (front == nodes.begin()) return;
    const Document& page = documents_.front().front();
    AXNode back{.role = "AXBackground"};
    note(back, {0, page}, 0, {.document = shownIn(page)});
    back.children.assign(std::make_move_iterator(nodes.begin()), std::make_move_iterator(front));
    nodes.erase(nodes.begin() + 1, front);
    nodes.front() = std::move(back);
  }

  /// Whether it takes no input now, nor anything in it.
  bool isAsleep(const AXNode& node) const {
    return asleep_.contains(node.handle) ||
           (!node.children.empty() &&
            std::ranges::all_of(node.children, [&](const AXNode& it) { return isAsleep(it); }));
  }

  bool leadsToDialog(const AXNode& node) const {
    if (node.role == "AXWindow" && !asleep_.contains(node.handle)) return true;
    return std::ranges::any_of(node.children, [&](const AXNode& it) { return leadsToDialog(it); });
  }

  /// A dialog that lets nobody reach what lies around it.
  static bool isModal(const Place& at, int index) {
    const Document::Element& it = at.page.at(index);
    return it.name == "DIALOG" && it.layout >= 0 && at.page.style(index, Document::overlay) == "auto" &&
           !at.page.attribute(index, "popover");
  }

  void children(const Place& at, int index, const Surroundings& around, TextFlow& out) {
    int before = -1;
    for (int child : at.page.at(index).children) {
      if (standsApart(at.page, before, child)) out.blank();
      visit(at, child, around, out);
      if (at.page.at(child).layout >= 0) before = child;
    }
  }

  /// Whether there is room between two neighbours of which one is a box in the line: it reads like a blank.
  static bool standsApart(const Document& page, int before, int after) {
    constexpr double room = 3;  // points
    if (before < 0 || page.at(after).layout < 0) return false;
    const bool isBox =
        isBoxInLine(page.style(before, Document::display)) || isBoxInLine(page.style(after, Document::display));
    if (!isBox) return false;
    const Rect a = page.bounds(before), b = page.bounds(after);
    return b.x - (a.x + a.width) > room || b.y >= a.y + a.height;
  }

  void visit(const Place& at, int index, Surroundings around, TextFlow& out) {
    const Document::Element& it = at.page.at(index);
    if (isFolded(at.page, index)) return;
    if (++around.depth > deepest || found_.size() >= mostNodes) {
      tree_.truncated = true;
      return;
    }
    if (it.type == 3) return text(at, index, around, out);
    if (it.type != 1) return children(at, index, around, out);
    if (it.name == "BR") return out.lineBreak();
    if (it.layout >= 0) around = inside(at, index, around);
    // What is not drawn has nothing to show, but an element without a box of its own may hold some that have one.
    if (it.layout < 0 && it.name != "OPTION" && it.children.empty()) return;
    element(at, index, around, out);
  }

  /// What a closed `<details>` holds is laid out, and nobody sees or reaches it.
  static bool isFolded(const Document& page, int index) {
    const int around = page.at(index).parent;
    return around >= 0 && page.at(around).name == "DETAILS" && !page.attribute(around, "open") &&
           page.at(index).name != "SUMMARY";
  }

  Surroundings inside(const Place& at, int index, Surroundings around) const {
    const Document& page = at.page;
    const Rect box = page.bounds(index);
    const std::string_view overflow = page.style(index, Document::overflow);
    // The window takes what the body says of it.
    const std::string_view name = page.at(index).name;
    const bool isPage = name == "BODY" || name == "HTML";
    const bool clips = !isPage && !overflow.empty() && overflow != "visible";
    const bool sees = page.style(index, Document::opacity) != "0";
    // People see what stands in for a field that its page made transparent.
    if (!sees && !hasStandIn(page, index)) around.clear = true;
    // Editors that draw their text themselves keep what has the keyboard very small.
    const bool isSmall = box.width <= 1 || box.height <= 1, isActive = nameAt(at, index) == focused_;
    if (clips && isSmall && !isActive && !hasStandIn(page, index) && !wrapsStandIn(page, index)) around.hidden = true;
    // Nothing scrolls what lies before the beginning of a page into sight.
    if (!isPage && (overflow == "auto" || overflow == "scroll")) around.scrolls = true;
    if (page.attribute(index, "disabled") || page.attribute(index, "aria-disabled") == "true") around.disabled = true;
    if (page.attribute(index, "inert")) around.inert = true;
    if (isModal(at, index)) around.inert = false;
    return around;
  }

  /// A box to tick or a slider that its page made too small to see: people press what is drawn in its place.
  static bool hasStandIn(const Document& page, int index) {
    const std::string type = Base::lower(page.attribute(index, "type").value_or(""));
    return page.at(index).name == "INPUT" &&
           (type == "checkbox" || type == "radio" || type == "file" || type == "range");
  }

  /// Some pages hide the box around it in its place.
  static bool wrapsStandIn(const Document& page, int index) {
    const std::vector<int>& inside = page.at(index).children;
    return inside.size() == 1 && hasStandIn(page, inside.front());
  }

  /// A field that takes the pointer, though it or the box around it shows nothing until there is something in it.
  static bool isOpenField(const Document& page, int index) {
    const std::string_view name = page.at(index).name;
    return (name == "INPUT" || name == "TEXTAREA" || name == "SELECT") &&
           page.style(index, Document::pointer) != "none";
  }

  /// Whether a person can see it, now or after scrolling.
  bool shows(const Place& at, int index, const Surroundings& around) const {
    if (at.page.at(index).layout < 0 || around.hidden || (around.clear && !isOpenField(at.page, index))) return false;
    const std::string_view visibility = at.page.style(index, Document::visibility);
    if (visibility == "hidden" || visibility == "collapse") return false;
    const Rect box = at.page.bounds(index);
    const double edge = hasStandIn(at.page, index) ? -2 : 0;  // the usual way to hide such a box moves it by a point
    return around.scrolls || (box.x + box.width > edge && box.y + box.height > edge);
  }

  void text(const Place& at, int index, const Surroundings& around, TextFlow& out) {
    const Document::Element& it = at.page.at(index);
    const std::string_view space = it.layout < 0 ? "" : at.page.style(index, Document::whiteSpace);
    const bool asWritten = space == "preserve" || space == "break-spaces" || space == "preserve-breaks";
    if (!asWritten && Base::trimmed(it.text).empty()) return out.blank();
    if (!shows(at, index, around)) return;
    const Rect box = at.page.bounds(index);
    if (!asWritten && (box.width <= 0 || box.height <= 0)) return;
    const bool clear = alphaOf(at.page.style(index, Document::color)) == 0;
    const int parent = it.parent;
    const bool painted =
        parent >= 0 && at.page.at(parent).layout >= 0 && at.page.style(parent, Document::backgroundClip) == "text";
    if (clear && !painted && !liesOverCanvas(at, index)) return;
    const std::string_view words = beginning(it.text, mostText - text_);
    text_ += words.size();
    if (words.size() < it.text.size()) tree_.truncated = true;
    AXNode node{.role = "AXStaticText", .label = std::string(words)};
    place(node, at, index, around);
    out.text(std::move(node), asWritten);
  }

  /// Viewers of documents paint a page, and lay its words over it unseen.
  bool liesOverCanvas(const Place& at, int index) {
    const auto [found, isNew] = canvases_.try_emplace(&at.page);
    if (isNew) {
      for (size_t i = 0; i < at.page.elements().size(); i++) {
        const Document::Element& it = at.page.elements()[i];
        if (it.name == "CANVAS" && it.layout >= 0) found->second.push_back(at.page.bounds(static_cast<int>(i)));
      }
    }
    const Rect box = at.page.bounds(index);
    const double x = box.x + box.width / 2, y = box.y + box.height / 2;
    return std::ranges::any_of(found->second, [&](const Rect& its) {
      return x >= its.x && x <= its.x + its.width && y >= its.y && y <= its.y + its.height;
    });
  }

  void place(AXNode& node, const Place& at, int index, const Surroundings& around) {
    node.frame = onPage(at.page.bounds(index), around);
    node.focused = nameAt(at, index) == focused_;
    note(node, at, index, around);
  }

  PageNode nameAt(const Place& at, int index) const { return {parts_[at.part].session, at.page.at(index).number}; }

  void note(AXNode& node, const Place& at, int index, const Surroundings& around) {
    const auto document = static_cast<int>(&at.page - documents_[at.part].data());
    found_.push_back({.node = nameAt(at, index),
                      .document = around.document,
                      .place = {static_cast<int>(at.part), document, index}});
    node.handle = static_cast<int64_t>(found_.size());
    if (around.inert) asleep_.insert(node.handle);
  }

  void element(const Place& at, int index, const Surroundings& around, TextFlow& out) {
    const Document& page = at.page;
    const Document::Element& it = page.at(index);
    if (it.name == "IFRAME" || it.name == "FRAME" || holdsPage(at, index)) return frame(at, index, around, out);
    std::string_view role = pageRole(page, index);
    if (!role.empty() && !shows(at, index, around)) role = {};
    if (role.empty())
      return said_.contains(nameAt(at, index)) ? said(at, index, around, out) : plain(at, index, around, out);

    AXNode node{.role = std::string(role)};
    if (isSecret(at, index, role)) node.role = "AXSecureTextField";
    place(node, at, index, around);
    node.label = nameOf(at, index, node.role);
    if (auto id = page.attribute(index, "id"); id && !id->empty()) node.identifier = std::string(*id);
    node.enabled = isEnabled(node.role, around);
    node.selected = page.attribute(index, "aria-selected") == "true" || page.attribute(index, "aria-current") == "page";
    node.state = stateOf(page, index, node.role);
    if (node.role == "AXSecureTextField" && !isPassword(at, index, role)) {
      node.state.append(node.state.empty() ? "" : " ").append(AXNode::hiddenState);
    }
    node.value = valueOf(at, index, node.role);
    if (it.name == "CANVAS") node.actions = {std::string(press)};
    TextFlow inside(found_);
    const bool isField = it.name == "INPUT" || it.name == "TEXTAREA" || node.role == "AXSecureTextField";
    if (it.name == "SVG")
      wordsOfDrawing(at, index, around, inside);
    else if (!isField && it.name != "SELECT")
      children(at, index, around, inside);
    if (it.name == "SELECT" && role == "AXList") options(at, index, around, inside);
    node.children = inside.take();
    if (!isField && isTextField(node.role) && it.name != "SELECT") {
      // An editor shows what it holds when that is more than text.
      std::string lines;
      appendLines(lines, node.children);
      node.value = std::move(lines);
      if (holdsOnlyText(node.children)) node.children.clear();
    }
    // Its only words are its name.
    const bool isNamed = node.children.size() == 1 && node.children.front().role == "AXStaticText" &&
                         node.children.front().children.empty() && node.children.front().label == node.label;
    const bool isSign = isNamedByContents(node.role) && !node.label.empty() && holdsOnlyText(node.children) &&
                        std::ranges::none_of(node.children, [](const AXNode& it) { return saysSomething(it.label); });
    if (isNamed || isSign) node.children.clear();
    if (isSignCell(page, index, node)) {
      node.role = page.attribute(index, "aria-checked") ? "AXCheckBox" : "AXButton";
      node.value = valueOf(at, index, node.role);
    }
    const bool isNothing = node.label.empty() && !node.value && node.children.empty() && !node.focused &&
                           (node.frame->width <= 0 || node.frame->height <= 0);
    if (isNothing) return;
    if (isNamed && node.role == "AXLink" && flowsInLine(page.style(index, Document::display))) {
      return out.link(std::move(node), inside);
    }
    out.push(std::move(node));
  }

  /// Its lines and shapes say nothing.
  void wordsOfDrawing(const Place& at, int index, const Surroundings& around, TextFlow& out) {
    for (int child : at.page.at(index).children) {
      const Document::Element& it = at.page.at(child);
      if (it.type != 1 || it.layout < 0 || around.depth > deepest) continue;
      if (it.name == "TEXT" || it.name == "FOREIGNOBJECT") {
        visit(at, child, around, out);
        continue;
      }
      Surroundings within = inside(at, child, around);
      within.depth++;
      wordsOfDrawing(at, child, within, out);
    }
  }

  /// A cell with a sign alone that can be clicked, as a tick or the cross that deletes its row.
  static bool isSignCell(const Document& page, int index, const AXNode& node) {
    return node.role == "AXCell" && node.label.empty() && page.at(index).clickable && !node.children.empty() &&
           std::ranges::all_of(node.children, [](const AXNode& it) {
             return it.role == "AXImage" && it.label.empty() && it.children.empty();
           });
  }

  /// An object that shows a page, as a frame does.
  bool holdsPage(const Place& at, int index) const {
    const Document::Element& it = at.page.at(index);
    if (it.name != "OBJECT" && it.name != "EMBED") return false;
    return it.document >= 0 || std::ranges::find(parts_, nameAt(at, index), &PagePart::owner) != parts_.end();
  }

  static bool isEnabled(std::string_view role, const Surroundings& around) {
    return !around.disabled && !(around.inert && PlimCore::traitsOf(role).control);
  }

  /// A control that names itself to the browser alone.
  void said(const Place& at, int index, const Surroundings& around, TextFlow& out) {
    const SaidRole& its = said_.at(nameAt(at, index));
    AXNode node{.role = std::string(roleOf(its.role)), .label = its.name};
    place(node, at, index, around);
    node.enabled = !its.disabled && isEnabled(node.role, around);
    node.selected = its.selected;
    node.state = its.state;
    node.value = its.value;
    TextFlow inside(found_);
    children(at, index, around, inside);
    node.children = inside.take();
    if (holdsOnlyText(node.children)) node.children.clear();
    out.push(std::move(node));
  }

  /// An element that only holds others: a line of text runs through it, but not through a block.
  void plain(const Place& at, int index, const Surroundings& around, TextFlow& out) {
    const Document::Element& it = at.page.at(index);
    const bool drawn = it.layout >= 0;
    const std::string_view display = drawn ? at.page.style(index, Document::display) : "contents";
    const std::string group = drawn ? groupName(at, index) : std::string();
    if (group.empty() && flowsInLine(display) && !mayName(at.page, index)) {
      const size_t before = out.count();
      const bool isApart = speaksForItself(at.page, index);
      if (isApart) out.end();
      children(at, index, around, out);
      if (isApart) out.end();
      if (drawn && out.count() == before) silent(at, index, around, out);
      return;
    }
    TextFlow inside(found_);
    children(at, index, around, inside);
    std::vector<AXNode> nodes = inside.take();
    if (mayName(at.page, index) && !holdsControl(nodes)) tree_.silent.push_back(nameAt(at, index));
    if (nodes.empty()) return silent(at, index, around, out);
    if (isSurface(at.page, index, nodes)) return silent(at, index, around, out, std::move(nodes.front().children));
    if (group.empty() && nodes.size() == 1) {
      AXNode& only = nodes.front();
      only.focused |= nameAt(at, index) == focused_;
      const bool isWords = only.role == "AXStaticText" && only.children.empty() && !only.asWritten;
      if (!isWords || !(isBoxInLine(display) || flowsInLine(display))) return out.push(std::move(only));
      return out.text(std::move(only), false);
    }
    AXNode node{.role = "AXGroup", .label = group};
    place(node, at, index, around);
    node.children = std::move(nodes);
    out.push(std::move(node));
  }

  /// A large drawing that takes the keyboard, as one on which a page has its parts put.
  static bool isSurface(const Document& page, int index, const std::vector<AXNode>& nodes) {
    constexpr double smallest = 200;  // points
    const AXNode& only = nodes.front();
    if (nodes.size() > 1 || only.role != "AXImage" || !only.label.empty()) return false;
    const Rect box = page.at(index).layout < 0 ? Rect{} : page.bounds(index);
    return box.width > smallest && box.height > smallest && takesFocus(page, index);
  }

  static bool takesFocus(const Document& page, int index) {
    return !page.attribute(index, "tabindex").value_or("-1").starts_with('-');
  }

  /// A caption, a message or a word to press is no part of the words beside it, however close they stand.
  static bool speaksForItself(const Document& page, int index) {
    const std::string_view role = page.attribute(index, "role").value_or("");
    return page.at(index).name == "LABEL" || role == "alert" || role == "status" || takesPress(page, index);
  }

  /// An element of the page's own making, which may have told the browser alone what it is.
  static bool mayName(const Document& page, int index) {
    const Document::Element& it = page.at(index);
    return it.name.find('-') != std::string_view::npos && it.layout >= 0 &&
           (it.clickable || page.attribute(index, "tabindex"));
  }

  /// What a page calls a part of itself, such as the fields of an address; empty for others.
  std::string groupName(const Place& at, int index) const {
    const Document& page = at.page;
    const std::string_view name = page.at(index).name, role = page.attribute(index, "role").value_or("");
    constexpr std::string_view names[] = {"FIELDSET", "FORM", "SECTION", "ARTICLE", "FIGURE", "SEARCH"};
    constexpr std::string_view roles[] = {"group",  "region",      "radiogroup", "form",
                                          "search", "application", "figure",     "tabpanel"};
    if (std::ranges::find(names, name) == std::end(names) && std::ranges::find(roles, role) == std::end(roles))
      return {};
    if (std::string said = saidName(at, index); !said.empty()) return said;
    for (int child : page.at(index).children) {
      if (name == "FIELDSET" && page.at(child).name == "LEGEND") return words(at, child, true);
    }
    return {};
  }

  /// Something without words: a sign that can be clicked, though its page calls it no button, or a part of the page
  /// that has a name or takes the keyboard, as a map. `words` stand in its drawing.
  void silent(const Place& at, int index, const Surroundings& around, TextFlow& out, std::vector<AXNode> words = {}) {
    constexpr double largest = 200;  // points
    const Document& page = at.page;
    if (page.at(index).layout < 0 || !shows(at, index, around)) return;
    const Rect box = page.bounds(index);
    if (box.width < 4 || box.height < 4) return;
    const bool isButton = page.at(index).clickable && box.width <= largest && box.height <= largest;
    const std::string name = saidName(at, index);
    if (!isButton && name.empty() && !takesFocus(page, index)) return;
    AXNode node{.role = isButton ? "AXButton" : "AXGroup", .label = isButton ? nameOf(at, index, "AXButton") : name};
    node.enabled = isEnabled("AXButton", around);
    if (!isButton) node.actions = {std::string(press)};
    const auto id = page.attribute(index, "id");
    const auto looks = id ? id : page.attribute(index, "class");
    if (looks && !looks->empty()) node.identifier = std::string(*looks);
    place(node, at, index, around);
    node.children = std::move(words);
    out.push(std::move(node));
  }

  void frame(const Place& at, int index, Surroundings around, TextFlow& out) {
    if (!shows(at, index, around)) return;
    const Rect box = at.page.bounds(index);
    if (box.width <= 1 || box.height <= 1) return;
    AXNode node{.role = "AXGroup"};
    if (auto title = at.page.attribute(index, "title")) node.label = collapsed(*title);
    place(node, at, index, around);
    size_t part = at.part;
    int inner = at.page.at(index).document;
    if (inner < 0) {
      const PageNode owner = nameAt(at, index);
      for (part = 1; part < parts_.size() && parts_[part].owner != owner;) part++;
      if (part < parts_.size()) inner = 0;
    }
    const bool isThere = inner >= 0 && static_cast<size_t>(inner) < documents_[part].size();
    if (!isThere || documents_[part][static_cast<size_t>(inner)].address().starts_with("chrome-error:")) {
      node.label += node.label.empty() ? "a frame that did not load" : " (did not load)";
    } else {
      const Document& page = documents_[part][static_cast<size_t>(inner)];
      const double left = points(at.page.style(index, Document::borderLeft)),
                   top = points(at.page.style(index, Document::borderTop));
      // The frame may be scaled: its page counts points of its own.
      const double width = page.elements().empty() || page.at(0).layout < 0 ? 0 : page.bounds(0).width;
      const double by = width > 0 ? box.width / (width + 2 * left) : 1;
      around.x += (box.x + left * by) * around.scale;
      around.y += (box.y + top * by) * around.scale;
      around.scale *= by;
      node.children = document(part, inner, around);
    }
    out.push(std::move(node));
  }

  void options(const Place& at, int index, const Surroundings& around, TextFlow& out) {
    for (int child : at.page.at(index).children) {
      const Document::Element& it = at.page.at(child);
      if (it.name != "OPTION") {
        options(at, child, around, out);
        continue;
      }
      AXNode node{.role = "AXRow",
                  .label = words(at, child, false),
                  .enabled = isEnabled("AXRow", around),
                  .selected = it.chosen};
      note(node, at, child, around);
      out.push(std::move(node));
    }
  }

  static bool isPassword(const Place& at, int index, std::string_view role) {
    const std::string_view veil = at.page.style(index, Document::textSecurity);
    // Many pages keep the browser's own lists away from their combo boxes with "new-password".
    const std::string_view fills = role == "AXComboBox" ? "" : at.page.attribute(index, "autocomplete").value_or("");
    return role == "AXSecureTextField" || (!veil.empty() && veil != "none") || fills.ends_with("current-password") ||
           fills.ends_with("new-password");
  }

  bool isSecret(const Place& at, int index, std::string_view role) {
    if (!isTextField(role)) return false;
    const PageNode name{parts_[at.part].session, at.page.at(index).number};
    const bool secret = isPassword(at, index, role);
    if (secret) secrets_.insert(name);
    return secret || secrets_.contains(name);
  }

  std::optional<std::string> valueOf(const Place& at, int index, std::string_view role) {
    const Document& page = at.page;
    const Document::Element& it = page.at(index);
    const std::string_view field = beginning(it.value.value_or(""), mostText);
    if (role == "AXSecureTextField") return field.empty() && (it.value || words(at, index, false).empty()) ? "" : "•";
    if (role == "AXCheckBox" || role == "AXRadioButton" || role == "AXSwitch") {
      std::optional<std::string_view> said = page.attribute(index, "aria-checked");
      if (!said) said = page.attribute(index, "aria-pressed");
      if (!said && it.name != "INPUT") return std::nullopt;
      // Where a page draws the control itself, the box that it keeps out of sight need not know.
      const Rect box = page.bounds(index);
      const bool isDrawn = it.name != "INPUT" || (said && box.width <= 0 && box.height <= 0);
      if (isDrawn && said == "mixed") return "2";
      return (isDrawn && said ? *said == "true" : it.checked) ? "1" : "0";
    }
    if (role == "AXButton") {
      if (auto pressed = page.attribute(index, "aria-pressed")) return *pressed == "true" ? "1" : "0";
      if (page.attribute(index, "type") == "file" && !field.empty()) {
        return std::string(field.substr(field.rfind('\\') + 1));  // pages get it with a folder that there is not
      }
      return std::nullopt;
    }
    if (role == "AXHeading") return level(page, index);
    if (it.name == "SELECT" && role != "AXList") return chosen(at, index);
    if (it.name == "INPUT" || it.name == "TEXTAREA") return std::string(field);
    if (auto now = page.attribute(index, "aria-valuetext")) return std::string(*now);
    if (auto now = page.attribute(index, "aria-valuenow")) return std::string(*now);
    if (role == "AXProgressIndicator") {
      if (auto now = page.attribute(index, "value")) return std::string(*now);
    }
    return std::nullopt;
  }

  /// What else a page says of a control.
  static std::string stateOf(const Document& page, int index, std::string_view role) {
    std::vector<std::string> all;
    auto said = [&](std::string_view key) { return page.attribute(index, key).value_or(""); };
    const int parent = page.at(index).parent;
    const bool folds = page.at(index).name == "SUMMARY" && parent >= 0 && page.at(parent).name == "DETAILS";
    const bool isOpen = folds ? page.attribute(parent, "open").has_value() : said("aria-expanded") == "true";
    if (folds || isOpen || said("aria-expanded") == "false") all.push_back(isOpen ? "expanded" : "collapsed");
    if (said("aria-sort") == "ascending" || said("aria-sort") == "descending") {
      all.push_back("sorted " + std::string(said("aria-sort")));
    }
    const bool isField =
        isTextField(role) || role == "AXPopUpButton" || role == "AXCheckBox" || role == "AXRadioButton";
    if (isField && (page.attribute(index, "required") || said("aria-required") == "true")) all.push_back("required");
    if (isField && said("aria-invalid") == "true") all.push_back("invalid");
    if (isField && (page.attribute(index, "readonly") || said("aria-readonly") == "true")) all.push_back("read-only");
    return Base::joined(all, " ");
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
  std::string words(const Place& at, int index, bool seen) const {
    std::string all;
    gather(at, index, seen, all, 0);
    return std::string(Base::trimmed(all));
  }

  void gather(const Place& at, int index, bool seen, std::string& all, int depth) const {
    int before = -1;
    for (int child : at.page.at(index).children) {
      if (all.size() > longestName || depth > deepest) return;
      const Document::Element& it = at.page.at(child);
      if (standsApart(at.page, before, child)) appendFlowing(all, " ");
      if (it.layout >= 0) before = child;
      if (it.type == 3) {
        if (!seen || it.layout >= 0 || Base::trimmed(it.text).empty()) appendFlowing(all, it.text);
      } else if (it.name == "IMG") {
        appendFlowing(all, at.page.attribute(child, "alt").value_or(""));
      } else if (it.name == "BR") {
        appendFlowing(all, " ");
      } else if (it.name != "INPUT" && it.name != "SELECT" && it.name != "TEXTAREA" && it.name != "STYLE" &&
                 it.name != "SCRIPT" && !(seen && isHidden(at, child))) {
        const std::string_view display = it.layout >= 0 ? at.page.style(child, Document::display) : "inline";
        const bool isBlock = !flowsInLine(display) && !isBoxInLine(display);
        if (isBlock) appendFlowing(all, " ");
        gather(at, child, seen, all, depth + 1);
        if (isBlock) appendFlowing(all, " ");
      }
    }
  }

  bool isHidden(const Place& at, int index) const {
    if (at.page.at(index).layout < 0) return false;
    const Surroundings its = inside(at, index, {});
    return its.hidden || its.clear;
  }

  /// The name that a page gives to an element outright.
  std::string saidName(const Place& at, int index) const {
    if (auto ids = at.page.attribute(index, "aria-labelledby")) {
      std::string all;
      for (std::string_view id : Base::words(*ids)) {
        const int other = at.page.byID(id, index);
        if (other >= 0) all += (all.empty() ? "" : " ") + words(at, other, false);
      }
      if (!all.empty()) return all;
    }
    return collapsed(at.page.attribute(index, "aria-label").value_or(""));
  }

  std::string nameOf(const Place& at, int index, std::string_view role) const {
    const Document& page = at.page;
    auto said = [&](std::string_view key) { return collapsed(page.attribute(index, key).value_or("")); };
    if (std::string label = saidName(at, index); !label.empty()) return label;
    const std::string_view name = page.at(index).name;
    if (name == "INPUT" || name == "TEXTAREA" || name == "SELECT") {
      if (std::string label = labelOf(at, index); !label.empty()) return label;
      const std::string type = Base::lower(page.attribute(index, "type").value_or(""));
      if (type == "image") return said("alt");
      if (type == "file") return "Choose file";
      if (role == "AXButton") return type == "submit" && said("value").empty() ? "Submit" : said("value");
    }
    if (name == "IMG") return said("alt");
    if (name == "SVG") {
      for (int child : page.at(index).children) {
        const Document::Element& title = page.at(child);
        if (title.name == "TITLE" && !title.children.empty()) return collapsed(page.at(title.children.front()).text);
      }
    }
    if (isNamedByContents(role)) {
      if (std::string inside = wordsOrSigns(at, index); !inside.empty()) return inside;
    }
    if (std::string title = said("title"); !title.empty()) return title;
    if (std::string placeholder = said("placeholder"); !placeholder.empty()) return placeholder;
    return name == "CANVAS" || name == "AUDIO" || name == "VIDEO" ? Base::lower(name) : "";
  }

  /// Signs are often named for those alone who cannot see them.
  std::string wordsOrSigns(const Place& at, int index) const {
    std::string seen = words(at, index, true);
    if (saysSomething(seen)) return seen;
    std::string all = words(at, index, false);
    return saysSomething(all) || seen.empty() ? all : seen;
  }

  std::string labelOf(const Place& at, int index) const {
    const int label = at.page.labelOf(index);
    return label < 0 ? std::string() : wordsOrSigns(at, label);
  }

  /// Handles count the lines in reading order, without what was left out on the way.
  void number(AXNode& node) {
    tree_.elements.push_back(std::move(found_[static_cast<size_t>(node.handle - 1)]));
    PageElement& it = tree_.elements.back();
    const bool showsChoice = PageSigns::showsChoice(pageOf(it), it.place.element);
    const std::string name = node.role + "\n" + (showsChoice ? "" : node.label);
    it.likeness = std::hash<std::string>()(name);
    it.sign.by = node.role == "AXStaticText"    ? PageSign::By::text
                 : isNamedByContents(node.role) ? PageSign::By::contents
                                                : PageSign::By::label;
    calls_.push_back({std::hash<std::string>()(withoutNumbers(name)), PlimCore::traitsOf(node.role).control});
    node.handle = static_cast<int64_t>(tree_.elements.size());
    for (AXNode& child : node.children) number(child);
  }

  const Document& pageOf(const PageElement& element) const {
    return documents_[static_cast<size_t>(element.place.part)][static_cast<size_t>(element.place.document)];
  }

  static std::string withoutNumbers(std::string_view label) {
    std::string words;
    for (std::string_view each : Base::words(label)) {
      if (std::ranges::none_of(each, Base::isDigit)) words.append(each).append(" ");
    }
    return words;
  }

  /// Takes the signs by which the elements are found again. What a name counts is no part of it, unless only that tells
  /// it from another.
  void sign() {
    std::vector<PageElement>& elements = tree_.elements;
    std::unordered_map<size_t, std::set<size_t>> names;  // with numbers, by those without
    for (size_t i = 0; i < elements.size(); i++) names[calls_[i].words].insert(elements[i].likeness);
    std::map<std::pair<int, int>, PageSigns> signs;
    std::map<std::pair<std::pair<int, int>, size_t>, std::vector<PageSigns::Place>> likes;
    for (size_t i = 0; i < elements.size(); i++) {
      PageElement& it = elements[i];
      it.sign.counts = names[calls_[i].words].size() > 1;
      if (!it.sign.counts) it.likeness = calls_[i].words;
      const std::pair document{it.place.part, it.place.document};
      const PageSigns& its = signs.try_emplace(document, pageOf(it)).first->second;
      it.sign.name = its.name(it.place.element, it.sign.by, it.sign.counts);
      likes[{document, it.likeness}].push_back({it.place.element, &it.sign, calls_[i].isControl});
    }
    for (const auto& [its, places] : likes) signs.at(its.first).findRows(places);
  }

  struct Call {
    size_t words;  ///< the same for elements of one role and of names that differ in numbers alone
    bool isControl;
  };

  const std::vector<PagePart>& parts_;
  const PageDocuments& shown_;
  const PageNode& focused_;
  std::set<PageNode>& secrets_;
  const SaidRoles& said_;
  const bool wantsDrawn_;
  PageTree& tree_;
  std::vector<std::vector<Document>> documents_;           // of each part
  std::map<const Document*, std::vector<Rect>> canvases_;  // of those that were asked for
  std::vector<PageElement> found_;
  std::set<int64_t> asleep_;  // those that take no input now
  size_t text_ = 0;           // bytes of it so far
  std::vector<Call> calls_;   // how the tree's elements are called
};

}  // namespace

std::string collapsed(std::string_view text) {
  std::string out;
  appendFlowing(out, beginning(text, longestSaid));
  if (out.ends_with(' ')) out.pop_back();
  return out;
}

Base::JSON::Array PageTree::styles() {
  return {"visibility",
          "opacity",
          "color",
          "overflow-x",
          "display",
          "background-clip",
          "-webkit-text-security",
          "white-space-collapse",
          "overlay",
          "border-left-width",
          "border-top-width",
          "pointer-events"};
}

PageTree PageTree::read(const std::vector<PagePart>& parts, const PageDocuments& documents, const PageNode& focused,
                        std::set<PageNode>& secrets, const SaidRoles& said, bool wantsDrawn) {
  PageTree tree;
  Builder(parts, documents, focused, secrets, said, wantsDrawn, tree).build();
  return tree;
}

}  // namespace PlimBrowserEngine
