#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "PlimCore/Outline/AXOutline.h"
#include "PlimCore/Outline/Roles.h"
#include "PlimCore/Outline/RowLine.h"

namespace PlimCore {

/// Walks trees in reading order and gathers their rows. What a view shows of an element is its writer's.
class RowWriter {
 public:
  virtual ~RowWriter() = default;

  std::vector<AXRow> write(std::span<const AXNode* const> roots);

 protected:
  explicit RowWriter(const OutlineStyle& style);

  /// The rows of an element and all that it holds. `said` are the words of the line above it, which it need not repeat.
  void visit(const AXNode& node, int depth, std::string_view said);
  void visitChildren(const AXNode& node, int depth, std::string_view said);

  /// Adds a row; `text` is not called for one that finds no place.
  template <class Text>
  void add(const AXNode& node, int depth, Text text) {
    lines_++;
    if (!full()) put({node.handle, depth, text()}, node);
  }
  /// Whether words were said by the line above: as a whole, or inside of a control as a part of its name.
  bool repeats(std::string_view words, std::string_view said) const {
    return words == said || (inControl_ && said.find(words) != std::string_view::npos);
  }
  bool full() const { return counting_ || rows_.size() >= most_; }
  const AXRow* last() const { return rows_.empty() ? nullptr : &rows_.back(); }
  const AXNode* lastNode() const { return nodes_.empty() ? nullptr : nodes_.back(); }
  bool isOwnPage() const { return isOwnPage_; }
  /// Takes the last row back when that is its text: what follows says the same and more.
  void takeBack(std::string_view text);
  struct Mark {
    size_t rows;
    size_t lines;
  };
  Mark mark() const { return {rows_.size(), lines_}; }
  /// Leaves out the row that was added at the mark when a single one follows that says all that it says. `bare`: it
  /// says nothing but its role.
  void unwrap(Mark mark, std::string_view role, bool bare);
  /// Makes one line of an element of a page that was added at the mark, with what is in it, where `RowLine` does.
  void joinLines(Mark mark);

  virtual void element(const AXNode& node, RoleTraits traits, int depth, std::string_view said) = 0;
  /// Whether the texts of such elements of a page of a desktop's browser flow in a line with others.
  virtual bool flows(std::string_view role) const = 0;
  /// A line that several elements make together.
  virtual void line(const AXNode& first, int depth, std::string text) = 0;
  /// The line that stands for a page region of so many lines.
  virtual std::string folded(const AXNode& region, size_t lines) = 0;
  /// The end of the last line, when there were more.
  virtual std::string more(size_t lines) = 0;

  /// A part of the tree of which nothing is shown.
  struct Branch {
    const AXNode* node;
    size_t lines;
  };
  const std::vector<Branch>& leftOut() const { return leftOut_; }

  const OutlineStyle& style_;

 private:
  void put(AXRow row, const AXNode& node);
  void dropLast();
  bool fold(const AXNode& node, int depth);
  std::optional<std::string> flowing(const AXNode& node) const;
  void visitFlowing(const AXNode& node, int depth, std::string_view said);

  const size_t most_;
  const bool isOwnPage_;  ///< of the agents' own browser, which gives whole lines
  std::vector<AXRow> rows_;
  std::vector<const AXNode*> nodes_;  ///< of the rows
  RowLine rowLine_;
  std::vector<Branch> leftOut_;
  size_t lines_ = 0;  ///< with those that found no place
  size_t alike_ = 0;  ///< the last ones that say nothing but the same role
  bool counting_ = false;
  bool inBranch_ = false;
  bool inPage_ = false;
  bool inControl_ = false;  ///< or in a heading or a line of text
};

std::vector<AXRow> writeElements(std::span<const AXNode* const> roots, const OutlineStyle& style);
std::vector<AXRow> writeWords(std::span<const AXNode* const> roots, const OutlineStyle& style);

}  // namespace PlimCore
