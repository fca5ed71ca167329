#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace PlimMCP {

struct ShelfFile {
  std::string path;  ///< as the agent named its folder
  int64_t bytes = 0;
  double modified = 0;  ///< since 1970
  bool operator==(const ShelfFile&) const = default;
};

/// A file that is being written. It is there once it is kept; before, its end leaves nothing.
class ShelfUpload {
 public:
  virtual ~ShelfUpload() = default;
  virtual void append(std::string_view bytes) = 0;
  virtual void keep() = 0;
};

/// The person's files as agents may have them. Each operation throws when it refuses; the message is for the agent. Any
/// thread may call.
class FileShelf {
 public:
  virtual ~FileShelf() = default;
  virtual std::string read(const std::string& path) = 0;
  /// When anything about it last changed, since 1970.
  virtual double changed(const std::string& path) = 0;
  /// Makes a new file; never writes over one.
  virtual std::unique_ptr<ShelfUpload> write(const std::string& path) = 0;
  /// The files in the folder and its folders, newest first; none when there is no such folder.
  virtual std::vector<ShelfFile> list(const std::string& folder) = 0;
};

}  // namespace PlimMCP
