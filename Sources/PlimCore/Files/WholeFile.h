#pragma once

#include <optional>

#include "Base/Files/Files.h"
#include "Base/JSON/Record.h"

namespace PlimCore {

/// What a file of JSON holds, for values that mean something else, or allow more, when a part of them is missing: one
/// entry that cannot be read makes all of it unreadable. Missing when there is no file. Throws FileError or JSONError.
template <class T>
std::optional<T> readWhole(const Base::Path& path, Base::JSONForm form = {}) {
  const std::optional<std::string> bytes = Base::readFile(path);
  return bytes ? std::optional(Base::fromJSON<T>(Base::JSON::parse(*bytes), form)) : std::nullopt;
}

}  // namespace PlimCore
