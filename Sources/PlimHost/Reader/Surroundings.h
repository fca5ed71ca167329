#pragma once

#include <initializer_list>
#include <optional>
#include <string_view>

#include "Desktop/Accessibility/Element.h"

namespace plim_host {

class AXReader;

/// The element itself or the nearest one around it that has one of the roles; missing when none has.
std::optional<Desktop::Element> enclosing(const AXReader& reader, const Desktop::Element& element,
                                          std::initializer_list<std::string_view> roles);

}  // namespace plim_host
