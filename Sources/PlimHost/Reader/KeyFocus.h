#pragma once

#include <functional>
#include <string>

namespace plim_host {

class AXReader;

/// Gives the keyboard to an element of the window in front by the keys that a person would take: newer programs of GTK
/// 4 give it to nothing else, and tell places too roughly for the pointer to be sure. False where another way is
/// better, or the keys do not lead there. `press` sends one: "tab", "up" or "down".
bool focusByKeys(AXReader& reader, const std::string& id, const std::function<void(const char* key)>& press);

/// The same, and what a click does there: ticks a box, chooses a row, or puts the cursor into a field. `press` also
/// sends "space".
bool clickByKeys(AXReader& reader, const std::string& id, const std::function<void(const char* key)>& press);

}  // namespace plim_host
