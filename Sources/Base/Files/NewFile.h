#pragma once

#include "Base/Files/Files.h"

namespace Base {

/// A file that was not there, written piece by piece. Where the file system can do that it appears only when it is
/// kept, with all its bytes, so that no crash leaves half of it; one that is not kept leaves nothing. All throw
/// FileError.
class NewFile {
 public:
  explicit NewFile(Path path, mode_t mode = 0600);
  ~NewFile();
  NewFile(const NewFile&) = delete;
  NewFile& operator=(const NewFile&) = delete;

  void append(std::string_view bytes) { writeAll(file_, bytes, path_); }
  /// Brings it to the disk. Fails when anything has its name by now, be it a link.
  void keep();

 private:
  const Path path_, folder_;
  Descriptor file_;
  bool hasName_ = false;  ///< already, and loses it unless it is kept
};

/// The same for bytes that are all there.
void createFile(const Path& path, std::string_view bytes, mode_t mode = 0600);

}  // namespace Base
