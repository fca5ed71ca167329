#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Desktop/Accessibility/Element.h"
#include "PlimCore/Actions/Action.h"

namespace plim_host {

class AXReader;

/// The element itself or the nearest one around it that has one of the roles; missing when none has.
std::optional<Desktop::Element> enclosing(const AXReader& reader, const Desktop::Element& element,
                                          std::initializer_list<std::string_view> roles);

/// What shows there, of the window that is in front at that point.
std::optional<Desktop::Element> elementAt(AXReader& reader, const PlimCore::Target::Point& point);

/// What a browser shows over its windows to choose from: of "AXMenu" its open menus, of "AXList" what it offers for a
/// field of a page.
std::vector<Desktop::Element> openLists(AXReader& reader, const Desktop::Element& inBrowser, std::string_view role);

}  // namespace plim_host
