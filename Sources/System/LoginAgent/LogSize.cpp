#include "System/LoginAgent/LogSize.h"

#include <filesystem>

namespace System {

void keepLogBelow(const Base::Path& log, uintmax_t most) {
  std::error_code problem;
  const uintmax_t size = std::filesystem::file_size(log, problem);
  if (problem || size <= most) return;
  Base::Path old = log;
  old += ".old";
  // The program holds the file itself, so that stays where it is. On a full disk its place counts more than its text.
  std::filesystem::copy_file(log, old, std::filesystem::copy_options::overwrite_existing, problem);
  std::filesystem::resize_file(log, 0, problem);
}

}  // namespace System
