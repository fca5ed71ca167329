#include "Base/Files/NewFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

namespace Base {

NewFile::NewFile(Path path, mode_t mode)
    : path_(std::move(path)),
      folder_(path_.has_parent_path() ? path_.parent_path() : Path(".")),
      file_(open(folder_.c_str(), O_WRONLY | O_TMPFILE | O_CLOEXEC, mode)) {
  if (!file_) {  // not every file system has files without a name
    file_ = Descriptor(open(path_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode));
    hasName_ = bool(file_);
  }
  if (!file_ || fchmod(file_.get(), mode) < 0) throw FileError("could not be made", path_, errno);
}

NewFile::~NewFile() {
  if (hasName_) unlink(path_.c_str());
}

void NewFile::keep() {
  // Else the name could outlive a power cut and the bytes not.
  if (fsync(file_.get()) < 0) throw FileError("could not be written", path_, errno);
  const Path unnamed = "/proc/self/fd/" + std::to_string(file_.get());
  if (!hasName_ && linkat(AT_FDCWD, unnamed.c_str(), AT_FDCWD, path_.c_str(), AT_SYMLINK_FOLLOW) < 0) {
    throw FileError("could not be made", path_, errno);
  }
  hasName_ = false;
  flushFolder(folder_);
}

void createFile(const Path& path, std::string_view bytes, mode_t mode) {
  NewFile file(path, mode);
  file.append(bytes);
  file.keep();
}

}  // namespace Base
