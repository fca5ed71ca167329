#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "Base/JSON/JSON.h"
#include "PlimCore/Outline/AXNode.h"

namespace PlimBrowserEngine {

/// One document of a snapshot, its columns made ready for looking things up. It refers to the snapshot.
class Document {
 public:
  /// The computed styles that are asked for, in their order.
  enum Style {
    visibility,
    opacity,
    color,
    overflow,
    display,
    backgroundClip,
    textSecurity,
    whiteSpace,
    overlay,
    borderLeft,
    borderTop,
    pointer
  };

  Document(const Base::JSON& document, const Base::JSON::Array& strings);
  Document(Document&&) = default;  // a copy would have the names of the first

  struct Element {
    std::string_view name;  ///< "DIV", also of drawings and of pages written as XML, which have "div"
    std::string_view text;  ///< of a text
    int64_t number = 0;     ///< the browser's
    int type = 0;           ///< 1 an element, 3 a text, 9 a document, 11 the root of a shadow tree
    int layout = -1;        ///< -1: it is not drawn
    int document = -1;      ///< of a frame: its place among the documents
    int parent = -1;
    bool checked = false;
    bool chosen = false;  ///< an option
    bool clickable = false;
    bool shadowed = false;                  ///< in a shadow tree
    int end = 0;                            ///< behind the last element inside of it
    std::optional<std::string_view> value;  ///< of a field
    std::vector<int> children;
  };

  const std::vector<Element>& elements() const { return elements_; }
  const Element& at(int index) const { return elements_[static_cast<size_t>(index)]; }
  std::optional<std::string_view> attribute(int index, std::string_view name) const;
  std::string_view style(int index, Style style) const;
  /// In the document's own points.
  PlimCore::AXNode::Rect bounds(int index) const;
  /// The words of a text as they are drawn.
  std::string_view drawn(int index) const;
  struct Line {
    int64_t from = 0;  ///< in UTF-16 units of the drawn text
    PlimCore::AXNode::Rect box;
  };
  /// The lines of a text, in the document's own points.
  std::vector<Line> lines(int index) const;
  /// The element that an id names for another one, which is in its tree: each shadow tree has ids of its own. -1 when
  /// there is none.
  int byID(std::string_view id, int from) const { return nearest(ids_, id, from); }
  /// The label that names the element; -1 when there is none.
  int labelOf(int element) const;

  std::string_view title() const { return title_; }
  std::string_view address() const { return address_; }
  std::string_view frame() const { return frame_; }
  double scrollX = 0, scrollY = 0;

 private:
  using Names = std::unordered_map<std::string_view, std::vector<int>>;

  std::string_view text(const Base::JSON& index) const;
  int nearest(const Names& names, std::string_view id, int from) const;

  const Base::JSON::Array& strings_;
  const Base::JSON::Array* attributes_;
  const Base::JSON::Array* styles_;
  const Base::JSON::Array* bounds_;
  const Base::JSON::Array* drawn_;
  const Base::JSON* lines_;
  std::string_view title_, address_, frame_;
  std::set<std::string> capitals_;  ///< names that the browser tells otherwise
  std::vector<Element> elements_;
  Names ids_, labels_;  // in their order
};

}  // namespace PlimBrowserEngine
