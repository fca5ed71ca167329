#pragma once

#include <string_view>

namespace PlimCore {

/// What an agent reads when a step needs the person and no card would reach them.
inline constexpr std::string_view nobodyToAsk =
    "nobody can be asked now, so nothing was done: no device of the person shows plim's cards, and their approval "
    "queue, which takes only calls with X-Conv and X-Phone, did not take this or closed it. Tell the person: they can "
    "connect a device, or allow such steps beforehand in plim's options";

}  // namespace PlimCore
