#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "PlimBrowserEngine/Reading/PageTree.h"

namespace PlimBrowserEngine {

/// Adds text to a line as a page shows it: white space is one blank, and signs without a width are left out.
void appendFlowing(std::string& line, std::string_view text);

/// Whether there is a letter or a number in it. Between links, and in buttons with names, there are often only signs.
bool saysSomething(std::string_view text);

/// What follows each other inside of an element of a page. The pieces of a line of text become one element with its
/// words as they stand; links in the line keep elements of their own inside of it.
class TextFlow {
 public:
  /// `found`: the page's elements, which handles count.
  explicit TextFlow(std::vector<PageElement>& found) : found_(found) {}

  /// A piece of text, with the page's own characters as its label. `asWritten`: its white space shows.
  void text(PlimCore::AXNode piece, bool asWritten);
  void blank();
  void lineBreak();
  /// What follows begins a line of its own.
  void end();
  /// A link that says no more than its label. `inside`: what it held, for the blanks at its ends.
  void link(PlimCore::AXNode link, const TextFlow& inside);
  /// Anything else: it ends the line.
  void push(PlimCore::AXNode node);

  /// How many pieces came.
  size_t count() const { return count_; }
  std::vector<PlimCore::AXNode> take();

 private:
  struct Line {
    PlimCore::AXNode node;
    std::string own;  ///< the words outside of links
    bool asWritten = false;
    std::vector<std::pair<size_t, int64_t>> starts = {};  ///< where pieces begin, with their handles
  };

  Line& line();
  void endWritten(PlimCore::AXNode node, const std::vector<std::pair<size_t, int64_t>>& starts);

  std::vector<PageElement>& found_;
  std::vector<PlimCore::AXNode> nodes_;
  std::optional<Line> line_;
  size_t count_ = 0;
  bool beginsBlank_ = false, endsBlank_ = false;
};

}  // namespace PlimBrowserEngine
