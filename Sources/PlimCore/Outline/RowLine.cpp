#include "PlimCore/Outline/RowLine.h"

#include <algorithm>
#include <array>
#include <vector>

#include "Base/Text/Text.h"
#include "PlimCore/Outline/Roles.h"

namespace PlimCore {
namespace {

constexpr std::string_view focus = " focused";

/// A line in its parts: role, name, and what it says behind that.
struct Piece {
  std::string_view role, name, rest;

  explicit Piece(const AXRow& row) : Piece(std::string_view(row.text)) {}
  explicit Piece(std::string_view line) : role(line.substr(0, line.find(' '))), rest(line.substr(role.size())) {
    if (!rest.starts_with(" \"")) return;
    const size_t value = rest.find("\" = \""), end = value == rest.npos ? rest.rfind('"') : value;
    name = rest.substr(2, end - 2);
    rest = rest.substr(end + 1);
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

}  // namespace

bool RowLine::join(std::span<const AXRow> lines, std::span<const AXNode* const> nodes, AXRow& row) {
  constexpr size_t fewest = 3, most = 24;
  const std::set<std::string> above = std::exchange(above_, {});
  const std::vector<Piece> pieces(lines.begin(), lines.end());
  constexpr std::array apart = {"AXRow", "AXTable", "AXList", "AXOutline"};
  const auto standsApart = [&](const Piece& each) { return std::ranges::count(apart, each.role) > 0; };
  if (lines.size() < fewest || lines.size() > most || std::any_of(pieces.begin() + 1, pieces.end(), standsApart)) {
    return false;
  }
  std::string text = lines.front().text, whole = text;
  EmptyCells empty(*nodes.front());
  for (size_t i = 1; i < pieces.size(); i++) {
    const Piece& its = pieces[i];
    std::string between = i == 1 ? ": " : " | ";
    for (size_t count = empty.before(nodes[i]->handle); count > 0; count--) between += "| ";
    const bool isControl = traitsOf(its.role).control && its.role != "AXCell";
    const bool isPressed = isControl || !nodes[i]->actions.empty();
    const bool hasRole = its.name.empty() || (isControl ? its.role != "AXLink" && its.role != "AXButton"
                                                        : its.role == "AXHeading" || !its.rest.empty());
    std::string name(its.name);
    if (isControl && !name.empty()) {
      above_.insert(name);
      if (above.contains(name)) name = shortest(name, pieces);
    }
    const auto add = [&](std::string& line, std::string_view name) {
      const bool isWord = !isPressed && !hasRole;
      line += hasRole ? std::string(its.role) + (name.empty() ? "" : " ") : "";
      line += name.empty() ? "" : isWord ? std::string(name) : "\"" + std::string(name) + "\"";
      line += its.rest;
    };
    text += between;
    if (isPressed || hasRole) text.append("e").append(std::to_string(lines[i].handle)).append(" ");
    add(text, name);
    whole += between;
    add(whole, its.name);
    if (whole.ends_with(focus)) whole.resize(whole.size() - focus.size());
  }
  row.text = std::move(text);
  row.whole = std::move(whole);
  return true;
}

}  // namespace PlimCore
