#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace PlimCore {
struct Action;
}

namespace plim_host {

class AXReader;

/// The process of the terminal into which the action puts something: a program that is one, or has one in it; 0 when it
/// is not known. `app` is where its input goes when it names no element or point. Throws when the program there does
/// not answer, which alone tells it.
std::optional<int64_t> terminalOf(AXReader& reader, const PlimCore::Action& action,
                                  const std::optional<std::string>& app);

}  // namespace plim_host
