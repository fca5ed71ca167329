#pragma once

#include <vector>

#include "Desktop/Accessibility/Element.h"

namespace PlimCore {
struct Action;
}

namespace plim_host {

class AXReader;

/// Throws when an agent's step would have a program open a file that agents never reach: by its name, as in the
/// question for a file, or where such files are shown to be chosen. A browser gets none of them, as a page could have
/// asked; other programs get nothing of where the vault lies. `fields`: what has the keyboard, and last what the step
/// is aimed at.
void refuseFiles(AXReader& reader, const PlimCore::Action& action, const std::vector<Desktop::Element>& fields);

}  // namespace plim_host
