#include "PlimBrowserEngine/Acting/PressGuard.h"

#include <algorithm>

#include "PlimBrowserEngine/Scripts/Scripts.h"

namespace PlimBrowserEngine {
namespace {

PageObject awaited(PageReader& reader, const PageReader::Found& element, PressGuard::Way way) {
  constexpr std::string_view ways[] = {"press", "drag", "hover"};
  const std::optional<PageObject> object = reader.apart(element);
  if (!object) throw ElementGone();
  reader.run(*object, Scripts::awaitPress, {element.sign, ways[static_cast<size_t>(way)]});
  return *object;
}

}  // namespace

PressGuard::PressGuard(PageReader& reader, const PageReader::Found& element, Way way)
    : reader_(reader), element_(awaited(reader, element, way)) {}

PressGuard::End PressGuard::end() {
  try {
    constexpr std::string_view ends[] = {"taken", "missed", "half", "unseen"};
    const Base::JSON end = reader_.run(element_, "function() { return presses.end() }");
    const auto found = std::ranges::find(ends, end.string() ? *end.string() : "");
    return found == std::end(ends) ? End::missed : static_cast<End>(found - std::begin(ends));
  } catch (const CallRefused&) {
    return End::taken;  // its page went on
  }
}

}  // namespace PlimBrowserEngine
