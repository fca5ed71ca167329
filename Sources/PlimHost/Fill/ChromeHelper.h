#pragma once

#include <string>

#include "Base/Files/Files.h"

/// Lets the browsers of the person find plim-chrome and the extension that talks to it.
namespace plim_host::ChromeHelper {

/// Of the extension, which has a key of its own so that this never changes.
inline constexpr const char* extension = "boddghfendfakjpcmmhkcnhgeidiabjg";

/// Of the files in a folder, with their names.
std::string sumOf(const Base::Path& folder);
/// Of the extension that this program was built with.
std::string builtSum();
/// Copies the extension to a folder from which the person can load it, and tells each browser of the program that is
/// installed or was used. `helpers` is the folder of plim-chrome, with the extension in it; nothing happens when there
/// is none. Where the extension has another sum than this program was built with, nobody gets it. Failures go to the
/// log.
void setUp(const Base::Path& helpers, const Base::Path& home, const std::string& sum = builtSum());
/// Puts the extension there back as this program has it, once it was set up: whoever changed it would read what the
/// person types in pages. Throws what keeps it from that.
void keep();
/// The folder from which the person loads the extension.
Base::Path folder();

/// A browser that takes the extension.
struct Browser {
  const char *title, *app;  ///< its name, and its id as an application
  const char* settings;     ///< its folder in ~/.config
  const char* program;
};
/// The first that is installed; null when there is none.
const Browser* installed();
/// Whether there is another browser, which does not take it.
bool hasOther();

}  // namespace plim_host::ChromeHelper
