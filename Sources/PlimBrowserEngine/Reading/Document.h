#pragma once

#include <cstdint>
#include <optional>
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
    borderTop
  };

  Document(const Base::JSON& document, const Base::JSON::Array& strings);

  struct Element {
    std::string_view name;  ///< "DIV"; "#text" of a text
    std::string_view text;  ///< of a text
    int64_t number = 0;     ///< the browser's
    int type = 0;           ///< 1 an element, 3 a text, 9 a document, 11 the root of a shadow tree
    int layout = -1;        ///< -1: it is not drawn
    int document = -1;      ///< of a frame: its place among the documents
    int parent = -1;
    bool checked = false;
    bool chosen = false;  ///< an option
    bool clickable = false;
    std::optional<std::string_view> value;  ///< of a field
    std::vector<int> children;
  };

  const std::vector<Element>& elements() const { return elements_; }
  const Element& at(int index) const { return elements_[static_cast<size_t>(index)]; }
  std::optional<std::string_view> attribute(int index, std::string_view name) const;
  std::string_view style(int index, Style style) const;
  /// In the document's own points.
  PlimCore::AXNode::Rect bounds(int index) const;
  /// The element with that id; -1 when there is none.
  int byID(std::string_view id) const;
  /// The label that names the element with that id; -1 when there is none.
  int labelFor(std::string_view id) const;

  std::string_view title() const { return title_; }
  std::string_view address() const { return address_; }
  double scrollX = 0, scrollY = 0;

 private:
  std::string_view text(const Base::JSON& index) const;

  const Base::JSON::Array& strings_;
  const Base::JSON::Array* attributes_;
  const Base::JSON::Array* styles_;
  const Base::JSON::Array* bounds_;
  std::string_view title_, address_;
  std::vector<Element> elements_;
  std::unordered_map<std::string_view, int> ids_, labels_;
};

}  // namespace PlimBrowserEngine
