#include "Base/Files/NewFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

namespace Base {
namespace {

/// False with the reason in errno.
bool fill(const Descriptor& file, std::string_view bytes, mode_t mode) {
  if (fchmod(file.get(), mode) < 0) return false;
  while (!bytes.empty()) {
    const ssize_t count = ::write(file.get(), bytes.data(), bytes.size());
    if (count > 0) bytes.remove_prefix(static_cast<size_t>(count));
    if (count < 0 && errno != EINTR) return false;
  }
  return fsync(file.get()) == 0;  // else the name can outlive a power cut and the bytes not
}

}  // namespace

void createFile(const Path& path, std::string_view bytes, mode_t mode) {
  const Path folder = path.has_parent_path() ? path.parent_path() : Path(".");
  Descriptor file(open(folder.c_str(), O_WRONLY | O_TMPFILE | O_CLOEXEC, mode));
  const bool hasName = !file;  // not every file system has files without a name
  if (hasName) file = Descriptor(open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode));
  if (!file) throw FileError("could not be made", path, errno);
  if (!fill(file, bytes, mode)) {
    const int number = errno;
    if (hasName) unlink(path.c_str());
    throw FileError("could not be written", path, number);
  }
  const Path unnamed = "/proc/self/fd/" + std::to_string(file.get());
  if (!hasName && linkat(AT_FDCWD, unnamed.c_str(), AT_FDCWD, path.c_str(), AT_SYMLINK_FOLLOW) < 0) {
    throw FileError("could not be made", path, errno);
  }
}

}  // namespace Base
