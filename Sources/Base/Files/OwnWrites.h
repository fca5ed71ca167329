#pragma once

#include <string_view>

#include "Base/Files/Files.h"

namespace Base {

/// Whether this process wrote the file last with these bytes, by `writeFile`. Any thread.
bool isWrittenHere(const Path& path, std::string_view bytes);

}  // namespace Base
