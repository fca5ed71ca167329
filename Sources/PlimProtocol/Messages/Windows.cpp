#include "PlimProtocol/Messages/Windows.h"

#include "Base/Text/Bytes.h"
#include "Base/Text/Text.h"

namespace PlimProtocol {

std::string Thumbnail::encoded() const {
  std::string bytes;
  Base::append(bytes, window);
  return bytes += jpeg;
}

std::optional<Thumbnail> Thumbnail::decode(std::string_view bytes) {
  if (bytes.size() < 5) return std::nullopt;
  auto window = Base::take<uint32_t>(bytes);
  return Thumbnail{window, std::string(bytes)};
}

std::string AppIcon::encoded() const {
  std::string_view id = std::string_view(bundleID).substr(0, UINT16_MAX);
  std::string bytes;
  Base::append(bytes, static_cast<uint16_t>(id.size()));
  return bytes.append(id).append(png);
}

std::optional<AppIcon> AppIcon::decode(std::string_view bytes) {
  if (bytes.size() < 3) return std::nullopt;
  size_t length = Base::take<uint16_t>(bytes);
  if (length >= bytes.size() || !Base::isValidUTF8(bytes.substr(0, length))) return std::nullopt;
  return AppIcon{std::string(bytes.substr(0, length)), std::string(bytes.substr(length))};
}

BASE_FIELDS(StreamSource) {
  field("window", it.window);
  field("display", it.display);
}

BASE_FIELDS(DisplayInfo) {
  field("id", it.id);
  field("name", it.name);
  field("width", it.width);
  field("height", it.height);
  field("main", it.main);
  field("x", it.x);
  field("y", it.y);
  field("plim", it.plim);
}

BASE_FIELDS(WindowInfo) {
  field("id", it.id);
  field("title", it.title);
  field("app", it.app);
  field("bundleID", it.bundleID);
  field("width", it.width);
  field("height", it.height);
}

BASE_FIELDS(WindowList) {
  field("windows", it.windows);
  field("active", it.active);
  field("displays", it.displays);
  field("plimScreen", it.plimScreen);
}

BASE_FIELDS(AppInfo) {
  field("bundleID", it.bundleID);
  field("name", it.name);
}

BASE_FIELDS(AppList) { field("apps", it.apps); }

BASE_FIELDS(LaunchApp) { field("bundleID", it.bundleID); }

}  // namespace PlimProtocol
