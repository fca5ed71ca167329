#pragma once

#include <string>
#include <vector>

#include "Desktop/Accessibility/Element.h"

namespace PlimCore {
struct Action;
}

namespace plim_host {

class AXReader;

/// What an agent's step leaves standing in a field of one line, or sends off from there: by Return, or since it goes on
/// to press something else. Programs act on that. None while the field is only edited; an empty one stands for texts of
/// documents and of pages of the web, and for what names nothing.
/// `fields`: what has the keyboard, and last what the step is aimed at.
std::vector<std::string> textsLeft(AXReader& reader, const PlimCore::Action& action,
                                   const std::vector<Desktop::Element>& fields);

}  // namespace plim_host
