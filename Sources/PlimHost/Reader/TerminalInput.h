#pragma once

#include <optional>
#include <string>

namespace PlimCore {
struct Action;
}

namespace plim_host {

class AXReader;

/// Whether the action puts something into a terminal: a program that is one, or a part of another that is. `app` is
/// where its input goes when it names no element or point.
bool isForTerminal(AXReader& reader, const PlimCore::Action& action, const std::optional<std::string>& app);

}  // namespace plim_host
