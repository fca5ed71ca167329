#pragma once

#include "Base/Files/Files.h"

/// Lets the browsers of the person find plim-chrome and the extension that talks to it.
namespace plim_host::ChromeHelper {

/// Of the extension, which has a key of its own so that this never changes.
inline constexpr const char* extension = "boddghfendfakjpcmmhkcnhgeidiabjg";

/// Copies the extension to a folder from which the person can load it, and tells each installed browser of the program.
/// `helpers` is the folder of plim-chrome, with the extension in it; nothing happens when there is none. Failures go to
/// the log.
void setUp(const Base::Path& helpers, const Base::Path& home);

}  // namespace plim_host::ChromeHelper
