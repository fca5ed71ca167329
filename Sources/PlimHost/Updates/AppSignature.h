#pragma once

#include <string>

#include "Base/Files/Files.h"

/// What makes an application plim's: its file Contents/signature lists every other file with its digest, under a
/// signature of the key of the releases (docs/releases.md).
namespace plim_host::AppSignature {

/// The public half of that key, a setting of the build: 65 bytes in hexadecimal. Empty for a build that takes no
/// releases.
std::string releaseKey();

/// Throws std::runtime_error with what is wrong: a signature of another key, or a file that was changed, added or
/// taken away.
void check(const Base::Path& application, const std::string& key = releaseKey());

/// Gives the files of the application the modes of its list, whatever its archive said. Its owner alone may write them.
/// Throws, and changes none, where it holds a link.
void fitModes(const Base::Path& application);

}  // namespace plim_host::AppSignature
