#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Desktop/Accessibility/Element.h"

namespace PlimCore {
struct Action;
struct KeyMeaning;
}  // namespace PlimCore

namespace plim_host {

class AXReader;

/// Throws when an agent's step in the person's own browser could run a script in their pages, which reads all that
/// these hold, passwords too: in the developer tools, by an address, or by a bookmark, which agents do not make either.
/// The same for a step on a page where the browser keeps passwords. `fields`: what has the keyboard, and last what the
/// step is aimed at; `left`: as `textsLeft` tells; `meaning`: of the key that it presses, or the item that it chooses.
void refuseScripts(AXReader& reader, const PlimCore::Action& action, const PlimCore::KeyMeaning& meaning,
                   const std::vector<Desktop::Element>& fields, const std::vector<std::string>& left);
/// The same for an address.
bool isScript(std::string_view address);
/// Whether it is the address of a page of the web; missing is none.
bool isOfWeb(const std::optional<std::string>& page);
/// Whether the element is one of the person's own browser.
bool isBrowser(AXReader& reader, const Desktop::Element& element);

}  // namespace plim_host
