#include "Base/Files/NewFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

namespace Base {

void createFile(const Path& path, std::string_view bytes, mode_t mode) {
  Descriptor file(open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode));
  if (!file) throw FileError("could not be made", path, errno);
  bool good = fchmod(file.get(), mode) == 0;
  while (good && !bytes.empty()) {
    const ssize_t count = ::write(file.get(), bytes.data(), bytes.size());
    if (count > 0) bytes.remove_prefix(static_cast<size_t>(count));
    good = count >= 0 || errno == EINTR;
  }
  if (good) return;
  const int number = errno;
  unlink(path.c_str());
  throw FileError("could not be written", path, number);
}

}  // namespace Base
