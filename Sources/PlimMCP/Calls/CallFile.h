#pragma once

#include <cstdint>
#include <vector>

#include "Base/Files/Files.h"
#include "PlimCore/Records/AgentCall.h"

namespace PlimMCP {

/// The file with the record of every call, one JSON object on each line. Whoever adds to it does so from one thread,
/// and trims it before; others may read it at any time. All of it throws FileError.
class CallFile {
 public:
  /// The one in plim's folder.
  CallFile();
  explicit CallFile(Base::Path path) : path_(std::move(path)) {}

  const Base::Path& path() const { return path_; }
  /// In the order in which the calls ended. Lines that are no record are left out.
  std::vector<PlimCore::AgentCall> read() const;
  /// They are on the disk when this returns.
  void add(const std::vector<PlimCore::AgentCall>& calls) const;
  /// Keeps the newest `most` of the last `days`. How many were dropped.
  int64_t trim(double now, double days, size_t most) const;

 private:
  Base::Path path_;
};

}  // namespace PlimMCP
