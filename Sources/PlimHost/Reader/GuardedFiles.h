#pragma once

#include <string>
#include <vector>

#include "Desktop/Accessibility/Element.h"

namespace plim_host {

class AXReader;

/// Throws when an agent's step would have a program open a file that agents never reach: by its name, as in the
/// question for a file, or where such files are shown to be chosen. A browser gets none of them, as a page could have
/// asked; other programs get nothing of where the vault lies. `on`: what the step is aimed at; `left`: as `textsLeft`
/// tells.
void refuseFiles(AXReader& reader, const Desktop::Element& on, const std::vector<std::string>& left);

}  // namespace plim_host
