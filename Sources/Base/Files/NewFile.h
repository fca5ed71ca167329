#pragma once

#include "Base/Files/Files.h"

namespace Base {

/// Makes a file that was not there; throws FileError when anything has that name, be it a link. The file appears with
/// all its bytes, where the file system can do that, so that no crash leaves half of it.
void createFile(const Path& path, std::string_view bytes, mode_t mode = 0600);

}  // namespace Base
