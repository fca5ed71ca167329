#pragma once

#include <string>
#include <string_view>
#include <vector>

/// Where agents may work in the person's own browser, by what it calls its pages and boxes: all that is not known is
/// closed.
namespace plim_host {

/// Pages of the web, and of the browser's own those that show where the person was and how things look. In all others
/// something that they keep lies a press away, or a page, an extension or a server gets more than it had.
bool isOpenPage(std::string_view page);
/// The same for a window that is a page itself, as those of one browser are; empty for one that is none.
bool isOpenWindow(std::string_view page);
/// What a browser shows over its window to tell or ask the person something, by what it calls the parts: agents press
/// there only where a page itself speaks, or what it gave is told. Without parts there is no such box.
bool isClosedBox(const std::vector<std::string>& parts);

}  // namespace plim_host
