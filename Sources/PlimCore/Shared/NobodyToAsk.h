#pragma once

#include <string_view>

namespace PlimCore {

/// What an agent reads when a step needs the person and no card would reach them.
inline constexpr std::string_view nobodyToAsk =
    "nobody can be asked now, so nothing was done: no device of the person shows plim's cards, and this could not go "
    "to "
    "their approval queue, which takes only calls with X-Conv and X-Phone. Tell the person: they can connect one, or "
    "allow such steps beforehand in plim's options";

}  // namespace PlimCore
