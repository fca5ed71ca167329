#pragma once

#include <optional>
#include <string>

namespace Desktop {
class Apps;
class Windows;
}  // namespace Desktop
namespace PlimCore {
struct Action;
}

namespace plim_host {

class AXReader;

/// The application in which an action on the screen would act, asked of whoever knows: the owner of its window, its
/// element or the window at its point, or the program that opens its address. Of several, one that is not `said`.
/// Missing when nobody can tell.
std::optional<std::string> workplace(const PlimCore::Action& action, const std::optional<std::string>& said,
                                     AXReader& reader, Desktop::Windows& windows, Desktop::Apps& apps);

}  // namespace plim_host
