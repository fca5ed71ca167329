#include "PlimCore/Outline/ElementID.h"

#include "Base/Text/Text.h"

namespace PlimCore {

std::optional<ElementID> ElementID::parse(std::string_view text) {
  std::vector<std::string_view> pieces = Base::split(text, '.');
  if (pieces.size() != 2 || !(pieces[0].starts_with('s') || pieces[0].starts_with('b'))) return std::nullopt;
  if (!pieces[1].starts_with('e')) return std::nullopt;
  std::optional<int64_t> handle = Base::wholeNumber(pieces[1].substr(1));
  if (!handle) return std::nullopt;
  return ElementID{std::string(pieces[0]), *handle};
}

std::string ElementID::text() const { return snapshot + ".e" + std::to_string(handle); }

}  // namespace PlimCore
