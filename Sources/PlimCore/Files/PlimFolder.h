#pragma once

#include <string_view>

#include "Base/Files/JSONFile.h"

/// The folder of the person's home in which plim keeps its settings and records. Writing makes it.
namespace PlimCore::PlimFolder {

const Base::Path& path();

/// The setting file of that name, with its ending.
template <class T>
Base::JSONFile<T> file(std::string_view name, bool iso8601 = false) {
  return Base::JSONFile<T>(path() / name, iso8601);
}

}  // namespace PlimCore::PlimFolder
