#include "PlimBrowserEngine/Reading/Document.h"

#include <algorithm>

#include "Base/Text/Text.h"

namespace PlimBrowserEngine {
namespace {

using Base::JSON;

const JSON::Array& listAt(const JSON* json, std::string_view key) {
  static const JSON::Array none;
  const JSON* member = json ? (*json)[key] : nullptr;
  return member && member->array() ? *member->array() : none;
}

int whole(const JSON& json) { return static_cast<int>(json.number().value_or(-1)); }

PlimCore::AXNode::Rect rect(const JSON& json) {
  const JSON::Array* its = json.array();
  if (!its || its->size() < 4) return {};
  auto number = [&](size_t i) { return (*its)[i].number().value_or(0); };
  return {number(0), number(1), number(2), number(3)};
}

/// Columns that few elements have are lists of indices, with the values beside them.
template <class Each>
void sparse(const JSON* nodes, std::string_view key, size_t count, Each each) {
  const JSON* column = nodes ? (*nodes)[key] : nullptr;
  const JSON::Array &indices = listAt(column, "index"), &values = listAt(column, "value");
  for (size_t i = 0; i < indices.size(); i++) {
    const int index = whole(indices[i]);
    if (index >= 0 && static_cast<size_t>(index) < count) {
      each(static_cast<size_t>(index), i < values.size() ? values[i] : JSON());
    }
  }
}

}  // namespace

Document::Document(const JSON& document, const JSON::Array& strings) : strings_(strings) {
  const JSON* nodes = document["nodes"];
  const JSON* layout = document["layout"];
  attributes_ = &listAt(nodes, "attributes");
  styles_ = &listAt(layout, "styles");
  bounds_ = &listAt(layout, "bounds");
  drawn_ = &listAt(layout, "text");
  lines_ = document["textBoxes"];
  if (const JSON* title = document["title"]) title_ = text(*title);
  if (const JSON* address = document["documentURL"]) address_ = text(*address);
  if (const JSON* frame = document["frameId"]) frame_ = text(*frame);
  if (const JSON* x = document["scrollOffsetX"]) scrollX = x->number().value_or(0);
  if (const JSON* y = document["scrollOffsetY"]) scrollY = y->number().value_or(0);

  const JSON::Array &parents = listAt(nodes, "parentIndex"), &types = listAt(nodes, "nodeType"),
                    &names = listAt(nodes, "nodeName"), &values = listAt(nodes, "nodeValue"),
                    &numbers = listAt(nodes, "backendNodeId");
  const size_t count = std::min({parents.size(), types.size(), names.size(), values.size(), numbers.size()});
  elements_.resize(count);
  for (size_t i = 0; i < count; i++) {
    Element& it = elements_[i];
    it.name = text(names[i]);
    it.text = text(values[i]);
    it.number = static_cast<int64_t>(numbers[i].number().value_or(0));
    it.type = whole(types[i]);
    if (it.type == 1 && std::ranges::any_of(it.name, [](char c) { return c >= 'a' && c <= 'z'; })) {
      it.name = *capitals_.insert(Base::upper(it.name)).first;
    }
    // Parents come first: whatever claims else would make a circle.
    const int parent = whole(parents[i]);
    if (parent < 0 || static_cast<size_t>(parent) >= i) continue;
    it.parent = parent;
    elements_[static_cast<size_t>(parent)].children.push_back(static_cast<int>(i));
  }
  const JSON::Array& drawn = listAt(layout, "nodeIndex");
  for (size_t i = 0; i < drawn.size(); i++) {
    const int index = whole(drawn[i]);
    if (index >= 0 && static_cast<size_t>(index) < count && at(index).layout < 0) {
      elements_[static_cast<size_t>(index)].layout = static_cast<int>(i);
    }
  }
  sparse(nodes, "inputValue", count, [&](size_t i, const JSON& value) { elements_[i].value = text(value); });
  sparse(nodes, "textValue", count, [&](size_t i, const JSON& value) { elements_[i].value = text(value); });
  sparse(nodes, "inputChecked", count, [&](size_t i, const JSON&) { elements_[i].checked = true; });
  sparse(nodes, "optionSelected", count, [&](size_t i, const JSON&) { elements_[i].chosen = true; });
  sparse(nodes, "isClickable", count, [&](size_t i, const JSON&) { elements_[i].clickable = true; });
  sparse(nodes, "shadowRootType", count, [&](size_t i, const JSON&) { elements_[i].shadowed = true; });
  sparse(nodes, "contentDocumentIndex", count, [&](size_t i, const JSON& to) { elements_[i].document = whole(to); });

  for (size_t i = count; i-- > 0;) {
    Element& it = elements_[i];
    it.end = std::max(it.end, static_cast<int>(i) + 1);
    if (it.parent < 0) continue;
    Element& around = elements_[static_cast<size_t>(it.parent)];
    around.end = std::max(around.end, it.end);
  }
  for (size_t i = 0; i < count; i++) {
    if (elements_[i].type != 1) continue;
    const int index = static_cast<int>(i);
    if (auto id = attribute(index, "id")) ids_[*id].push_back(index);
    if (elements_[i].name != "LABEL") continue;
    if (auto id = attribute(index, "for")) labels_[*id].push_back(index);
  }
}

std::string_view Document::text(const JSON& index) const {
  const int at = whole(index);
  if (at < 0 || static_cast<size_t>(at) >= strings_.size()) return {};
  const std::string* found = strings_[static_cast<size_t>(at)].string();
  return found ? std::string_view(*found) : std::string_view();
}

std::optional<std::string_view> Document::attribute(int index, std::string_view name) const {
  const auto at = static_cast<size_t>(index);
  const JSON::Array* pairs = at < attributes_->size() ? (*attributes_)[at].array() : nullptr;
  for (size_t i = 0; pairs && i + 1 < pairs->size(); i += 2) {
    if (text((*pairs)[i]) == name) return text((*pairs)[i + 1]);
  }
  return std::nullopt;
}

std::string_view Document::style(int index, Style style) const {
  const auto layout = static_cast<size_t>(at(index).layout);
  const JSON::Array* its = layout < styles_->size() ? (*styles_)[layout].array() : nullptr;
  return its && static_cast<size_t>(style) < its->size() ? text((*its)[static_cast<size_t>(style)])
                                                         : std::string_view();
}

PlimCore::AXNode::Rect Document::bounds(int index) const {
  const auto layout = static_cast<size_t>(at(index).layout);
  return layout < bounds_->size() ? rect((*bounds_)[layout]) : PlimCore::AXNode::Rect();
}

std::string_view Document::drawn(int index) const {
  const auto layout = static_cast<size_t>(at(index).layout);
  return layout < drawn_->size() ? text((*drawn_)[layout]) : std::string_view();
}

std::vector<Document::Line> Document::lines(int index) const {
  const JSON::Array &layouts = listAt(lines_, "layoutIndex"), &boxes = listAt(lines_, "bounds"),
                    &starts = listAt(lines_, "start");
  std::vector<Line> all;
  auto its = std::ranges::lower_bound(layouts, at(index).layout, {}, whole);
  for (; its != layouts.end() && whole(*its) == at(index).layout; ++its) {
    const auto place = static_cast<size_t>(its - layouts.begin());
    if (place < boxes.size() && place < starts.size()) all.push_back({whole(starts[place]), rect(boxes[place])});
  }
  return all;
}

/// A snapshot has shadow trees as they are drawn, with what their page puts into them. The nearest one around which
/// both are is of the same tree.
int Document::nearest(const Names& names, std::string_view id, int from) const {
  const auto found = names.find(id);
  if (found == names.end()) return -1;
  for (int around = from; around >= 0; around = at(around).parent) {
    const std::vector<int>& all = found->second;
    for (auto it = std::ranges::lower_bound(all, around); it != all.end() && *it < at(around).end; ++it) {
      if (at(*it).shadowed == at(from).shadowed) return *it;
    }
  }
  return -1;
}

int Document::labelOf(int element) const {
  constexpr int farthest = 8;
  if (const auto id = attribute(element, "id")) {
    if (const int label = nearest(labels_, *id, element); label >= 0) return label;
  }
  for (int up = at(element).parent, steps = 0; up >= 0 && steps < farthest; up = at(up).parent, steps++) {
    if (at(up).name == "LABEL") return up;
  }
  return -1;
}

}  // namespace PlimBrowserEngine
