#pragma once

#include <string_view>

namespace Desktop {
class Element;
}
namespace PlimCore {
struct Action;
}

namespace plim_host {

class AXReader;

/// Throws when an agent's step in the person's own browser could run a script in their pages, which reads all that
/// these hold, passwords too: in the developer tools, or by an address. The same for a step on a page where the browser
/// keeps passwords. `on`: what the step is aimed at, or what has the keyboard.
void refuseScripts(AXReader& reader, const PlimCore::Action& action, const Desktop::Element& on);
/// The same for an address.
bool isScript(std::string_view address);

}  // namespace plim_host
