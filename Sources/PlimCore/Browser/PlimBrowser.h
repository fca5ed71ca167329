#pragma once

#include <optional>
#include <string>
#include <string_view>

/// The agent browser, as whoever does not drive it names it.
namespace PlimCore::PlimBrowser {

/// Stands for the agent browser wherever an application is named; a tab is this, "/" and the tab's id.
inline constexpr std::string_view bundleID = "plim.browser";
/// The first letter of the snapshots of its pages.
inline constexpr std::string_view snapshotPrefix = "b";

/// Whether an application text names the agent browser or one of its tabs.
bool names(std::optional<std::string_view> app);
/// The tab that it names; none for the browser as a whole and for other applications.
std::optional<std::string> tab(std::optional<std::string_view> app);
/// How agents name the tab as an application.
std::string app(std::string_view tab);

}  // namespace PlimCore::PlimBrowser
