#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace PlimBrowserEngine {

class Document;

/// The words of a row, item or card of a page, each as a number.
struct PageRow {
  std::vector<uint32_t> own;  ///< that no other one beside it has, in their order; all, where none is its own
  size_t first = 0;           ///< so many of them are in its first text, mostly its title
  std::vector<uint32_t> all;  ///< sorted

  bool holds(const PageRow& other, size_t words) const;
  /// All words by which the other one was told apart.
  bool says(const PageRow& other) const { return holds(other, other.own.size()); }
  /// At least its title.
  bool isCalledLike(const PageRow& other) const { return holds(other, other.first); }
};

/// What an element says, and where it stands. Pages use their nodes again for other things, as for the next row of a
/// list: by its sign a node is known to mean the same still. `Scripts::sign` takes it in the page.
struct PageSign {
  enum class By : int8_t {
    label,     ///< as fields and groups: what they hold is no name
    contents,  ///< as buttons
    text
  };
  By by = By::label;
  bool counts = false;  ///< numbers tell it from others
  int16_t up = 0;       ///< so many nodes above it is its row
  uint32_t name = 0;
  std::shared_ptr<const PageRow> row;  ///< missing outside of rows
};

/// Takes the signs of the elements of a document.
class PageSigns {
 public:
  explicit PageSigns(const Document& page) : page_(page) {}

  uint32_t name(int element, PageSign::By by, bool counts) const;
  /// Whether the words inside of a control are what was chosen in it.
  static bool showsChoice(const Document& page, int element);

  struct Place {
    int element;
    PageSign* sign;
    bool isControl;
  };
  /// Finds the rows of elements that are called the same.
  void findRows(const std::vector<Place>& likes);

 private:
  struct Word {
    uint32_t number;
    int8_t weight;  ///< the lower, the better it tells a row
    int text;       ///< the node that it is in
  };
  using Words = std::vector<Word>;

  void gather(int element, bool isSoft, size_t most, Words& words) const;
  /// Of a line of a table: the column that a text of it is in, from 1, or else 0.
  uint32_t columnOf(int row, int text) const;
  bool isIn(int element, int text) const;
  /// As they tell a row: those in its cells are others than the same ones in another column.
  const Words& wordsOf(int element);
  std::shared_ptr<const PageRow> row(int element);
  /// What stands in one cell alone means that column: in another one it says something else.
  void findColumn(const Place& alone);

  const Document& page_;
  std::vector<int> group_, counts_;  // of each element: the group counted last, and how many of it are inside
  int groups_ = 0;
  std::unordered_map<int, Words> words_;
  std::unordered_map<int, std::shared_ptr<const PageRow>> rows_;
  std::unordered_map<int, std::unordered_map<uint32_t, int>> shared_;  // by the first of the rows that stand together
};

}  // namespace PlimBrowserEngine
