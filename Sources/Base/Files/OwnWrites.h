#pragma once

#include <functional>
#include <string_view>

#include "Base/Files/Files.h"

namespace Base {

/// Whether this process wrote the file lately with these bytes, by `writeFile`, or removed it, which leaves none. True
/// once for each write: the same bytes may come from somebody else afterwards. Any thread.
bool takeOwnWrite(const Path& path, std::string_view bytes);

/// What another process is about to write there counts as written by this one.
void noteWrite(const Path& path, std::string_view bytes);

/// Whom this process tells of each write before it happens. To be set before other threads write.
void tellWrites(std::function<void(const Path&, std::string_view)> told);

}  // namespace Base
