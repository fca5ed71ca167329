#include "PlimHost/Reader/Surroundings.h"

#include <algorithm>

#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Reader/AXReader.h"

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

}  // namespace plim_host
