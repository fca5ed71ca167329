#include "PlimBrowserEngine/Reading/DrawnText.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimBrowserEngine/Reading/Document.h"

namespace PlimBrowserEngine {
namespace {

using Rect = PlimCore::AXNode::Rect;

bool isInLine(std::string_view display) {
  return display == "contents" || display.starts_with("inline") || display.starts_with("ruby");
}

/// The element that begins a line of its own, around a text.
int blockAround(const Document& page, int text) {
  int around = page.at(text).parent;
  while (around >= 0 && (page.at(around).layout < 0 || isInLine(page.style(around, Document::display)))) {
    around = page.at(around).parent;
  }
  return around;
}

Rect common(const Rect& a, const Rect& b) {
  const double x = std::max(a.x, b.x), y = std::max(a.y, b.y);
  return {x, y, std::max(0.0, std::min(a.x + a.width, b.x + b.width) - x),
          std::max(0.0, std::min(a.y + a.height, b.y + b.height) - y)};
}

/// What shows of a box in the page: others around it may cut it off.
Rect shown(const Document& page, int text, Rect box) {
  for (int around = page.at(text).parent; around >= 0; around = page.at(around).parent) {
    const Document::Element& it = page.at(around);
    if (it.layout < 0 || it.name == "BODY" || it.name == "HTML") continue;
    const std::string_view overflow = page.style(around, Document::overflow);
    if (!overflow.empty() && overflow != "visible") box = common(box, page.bounds(around));
  }
  return box;
}

/// The bytes before that many UTF-16 units, in which the browser counts.
size_t bytesBefore(std::string_view text, int64_t units) {
  size_t at = 0;
  while (units > 0 && at < text.size()) units -= Base::nextCodePoint(text, at) > 0xFFFF ? 2 : 1;
  return at;
}

}  // namespace

std::vector<DrawnText> DrawnText::in(const Document& page) {
  std::vector<DrawnText> all;
  int block = -1;
  for (int index = 0; index < static_cast<int>(page.elements().size()); index++) {
    const Document::Element& it = page.at(index);
    if (it.type != 3 || it.layout < 0 || page.style(index, Document::visibility) == "hidden") continue;
    const std::string_view text = page.drawn(index);
    if (const int its = blockAround(page, index); all.empty() || its != block) {
      all.emplace_back();
      block = its;
    }
    DrawnText& whole = all.back();
    for (const Document::Line& line : page.lines(index)) {
      const Rect box = shown(page, index, line.box);
      whole.pieces.push_back({whole.text.size() + bytesBefore(text, line.from), box});
    }
    whole.text += text;
  }
  return all;
}

}  // namespace PlimBrowserEngine
