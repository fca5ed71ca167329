#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace PlimMCP {

struct ShelfFile {
  std::string path;  ///< as the agent named its folder
  int64_t bytes = 0;
  double modified = 0;  ///< since 1970
  bool operator==(const ShelfFile&) const = default;
};

/// The person's files as agents may have them. Each operation throws when it refuses; the message is for the agent. Any
/// thread may call.
class FileShelf {
 public:
  virtual ~FileShelf() = default;
  virtual std::string read(const std::string& path) = 0;
  /// Makes a new file; never writes over one.
  virtual void write(const std::string& data, const std::string& path) = 0;
  /// The files in the folder and its folders, newest first; none when there is no such folder.
  virtual std::vector<ShelfFile> list(const std::string& folder) = 0;
};

}  // namespace PlimMCP
