#include "PlimCore/Outline/RowLine.h"

#include <algorithm>
#include <array>
#include <vector>

#include "Base/Text/Text.h"
#include "PlimCore/Outline/Roles.h"

namespace PlimCore {
namespace {

constexpr std::string_view focus = " focused";
constexpr std::string_view colon = ": ";  ///< behind the role of a line that several made

/// A line in its parts: role, name, and what it says behind that.
struct Piece {
  std::string_view role, name, rest;
  bool isJoined = false;  ///< a text with its links, which is written as it stands

  explicit Piece(std::string_view line) : role(line.substr(0, line.find(' '))), rest(line.substr(role.size())) {
    if (role.ends_with(':')) {
      role.remove_suffix(1);
      name = std::exchange(rest, {}).substr(1);
      isJoined = true;
    }
    if (!rest.starts_with(" \"")) return;
    const size_t value = rest.find("\" = \""), end = value == rest.npos ? rest.rfind('"') : value;
    name = rest.substr(2, end - 2);
    rest = rest.substr(end + 1);
  }

  bool isControl() const { return traitsOf(role).control && role != "AXCell"; }
  /// Only its name is worth telling.
  bool isPlain() const {
    if (name.empty()) return false;
    return isControl() ? role == "AXLink" || role == "AXButton" : role != "AXHeading" && rest.empty();
  }
  /// A cell around several things.
  bool isNothing() const { return role == "AXCell" && name.empty() && rest.empty(); }
};

std::vector<Piece> piecesOf(std::span<const AXRow> lines) {
  std::vector<Piece> pieces;
  for (const AXRow& each : lines) pieces.emplace_back(each.text);
  return pieces;
}

/// Where the words stand for themselves in a text, from there on.
size_t placeOf(std::string_view words, std::string_view text, size_t from = 0) {
  const auto isInWord = [&](size_t at) { return at < text.size() && Base::isAlphanumeric(text[at]); };
  size_t at = text.find(words, from);
  while (at != text.npos && ((at > 0 && isInWord(at - 1)) || isInWord(at + words.size())))
    at = text.find(words, at + 1);
  return at;
}

/// A line that grows by the pieces of others, as agents read it and as it is compared.
struct Joined {
  std::string text, whole;

  void add(std::string_view both) {
    text += both;
    whole += both;
  }
  void add(const AXRow& line, const AXNode& node, const Piece& its, std::string_view name) {
    const bool isPressed = its.isControl() || !node.actions.empty();
    if (!its.isJoined && (isPressed || !its.isPlain()))
      text.append("e").append(std::to_string(line.handle)).append(" ");
    const auto write = [&](std::string& out, std::string_view name) {
      if (!its.isPlain()) out.append(its.role).append(name.empty() ? "" : " ");
      const bool isQuoted = !name.empty() && (isPressed || !its.isPlain());
      out.append(isQuoted ? "\"" : "").append(name).append(isQuoted ? "\"" : "").append(its.rest);
    };
    write(text, name);
    write(whole, Piece(line.compared()).name);
    if (whole.ends_with(focus)) whole.resize(whole.size() - focus.size());
  }
  void moveInto(AXRow& row) {
    row.text = std::move(text);
    row.whole = std::move(whole);
  }
};

/// As many of its first words as no other of these begins with.
std::string shortest(std::string_view name, const std::vector<Piece>& all) {
  for (size_t end = name.find(' '); end != name.npos; end = name.find(' ', end + 1)) {
    const std::string_view begin = name.substr(0, end + 1);
    const auto isAlike = [&](const Piece& each) { return (std::string(each.name) + ' ').starts_with(begin); };
    if (std::ranges::count_if(all, isAlike) == 1) return std::string(name.substr(0, end)) + "…";
  }
  return std::string(name);
}

/// Counts the cells of a row that show nothing between what does, so that its columns can be told.
class EmptyCells {
 public:
  explicit EmptyCells(const AXNode& row) {
    for (const AXNode& each : row.children) {
      if (each.role == "AXCell") begins_.push_back(each.handle);
    }
  }
  size_t before(int64_t handle) {
    const auto cell = static_cast<size_t>(std::ranges::upper_bound(begins_, handle) - begins_.begin());
    const size_t empty = cell > last_ ? cell - last_ - 1 : 0;
    last_ = std::max(last_, cell);
    return empty;
  }

 private:
  std::vector<int64_t> begins_;
  size_t last_ = 0;  ///< counted from 1
};

/// `Ann e91 "ann@example.com" wrote`
bool joinText(std::span<const AXRow> lines, std::span<const AXNode* const> nodes, AXRow& row) {
  const std::vector<Piece> pieces = piecesOf(lines);
  const auto isLink = [](const Piece& each) { return each.role == "AXLink" && !each.name.empty(); };
  if (!pieces.front().rest.empty() || pieces.front().name.empty() ||
      !std::all_of(pieces.begin() + 1, pieces.end(), isLink))
    return false;
  const std::string_view text = pieces.front().name;
  Joined line;
  size_t told = 0;
  for (size_t i = 1; i < pieces.size(); i++) {
    size_t at = placeOf(pieces[i].name, text, told);
    if (at == text.npos) at = text.find(pieces[i].name, told);  // a page can draw words apart that are written together
    line.add(text.substr(told, at - told));
    if (!line.text.empty() && !line.text.ends_with(' ')) line.add(" ");
    line.add(lines[i], *nodes[i], pieces[i], pieces[i].name);
    told = at == text.npos ? text.size() : at + pieces[i].name.size();
  }
  line.add(text.substr(told));
  const std::string role = std::string(pieces.front().role).append(colon);
  line.text.insert(0, role);
  line.whole.insert(0, role);
  line.moveInto(row);
  return true;
}

/// `AXList: e65 "All (46)" selected | e67 "Mine (5)"`
bool joinList(std::span<const AXRow> lines, std::span<const AXNode* const> nodes, AXRow& row) {
  constexpr size_t longest = 300;  // bytes
  const std::vector<Piece> pieces = piecesOf(lines);
  const auto isOne = [](const Piece& each) { return each.isControl() && each.role != "AXRow"; };
  if (!std::all_of(pieces.begin() + 1, pieces.end(), isOne)) return false;
  Joined line{lines.front().text, lines.front().text};
  for (size_t i = 1; i < pieces.size(); i++) {
    line.add(i == 1 ? colon : " | ");
    line.add(lines[i], *nodes[i], pieces[i], pieces[i].name);
  }
  if (line.text.size() > longest) return false;
  line.moveInto(row);
  return true;
}

/// Finds out which names in a row need not be told whole.
class RowNames {
 public:
  explicit RowNames(const std::vector<Piece>& pieces)
      : pieces_(pieces), isCut_(pieces.size()), isNeeded_(pieces.size()) {}

  /// Only its first words, where the rows above have that name too, or something else in the row says the others.
  std::string of(size_t i, bool isAbove) {
    const std::string_view name = pieces_[i].name;
    if (!pieces_[i].isControl() || isNeeded_[i]) return std::string(name);
    std::string begin = shortest(name, pieces_);
    if (begin == name) return begin;
    constexpr std::string_view more = "…";
    std::string_view others = name.substr(begin.size() - more.size() + 1);
    if (others.ends_with(more)) others.remove_suffix(more.size());
    isCut_[i] = isAbove || isSaid(others, i);
    return isCut_[i] ? begin : std::string(name);
  }
  /// A text that is the name of something in the row.
  bool isCaption(size_t i) const {
    return pieces_[i].isPlain() && !pieces_[i].isControl() && std::ranges::any_of(pieces_, [&](const Piece& each) {
             return each.isControl() && !each.isPlain() && each.name == pieces_[i].name;
           });
  }

 private:
  bool isSaid(std::string_view words, size_t but) {
    constexpr size_t fewest = 8;  // bytes that are worth it
    for (size_t i = 1; i < pieces_.size() && words.size() >= fewest; i++) {
      if (i == but || isCut_[i] || pieces_[i].isJoined || placeOf(words, pieces_[i].name) == words.npos) continue;
      isNeeded_[i] = true;
      return true;
    }
    return false;
  }

  const std::vector<Piece>& pieces_;
  std::vector<bool> isCut_, isNeeded_;
};

}  // namespace

bool RowLine::join(std::span<const AXRow> lines, std::span<const AXNode* const> nodes, AXRow& row) {
  constexpr size_t most = 24;
  if (lines.size() < 2 || lines.size() > most) return false;
  const std::string_view role = nodes.front()->role;
  if (role == "AXRow") return joinRow(lines, nodes, row);
  if (role == "AXStaticText" || role == "AXCell") return joinText(lines, nodes, row);
  return role == "AXList" && lines.size() > 2 && joinList(lines, nodes, row);
}

bool RowLine::joinRow(std::span<const AXRow> lines, std::span<const AXNode* const> nodes, AXRow& row) {
  const std::vector<Piece> pieces = piecesOf(lines);
  constexpr std::array apart = {"AXRow", "AXTable", "AXList", "AXOutline"};
  const auto standsApart = [&](const Piece& each) { return std::ranges::count(apart, each.role) > 0; };
  if (std::any_of(pieces.begin() + 1, pieces.end(), standsApart)) return false;
  std::set<std::string> called;
  RowNames names(pieces);
  EmptyCells empty(*nodes.front());
  // What it is called in the page's own code says nothing beside its words.
  const Piece& own = pieces.front();
  const bool isCoded = own.rest == " #" + nodes.front()->identifier.value_or("");
  const std::string begin(isCoded ? own.role : lines.front().text);
  Joined line{begin, begin};
  std::string_view between = colon;
  size_t passed = 0;
  for (size_t i = 1; i < pieces.size(); i++) {
    passed += empty.before(nodes[i]->handle);
    if (pieces[i].isNothing() || names.isCaption(i)) continue;
    line.add(std::exchange(between, " | "));
    for (; passed > 0; passed--) line.add("| ");
    const std::string name(pieces[i].name);
    const bool isAbove = std::ranges::all_of(above_, [&](const auto& each) { return each.contains(name); });
    line.add(lines[i], *nodes[i], pieces[i], names.of(i, isAbove));
    if (pieces[i].isControl() && !name.empty()) called.insert(name);
  }
  above_ = {std::move(above_.back()), std::move(called)};
  line.moveInto(row);
  return true;
}

}  // namespace PlimCore
