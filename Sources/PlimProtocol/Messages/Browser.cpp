#include "PlimProtocol/Messages/Browser.h"

#include "Base/Text/Bytes.h"
#include "Base/Text/Text.h"

namespace PlimProtocol {

std::string BrowserView::encoded() const {
  const std::string_view shortTab = std::string_view(tab).substr(0, UINT8_MAX);
  const std::string_view shortURL = std::string_view(url).substr(0, UINT16_MAX);
  std::string bytes;
  bytes.reserve(3 + shortTab.size() + shortURL.size() + jpeg.size());
  bytes += static_cast<char>(shortTab.size());
  bytes += shortTab;
  Base::append(bytes, static_cast<uint16_t>(shortURL.size()));
  bytes += shortURL;
  return bytes += jpeg;
}

std::optional<BrowserView> BrowserView::decode(std::string_view bytes) {
  if (bytes.empty()) return std::nullopt;
  const size_t tabSize = Base::take<uint8_t>(bytes);
  if (bytes.size() < tabSize + 2) return std::nullopt;
  const std::string_view tab = bytes.substr(0, tabSize);
  bytes.remove_prefix(tabSize);
  const size_t urlSize = Base::take<uint16_t>(bytes);
  if (bytes.size() <= urlSize) return std::nullopt;
  const std::string_view url = bytes.substr(0, urlSize);
  if (!Base::isValidUTF8(tab) || !Base::isValidUTF8(url)) return std::nullopt;
  return BrowserView{std::string(tab), std::string(url), std::string(bytes.substr(urlSize))};
}

BASE_FIELDS(BrowserWatch) { field("on", it.on); }

BASE_FIELDS(TabTurn) {
  field("tab", it.tab);
  field("site", it.site);
  field("kind", it.kind);
  field("focus", it.focus);
}

BASE_FIELDS(BrowserHand) {
  field("tab", it.tab);
  field("kind", it.kind);
  field("x", it.x);
  field("y", it.y);
  field("dx", it.dx);
  field("dy", it.dy);
  field("text", it.text);
  field("held", it.held);
}

BASE_FIELDS(BrowserPointer) {
  field("tab", it.tab);
  field("kind", it.kind);
  field("x", it.x);
  field("y", it.y);
  field("toX", it.toX);
  field("toY", it.toY);
  field("dx", it.dx);
  field("dy", it.dy);
  field("count", it.count);
  field("after", it.after);
}

}  // namespace PlimProtocol
