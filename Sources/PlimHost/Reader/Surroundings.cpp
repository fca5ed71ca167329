#include "PlimHost/Reader/Surroundings.h"

#include <algorithm>

#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Windows/ScreenOwner.h"

namespace plim_host {

std::optional<Desktop::Element> enclosing(const AXReader& reader, const Desktop::Element& element,
                                          std::initializer_list<std::string_view> roles) {
  Desktop::Accessibility& accessibility = reader.accessibility();
  std::optional<Desktop::Element> each = element;
  for (int64_t i = 0; i < reader.policy().axWebAreaDepth && each; i++) {
    if (std::ranges::count(roles, accessibility.readContents(*each).role)) return each;
    each = accessibility.parent(*each).value;
  }
  return std::nullopt;
}

std::optional<Desktop::Element> elementAt(AXReader& reader, const PlimCore::Target::Point& point) {
  Desktop::Accessibility& accessibility = reader.accessibility();
  const auto window = ScreenOwner(reader.services().windows, reader.services().apps).window({point.x, point.y});
  const auto application = window ? accessibility.application(window->pid) : std::nullopt;
  return application ? accessibility.at(*application, {point.x, point.y}).value : std::nullopt;
}

std::vector<Desktop::Element> openLists(AXReader& reader, const Desktop::Element& inBrowser, std::string_view role) {
  Desktop::Accessibility& accessibility = reader.accessibility();
  const std::optional<int32_t> pid = accessibility.pid(inBrowser);
  const auto application = pid ? accessibility.application(*pid) : std::nullopt;
  std::vector<Desktop::Element> lists;
  if (!application) return lists;
  for (const Desktop::Element& window : accessibility.windows(*application).value) {
    const std::vector<Desktop::Element> parts = accessibility.children(window).value;
    const std::vector<Desktop::Properties> its = accessibility.readContents(parts);
    for (size_t i = 0; i < parts.size(); i++) {
      if (its[i].role.starts_with(role)) lists.push_back(parts[i]);  // Chromium's open menus are bars
    }
  }
  return lists;
}

}  // namespace plim_host
